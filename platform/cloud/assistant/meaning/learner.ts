import { shuffled } from './shuffled';
import type { Vector } from './vocabulary';

const ROUNDS = 14;
/** How much a single example may bend what the others say. */
const STRICTNESS = 1.5;
/** Smaller changes make no difference. */
const LEAST = 0.001;
/** From here on an example is so clear that the next rounds leave it out. */
const CLEAR = 1.3;
/** The share of an example's own pull that is missing in its score where it wasn't learned. */
const OWN = 0.6;

/** A label's weights for all words lie apart by the number of labels. */
interface Weights {
  readonly weights: Float32Array;
  readonly biases: Float32Array;
}

/** Only the weights that make a difference: those of a word lie from its start to that of the next. */
export interface FewWeights {
  readonly starts: Uint32Array;
  readonly labels: Uint16Array;
  readonly weights: Float32Array;
  readonly biases: Float32Array;
}

/** Nine of ten weigh less, and change no chance that matters. */
const SLIGHT = 0.02;

function withoutSlight({ weights, biases }: Weights): FewWeights {
  const count = biases.length;
  const starts = new Uint32Array(weights.length / count + 1);
  const [labels, own]: [number[], number[]] = [[], []];
  for (let word = 0; word + 1 < starts.length; word += 1) {
    for (let label = 0; label < count; label += 1) {
      const weight = weights[word * count + label] ?? 0;
      if (Math.abs(weight) <= SLIGHT) continue;
      labels.push(label);
      own.push(weight);
    }
    starts[word + 1] = own.length;
  }
  return { starts, labels: Uint16Array.from(labels), weights: Float32Array.from(own), biases };
}

/** How clearly a text has each label: above 0 for yes, 1 and more for sure. */
export function scoresOf({ at, by }: Vector, { starts, labels, weights, biases }: FewWeights): Float32Array {
  const scores = Float32Array.from(biases);
  for (const [index, word] of at.entries())
    for (let each = starts[word] ?? 0; each < (starts[word + 1] ?? 0); each += 1) {
      const label = labels[each] ?? 0;
      scores[label] = (scores[label] ?? 0) + (weights[each] ?? 0) * (by[index] ?? 0);
    }
  return scores;
}

function scoreOf({ at, by }: Vector, label: number, { weights, biases }: Weights): number {
  let score = biases[label] ?? 0;
  for (let index = 0; index < at.length; index += 1)
    score += (weights[(at[index] ?? 0) * biases.length + label] ?? 0) * (by[index] ?? 0);
  return score;
}

interface Learned extends FewWeights {
  /** The scores of each example, as if it were new. */
  readonly unlearned: readonly Float32Array[];
}

/**
 * Linear support vector machines: for each label, finds the weights that tell the texts that have it (1) from those that
 * haven't (-1), while others say nothing about it (0). All labels learn at once, since a word's weights for them lie side
 * by side: that is five times quicker (dual coordinate descent).
 */
export function learn(vectors: readonly Vector[], size: number, sides: readonly Int8Array[]): Learned {
  const count = sides[0]?.length ?? 0;
  const all: Weights = { weights: new Float32Array(size * count), biases: new Float32Array(count) };
  const { weights, biases } = all;
  const slack = 0.5 / STRICTNESS;
  const pulls = new Float32Array(vectors.length * count);
  const order = shuffled(vectors.length);
  /** The labels of which each example isn't clear yet. */
  const open: number[][] = [];
  for (let round = 0; round < ROUNDS; round += 1)
    for (const index of order) {
      const [vector, own] = [vectors[index], sides[index]];
      if (!vector || !own) continue;
      const labels = open[index] ?? [...own.keys()].filter((label) => own[label] !== 0);
      open[index] = labels.filter((label) => {
        const side = own[label] ?? 0;
        const pull = pulls[index * count + label] ?? 0;
        const clear = side * scoreOf(vector, label, all);
        const now = Math.max(pull - (clear - 1 + slack * pull) / (2 + slack), 0);
        const change = (now - pull) * side;
        if (Math.abs(change) > LEAST) {
          pulls[index * count + label] = now;
          biases[label] = (biases[label] ?? 0) + change;
          for (let each = 0; each < vector.at.length; each += 1) {
            const weight = (vector.at[each] ?? 0) * count + label;
            weights[weight] = (weights[weight] ?? 0) + change * (vector.by[each] ?? 0);
          }
        }
        return now > 0 || clear < CLEAR;
      });
    }
  const few = withoutSlight(all);
  const unlearned = vectors.map((vector, index) =>
    scoresOf(vector, few).map(
      (score, label) => score - OWN * (sides[index]?.[label] ?? 0) * (pulls[index * count + label] ?? 0),
    ),
  );
  return { ...few, unlearned };
}
