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
  /** Each feature's place in a vector, and its weight there. */
  constructor(readonly known: ReadonlyMap<string, readonly [at: number, weight: number]>) {}

  /** The words of these texts. */
  static of(texts: readonly Typed[]): Vocabulary {
    const counts = new Map<string, number>();
    for (const text of texts)
      for (const feature of featuresOf(text)) counts.set(feature, (counts.get(feature) ?? 0) + 1);
    // What only one text has says nothing about others.
    const known = [...counts].filter(([, count]) => count > 1);
    return new Vocabulary(
      new Map(known.map(([feature, count], at) => [feature, [at, 1 + Math.log(texts.length / count)]])),
    );
  }

  vectorOf(text: Typed): Vector {
    const features = featuresOf(text);
    const known = [...features].flatMap((feature) => {
      const entry = this.known.get(feature);
      return entry ? [entry] : [];
    });
    // What nobody has said yet counts as well, so that strange words make nothing sure.
    const unknown = [...features].filter((feature) => /^\p{L}+$/u.test(feature) && !this.known.has(feature)).length;
    const length = Math.sqrt(known.reduce((sum, [, weight]) => sum + weight ** 2, UNKNOWN * unknown)) || 1;
    return {
      at: Int32Array.from(known, ([at]) => at),
      by: Float32Array.from(known, ([, weight]) => weight / length),
    };
  }
}
