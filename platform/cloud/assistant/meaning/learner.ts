import { mapPatiently } from './patience';

/** The words of a text that the learner knows, by their number, and how much each weighs in it. */
export interface Vector {
  readonly at: Int32Array;
  readonly by: Float32Array;
}

/** "Scanning" and "scanned" are the same to it. */
const stemOf = (word: string): string =>
  word.length > 4 ? word.replace(/(?:ing|ed|es|e|s|ly|er)$/, '').replace(/(\w)\1$/, '$1') : word;

/** What somebody typed, and the steps that stood then. */
export interface Typed {
  readonly said: string;
  readonly standing: readonly string[];
}

/**
 * Words, their stems, pairs of neighbours, and pairs with a word between; "^" and "$" stand for the borders. "Page 2 as
 * well" means one thing beside Delete and another beside Split, so each stem counts once more with each step.
 */
function featuresOf({ said, standing }: Typed): ReadonlySet<string> {
  const typed =
    said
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
  for (const step of standing.length > 0 ? standing : ['no step'])
    for (const stem of ['', ...stems]) all.add(`${step}: ${stem}`);
  return all.add(`${words.at(-1) ?? '^'} $`);
}

const UNKNOWN = 50;

/** Turns texts into vectors, where rare words count more than frequent ones. */
export class Vocabulary {
  readonly #known = new Map<string, { readonly at: number; readonly weight: number }>();

  /** Learns the words of these texts, and answers their vectors. */
  async learn(texts: readonly Typed[]): Promise<Vector[]> {
    const counts = new Map<string, number>();
    const features = await mapPatiently(texts, (text) => {
      const all = featuresOf(text);
      for (const feature of all) counts.set(feature, (counts.get(feature) ?? 0) + 1);
      return all;
    });
    for (const [feature, count] of counts) {
      // What only one text has says nothing about others.
      if (count > 1) this.#known.set(feature, { at: this.#known.size, weight: 1 + Math.log(texts.length / count) });
    }
    return mapPatiently(features, (each) => this.#vectorOf(each));
  }

  get size(): number {
    return this.#known.size;
  }

  vectorOf = (text: Typed): Vector => this.#vectorOf(featuresOf(text));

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

const ROUNDS = 14;
/** How much a single example may bend what the others say. */
const STRICTNESS = 1.5;
/** Smaller changes make no difference. */
const LEAST = 0.001;
/** From here on an example is so clear that the next rounds leave it out. */
const CLEAR = 1.3;
/** The share of an example's own pull that is missing in its score where it wasn't learned. */
const OWN = 0.6;

interface Learned {
  /** How clearly a text has each label: above 0 for yes, 1 and more for sure. */
  readonly scoresOf: (text: Vector) => Float32Array;
  /** The same of each example, as if it were new. */
  readonly unlearned: readonly Float32Array[];
}

/**
 * Linear support vector machines: for each label, finds the weights that tell the texts that have it (1) from those that
 * haven't (-1), while others say nothing about it (0). All labels learn at once, since a word's weights for them lie side
 * by side: that is five times quicker (dual coordinate descent).
 */
export async function learn(vectors: readonly Vector[], size: number, sides: readonly Int8Array[]): Promise<Learned> {
  const count = sides[0]?.length ?? 0;
  const weights = new Float32Array(size * count);
  const biases = new Float32Array(count);
  const scoresOf: Learned['scoresOf'] = ({ at, by }) => {
    const scores = Float32Array.from(biases);
    for (let index = 0; index < at.length; index += 1) {
      const [first, value] = [(at[index] ?? 0) * count, by[index] ?? 0];
      for (let label = 0; label < count; label += 1)
        scores[label] = (scores[label] ?? 0) + (weights[first + label] ?? 0) * value;
    }
    return scores;
  };
  const scoreOf = ({ at, by }: Vector, label: number): number => {
    let score = biases[label] ?? 0;
    for (let index = 0; index < at.length; index += 1)
      score += (weights[(at[index] ?? 0) * count + label] ?? 0) * (by[index] ?? 0);
    return score;
  };
  const slack = 0.5 / STRICTNESS;
  const pulls = new Float32Array(vectors.length * count);
  const order = shuffled(vectors.length);
  /** The labels of which each example isn't clear yet. */
  const open: number[][] = [];
  for (let round = 0; round < ROUNDS; round += 1)
    await mapPatiently(order, (index) => {
      const [vector, own] = [vectors[index], sides[index]];
      if (!vector || !own) return;
      const scores = open[index] ? undefined : scoresOf(vector);
      const labels = open[index] ?? [...own.keys()].filter((label) => own[label] !== 0);
      open[index] = labels.filter((label) => {
        const side = own[label] ?? 0;
        const pull = pulls[index * count + label] ?? 0;
        const clear = side * (scores ? (scores[label] ?? 0) : scoreOf(vector, label));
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
    });
  const unlearned = await mapPatiently(vectors, (vector, index) =>
    scoresOf(vector).map(
      (score, label) => score - OWN * (sides[index]?.[label] ?? 0) * (pulls[index * count + label] ?? 0),
    ),
  );
  return { scoresOf, unlearned };
}
