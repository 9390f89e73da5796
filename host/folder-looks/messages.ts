import type { Looks } from './looks';

export interface Question {
  readonly id: number;
  readonly look: keyof Looks;
  readonly path: string;
  readonly names: readonly string[];
}

/** A long list comes in several parts before the final answer, since a single large message blocks its receiver. */
export type Answer = { readonly id: number } & (
  | { readonly part: readonly string[] }
  | { readonly found?: unknown }
  | { readonly problem: string; readonly code?: string | undefined }
);

/** Said while questions are open, so that a process with much to do can be told from a stuck one. */
export const ALIVE = 'alive';
export const ALIVE_EVERY_MS = 2_000;

/** The helper process's threads; each folder on a silent drive that is asked for holds one of them. */
export const THREADS = 32;
