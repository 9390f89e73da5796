import { readFileSync } from 'node:fs';
import { brotliDecompressSync } from 'node:zlib';

/** What somebody typed who had these steps, and what it came to. */
export interface Example {
  readonly said: string;
  readonly before?: string;
  /** "add rotate-pdf", "rotate-pdf amount=90", "run", or the topic of an answer; nothing for mere talk. */
  readonly means: readonly string[];
  /** Which words are the values of which settings; "not …" takes them out of a list. */
  readonly says?: Readonly<Record<string, readonly string[]>>;
  /** Where it is known: for each part of the text 1 if it asks for something, and 0 for mere talk. */
  readonly asks?: string;
}

/** Packed, since they are seven times as large, and only who trains the net needs them. */
export const examplesIn = (packed: string | URL): readonly Example[] =>
  JSON.parse(brotliDecompressSync(readFileSync(packed)).toString()) as Example[];
