import { readFile } from 'node:fs/promises';
import { deserialize } from 'node:v8';
import type { Curve } from './chances';
import type { WordCounts } from './everyday';
import type { FewWeights } from './learner';
import type { NetLearned } from './net';

/** What the examples have taught, as it is kept in a file. */
export interface Knowledge {
  readonly words: WordCounts;
  /** What a text means, by the labels of the examples. */
  readonly labels: FewWeights & {
    readonly names: readonly string[];
    readonly curves: readonly Curve[];
    readonly vocabulary: ReadonlyMap<string, readonly [at: number, weight: number]>;
  };
  readonly net: NetLearned;
  readonly places: ReadonlyMap<string, number>;
  /** What tells a wish from mere talk. */
  readonly wishes: Float32Array;
}

/** `teach.mjs` writes it, and each build that has new examples. */
export const FILE = new URL('./learned.bin', import.meta.url);

export const loadKnowledge = async (): Promise<Knowledge> => deserialize(await readFile(FILE)) as Knowledge;
