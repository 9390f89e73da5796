import type { Looks } from './looks';

export interface Question {
  readonly id: number;
  readonly look: keyof Looks;
  readonly path: string;
  readonly names: readonly string[];
}

/** A list comes in parts before the end of its answer: whoever hears it all at once can do nothing else meanwhile. */
export type Answer = { readonly id: number } & (
  { readonly part: readonly string[] } | { readonly found?: unknown } | { readonly problem: string }
);

/** Said while questions are open, so that a process with much to do can be told from a stuck one. */
export const ALIVE = 'alive';
export const ALIVE_EVERY_MS = 2_000;

/** Of the helper; a silent drive holds one for each of its folders that somebody asks for. */
export const THREADS = 32;
