import { mkdir, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

/**
 * What stands in for fonts that are missing here. The system's own choice for most of them is a seventh wider than they
 * are: lines break elsewhere, words don't fit into their boxes, and documents get longer.
 */
const FAMILIES: readonly (readonly [wanted: string, similar: string])[] = [
  ['Verdana', 'DejaVu Sans'],
  ['Comic Sans MS', 'Liberation Sans'],
  ['Century Gothic', 'URW Gothic'],
  ['Book Antiqua', 'P052'],
  ['Lucida Console', 'Liberation Mono'],
];
/** For every other font of the kind. */
const KINDS = [
  ['sans-serif', 'Liberation Sans'],
  ['serif', 'Liberation Serif'],
  ['monospace', 'Liberation Mono'],
] as const;

const CONFIGURATION = `<?xml version="1.0"?><!DOCTYPE fontconfig SYSTEM "urn:fontconfig:fonts.dtd"><fontconfig>
${FAMILIES.map(([wanted, similar]) => `<alias binding="same"><family>${wanted}</family><accept><family>${similar}</family></accept></alias>`).join('\n')}
${KINDS.map(([kind, font]) => `<alias><family>${kind}</family><prefer><family>${font}</family></prefer></alias>`).join('\n')}
</fontconfig>`;

/** Holds for every program that this process starts: the home folder is the request's own. */
export async function useSimilarFonts(): Promise<void> {
  const folder = join(homedir(), '.config/fontconfig');
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, 'fonts.conf'), CONFIGURATION);
}
