import { mkdir, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';

/** What stands in for fonts that may be missing. */
const MISSING = [
  ['Verdana', 'DejaVu Sans'],
  ['Comic Sans MS', 'Liberation Sans'],
  ['Century Gothic', 'URW Gothic'],
  ['Book Antiqua', 'P052'],
  ['Lucida Console', 'Liberation Mono'],
] as const;
/** Comes before what the system has for them: that is wider, or its lines are higher. The generic names are any others. */
const BETTER = [
  ['Helvetica', 'Liberation Sans'],
  ['Times', 'Liberation Serif'],
  ['Courier', 'Liberation Mono'],
  ['sans-serif', 'Liberation Sans'],
  ['serif', 'Liberation Serif'],
  ['monospace', 'Liberation Mono'],
  // All Chinese and Japanese letters: without it, Korean fonts draw those that they happen to have.
  ['sans-serif', 'Droid Sans Fallback'],
] as const;

const alias = (family: string, way: 'accept' | 'prefer', font: string): string =>
  `<alias binding="same"><family>${family}</family><${way}><family>${font}</family></${way}></alias>`;

const SIMILAR = [
  ...MISSING.map(([family, font]) => alias(family, 'accept', font)),
  ...BETTER.map(([family, font]) => alias(family, 'prefer', font)),
].join('\n');

const NO_COLORS =
  '<selectfont><rejectfont><pattern><patelt name="color"><bool>true</bool></patelt></pattern></rejectfont></selectfont>';

/**
 * With fonts as wide as those that a document names, its lines break where they should, words fit into their boxes, and
 * it has as many pages.
 */
export const useSimilarFonts = (): Promise<void> => configure('fonts.conf', SIMILAR);

/** LibreOffice takes ticks, phones and hearts from a coloured font where there is one, and can't write them into a PDF. */
export const usePlainSigns = (): Promise<void> => configure('conf.d/50-plain-signs.conf', NO_COLORS);

/** Holds for every program that this process starts: the home folder is the request's own. */
async function configure(name: string, rules: string): Promise<void> {
  const file = join(homedir(), '.config/fontconfig', name);
  await mkdir(dirname(file), { recursive: true });
  const head = '<?xml version="1.0"?><!DOCTYPE fontconfig SYSTEM "urn:fontconfig:fonts.dtd">';
  await writeFile(file, `${head}<fontconfig>${rules}</fontconfig>`);
}
