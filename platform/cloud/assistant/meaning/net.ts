import type { Word } from '../reading/words';
import { UNKNOWN, piecesIn } from './pieces';
import type { Standing } from './standing';

/** What `train.py` has written. */
export interface NetLearned {
  readonly labels: readonly string[];
  readonly pieces: ReadonlyMap<string, number>;
  readonly layers: ReadonlyMap<string, Float32Array>;
}

interface Header {
  readonly labels: readonly string[];
  readonly pieces: readonly string[];
  readonly layers: readonly { readonly name: string; readonly shape: readonly [rows: number, columns?: number] }[];
}

/** A line that names the layers, then their weights: tables in 8 bits, after what each row is to be multiplied by. */
export function netFrom(file: Buffer): NetLearned {
  let at = file.indexOf('\n') + 1;
  const { labels, pieces, layers } = JSON.parse(file.toString('utf8', 0, at)) as Header;
  const take = (length: number): Buffer => file.subarray(at, (at += length));
  const floats = (count: number): Float32Array => new Float32Array(Uint8Array.from(take(4 * count)).buffer);
  const weightsOf = ([rows, columns]: readonly [number, number?]): Float32Array => {
    const weights = floats(rows);
    if (columns === undefined) return weights;
    const table = new Float32Array(rows * columns);
    for (const [index, weight] of new Int8Array(take(table.length)).entries())
      table[index] = weight * (weights[Math.floor(index / columns)] ?? 0);
    return table;
  };
  return {
    labels,
    pieces: new Map(pieces.map((piece, index) => [piece, index])),
    layers: new Map(layers.map(({ name, shape }) => [name, weightsOf(shape)])),
  };
}

export interface NetReading {
  /** What speaks for each label; 0 is undecided. */
  readonly labels: ReadonlyMap<string, number>;
  /** For each word the share that it has in the evidence for each label, in the same order. */
  readonly shares: readonly Float32Array[];
  /** All that is seen in each word, whatever it may be good for. */
  readonly sights: readonly Float32Array[];
}

/** Reads a text word by word, forwards and backwards, so that each word is understood by those around it. */
export class Net {
  readonly #learned: NetLearned;
  /** An answer looks at one text several times, and that takes most of its time. */
  #last: { readonly key: string; readonly reading: NetReading } | undefined;

  constructor(learned: NetLearned) {
    this.#learned = learned;
  }

  read(words: readonly Word[], standing: Standing): NetReading {
    const key = JSON.stringify([words.map(({ text }) => text), standing]);
    if (this.#last?.key !== key) this.#last = { key, reading: this.#read(words, standing) };
    return this.#last.reading;
  }

  #read(words: readonly Word[], standing: Standing): NetReading {
    const own = piecesIn(words, standing).map((pieces) => this.#normalized('word_norm', this.#sumOf(pieces)));
    const before = this.#statesOf(own, '');
    const after = this.#statesOf(own.toReversed(), '_reverse').reverse();
    const all = own.map((word, index) =>
      this.#normalized('norm', joined(before[index] ?? word, after[index] ?? word, word)),
    );
    // Each label looks at the words that speak of it, and at signs that may stand anywhere.
    const looks = all.map((word) => this.#apply('looks', word).map(Math.exp));
    const seen = all.map((word) => this.#apply('seen', word).map(positive));
    const signs = all.map((word) => this.#apply('signs', word));
    const sums = looks.reduce((one, other) => one.map((look, label) => look + (other[label] ?? 0)));
    const shares = looks.map((word) => word.map((look, label) => look / (sums[label] ?? 1)));
    const evidence = this.#apply('shows', strongest(signs).map(positive));
    for (const [index, word] of seen.entries())
      for (const [label, said] of this.#apply('says', word).entries())
        evidence[label] = (evidence[label] ?? 0) + (shares[index]?.[label] ?? 0) * said;
    const first = own.length - words.length;
    return {
      labels: new Map([...evidence].map((each, label) => [this.#learned.labels[label] ?? '', each])),
      shares: shares.slice(first),
      sights: all.map((word, index) => joined(word, seen[index] ?? word, signs[index] ?? word)).slice(first),
    };
  }

  #sumOf(pieces: readonly string[]): Float32Array {
    const { pieces: known, layers } = this.#learned;
    const table = layers.get('pieces.weight') ?? new Float32Array();
    const width = table.length / known.size;
    const numbers = pieces.flatMap((piece) => known.get(piece) ?? []);
    const own = numbers.length > 0 ? numbers : [known.get(UNKNOWN) ?? 0];
    const sum = new Float32Array(width);
    for (const number of own)
      for (let index = 0; index < width; index += 1)
        sum[index] = (sum[index] ?? 0) + (table[number * width + index] ?? 0);
    // Its length makes no difference: it is normalized next.
    return sum;
  }

  /** What is known after each word (a gated recurrent unit). */
  #statesOf(words: readonly Float32Array[], way: string): Float32Array[] {
    const states: Float32Array[] = [];
    let state = new Float32Array(words[0]?.length ?? 0);
    for (const word of words) {
      const given = this.#apply('around', word, `_ih_l0${way}`);
      const kept = this.#apply('around', state, `_hh_l0${way}`);
      const size = state.length;
      const gate = (index: number): number => 1 / (1 + Math.exp(-(given[index] ?? 0) - (kept[index] ?? 0)));
      state = state.map((old, index) => {
        const last = 2 * size + index;
        const next = Math.tanh((given[last] ?? 0) + gate(index) * (kept[last] ?? 0));
        const stays = gate(size + index);
        return (1 - stays) * next + stays * old;
      });
      states.push(state);
    }
    return states;
  }

  #normalized(layer: string, values: Float32Array): Float32Array {
    const [gains, shifts] = this.#layer(layer);
    const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
    const spread = Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length + 1e-5);
    return values.map((value, index) => ((value - mean) / spread) * (gains[index] ?? 0) + (shifts[index] ?? 0));
  }

  #apply(layer: string, values: Float32Array, part = ''): Float32Array {
    const [weights, biases] = this.#layer(layer, part);
    const results = Float32Array.from(biases);
    for (let row = 0, at = 0; row < results.length; row += 1) {
      // Four sums at once are twice as quick as one.
      let [a, b, c, d] = [0, 0, 0, 0];
      for (let index = 0; index < values.length; index += 4, at += 4) {
        a += (weights[at] ?? 0) * (values[index] ?? 0);
        b += (weights[at + 1] ?? 0) * (values[index + 1] ?? 0);
        c += (weights[at + 2] ?? 0) * (values[index + 2] ?? 0);
        d += (weights[at + 3] ?? 0) * (values[index + 3] ?? 0);
      }
      results[row] = (results[row] ?? 0) + a + b + c + d;
    }
    return results;
  }

  #layer(name: string, part = ''): readonly [weights: Float32Array, biases: Float32Array] {
    const [weights, biases] = ['weight', 'bias'].map((kind) => this.#learned.layers.get(`${name}.${kind}${part}`));
    if (!weights || !biases) throw new Error(`The net has no layer “${name}”.`);
    return [weights, biases];
  }
}

const positive = (value: number): number => Math.max(0, value);

/** The highest of each kind of values. */
export const strongest = (all: readonly Float32Array[]): Float32Array =>
  all.reduce((one, other) => one.map((value, index) => Math.max(value, other[index] ?? 0)));

function joined(...parts: readonly Float32Array[]): Float32Array {
  const all = new Float32Array(parts.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}
