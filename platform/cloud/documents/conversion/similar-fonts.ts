import { mkdir, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** What stands in for fonts that may be missing. */
const MISSING = [
  ['Verdana', 'DejaVu Sans'],
  ['Comic Sans MS', 'Liberation Sans'],
  ['Century Gothic', 'URW Gothic'],
  ['Book Antiqua', 'P052'],
  ['Lucida Console', 'Liberation Mono'],
] as const;
/** Comes before what the system has for them: that is wider, or its lines are higher. The last three are any others. */
const BETTER = [
  ['Helvetica', 'Liberation Sans'],
  ['Times', 'Liberation Serif'],
  ['Courier', 'Liberation Mono'],
  ['sans-serif', 'Liberation Sans'],
  ['serif', 'Liberation Serif'],
  ['monospace', 'Liberation Mono'],
] as const;

const alias = (family: string, way: 'accept' | 'prefer', font: string): string =>
  `<alias binding="same"><family>${family}</family><${way}><family>${font}</family></${way}></alias>`;

const CONFIGURATION = `<?xml version="1.0"?><!DOCTYPE fontconfig SYSTEM "urn:fontconfig:fonts.dtd"><fontconfig>
${MISSING.map(([family, font]) => alias(family, 'accept', font)).join('\n')}
${BETTER.map(([family, font]) => alias(family, 'prefer', font)).join('\n')}
</fontconfig>`;

/**
 * With fonts as wide as those that a document names, its lines break where they should, words fit into their boxes, and
 * it has as many pages. Holds for every program that this process starts: the home folder is the request's own.
 */
export async function useSimilarFonts(): Promise<void> {
  const folder = join(homedir(), '.config/fontconfig');
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, 'fonts.conf'), CONFIGURATION);
}
