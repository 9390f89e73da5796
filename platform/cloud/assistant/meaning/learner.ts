import { setImmediate as others } from 'node:timers/promises';

/** The words of a text that the learner knows, by their number, and how much each weighs in it. */
export interface Vector {
  readonly at: Int32Array;
  readonly by: Float32Array;
}

/** "Scanning" and "scanned" are the same to it. */
const stemOf = (word: string): string =>
  word.length > 4 ? word.replace(/(?:ing|ed|es|e|s|ly|er)$/, '').replace(/(\w)\1$/, '$1') : word;

/** Words, their stems, pairs of neighbours, and pairs with a word between; "^" and "$" stand for the borders. */
function featuresOf(text: string): ReadonlySet<string> {
  const typed =
    text
      .toLowerCase()
      .replace(/['’]/g, '')
      .match(/\p{L}+|\d+|[?!]/gu) ?? [];
  const words = typed.map((word) => (/^\d/.test(word) ? '#' : word));
  const stems = words.map(stemOf);
  const all = new Set(words);
  for (const [index, stem] of stems.entries()) {
    all.add(`~${stem}`).add(`${words[index - 1] ?? '^'} ${words[index] ?? ''}`);
    if (index > 1) all.add(`${stems[index - 2] ?? ''} … ${stem}`);
  }
  return all.add(`${words.at(-1) ?? '^'} $`);
}

const UNKNOWN = 50;

/** Turns texts into vectors, where rare words count more than frequent ones. */
export class Vocabulary {
  readonly #known = new Map<string, { readonly at: number; readonly weight: number }>();
  /** Of the texts that it was made from. */
  readonly vectors: readonly Vector[];

  constructor(texts: readonly string[]) {
    const features = texts.map(featuresOf);
    const counts = new Map<string, number>();
    for (const all of features) for (const feature of all) counts.set(feature, (counts.get(feature) ?? 0) + 1);
    for (const [feature, count] of counts) {
      // What only one text has says nothing about others.
      if (count > 1) this.#known.set(feature, { at: this.#known.size, weight: 1 + Math.log(texts.length / count) });
    }
    this.vectors = features.map((each) => this.#vectorOf(each));
  }

  get size(): number {
    return this.#known.size;
  }

  vectorOf = (text: string): Vector => this.#vectorOf(featuresOf(text));

  #vectorOf(features: ReadonlySet<string>): Vector {
    const known = [...features].flatMap((feature) => this.#known.get(feature) ?? []);
    // What nobody has said yet counts as well, so that strange words make nothing sure.
    const unknown = [...features].filter((feature) => /^\p{L}+$/u.test(feature) && !this.#known.has(feature)).length;
    const length = Math.sqrt(known.reduce((sum, { weight }) => sum + weight ** 2, UNKNOWN * unknown)) || 1;
    return {
      at: Int32Array.from(known, ({ at }) => at),
      by: Float32Array.from(known, ({ weight }) => weight / length),
    };
  }
}

/** The same mixed order every time: neighbours in a list of examples are too much alike. */
function shuffled(length: number): number[] {
  const order = Array.from({ length }, (_, index) => index);
  let random = 1;
  for (let last = length - 1; last > 0; last -= 1) {
    random = (random * 48_271) % 2_147_483_647;
    const other = random % (last + 1);
    [order[last], order[other]] = [order[other] ?? 0, order[last] ?? 0];
  }
  return order;
}

const ROUNDS = 6;
/** How much a single example may bend what the others say. */
const STRICTNESS = 1.5;
/** Smaller changes make no difference. */
const LEAST = 0.001;

/** How clearly a text has each label: above 0 for yes, 1 and more for sure. */
type Scores = (text: Vector) => Float32Array;

/**
 * Linear support vector machines: for each label, finds the weights that tell the texts that have it (1) from those that
 * haven't (-1), while others say nothing about it (0). All labels learn at once, since a word's weights for them lie side
 * by side: that is five times quicker (dual coordinate descent).
 */
export async function learn(vectors: readonly Vector[], size: number, sides: readonly Int8Array[]): Promise<Scores> {
  const count = sides[0]?.length ?? 0;
  const weights = new Float32Array(size * count);
  const biases = new Float32Array(count);
  const scoresOf: Scores = ({ at, by }) => {
    const scores = Float32Array.from(biases);
    for (let index = 0; index < at.length; index += 1) {
      const [first, value] = [(at[index] ?? 0) * count, by[index] ?? 0];
      for (let label = 0; label < count; label += 1)
        scores[label] = (scores[label] ?? 0) + (weights[first + label] ?? 0) * value;
    }
    return scores;
  };
  const slack = 0.5 / STRICTNESS;
  const pulls = new Float32Array(vectors.length * count);
  const order = shuffled(vectors.length);
  for (let round = 0; round < ROUNDS; round += 1) {
    for (const index of order) {
      const [vector, own] = [vectors[index], sides[index]];
      if (!vector || !own) continue;
      const scores = scoresOf(vector);
      for (let label = 0; label < count; label += 1) {
        const side = own[label] ?? 0;
        if (side === 0) continue;
        const pull = pulls[index * count + label] ?? 0;
        const now = Math.max(pull - (side * (scores[label] ?? 0) - 1 + slack * pull) / (2 + slack), 0);
        const change = (now - pull) * side;
        if (Math.abs(change) < LEAST) continue;
        pulls[index * count + label] = now;
        biases[label] = (biases[label] ?? 0) + change;
        for (let each = 0; each < vector.at.length; each += 1) {
          const weight = (vector.at[each] ?? 0) * count + label;
          weights[weight] = (weights[weight] ?? 0) + change * (vector.by[each] ?? 0);
        }
      }
    }
    // The other services of this process have their turn.
    await others();
  }
  return scoresOf;
}
