import type { Word } from '../reading/words';
import { UNKNOWN, piecesIn } from './pieces';
import type { Standing } from './standing';
import type { Belongings } from './values';

/** Weights in 8 bits, and what each row is to be multiplied by. */
interface Table {
  readonly rows: Int8Array;
  readonly scales: Float32Array;
}

/** What `train.py` has written. */
export interface NetLearned {
  /** What people write every day, and is no name. */
  readonly words: readonly string[];
  readonly labels: readonly string[];
  readonly settings: readonly string[];
  readonly pieces: ReadonlyMap<string, number>;
  readonly tables: ReadonlyMap<string, Table>;
  readonly lines: ReadonlyMap<string, Float32Array>;
}

interface Header {
  readonly words: readonly string[];
  readonly labels: readonly string[];
  readonly settings: readonly string[];
  readonly pieces: readonly string[];
  readonly layers: readonly { readonly name: string; readonly shape: readonly [rows: number, columns?: number] }[];
}

/** A line that names the layers, then their weights. */
export function netFrom(file: Buffer): NetLearned {
  let at = file.indexOf('\n') + 1;
  const { pieces, layers, ...names } = JSON.parse(file.toString('utf8', 0, at)) as Header;
  const take = (length: number): Uint8Array<ArrayBuffer> => Uint8Array.from(file.subarray(at, (at += length)));
  const tables = new Map<string, Table>();
  const lines = new Map<string, Float32Array>();
  for (const { name, shape } of layers) {
    const [count, columns] = shape;
    const line = new Float32Array(take(4 * count).buffer);
    if (columns === undefined) lines.set(name, line);
    else tables.set(name, { rows: new Int8Array(take(count * columns).buffer), scales: line });
  }
  return { ...names, pieces: new Map(pieces.map((piece, index) => [piece, index])), tables, lines };
}

export interface NetReading {
  /** What speaks for each label; 0 is undecided. */
  readonly labels: ReadonlyMap<string, number>;
  /** For each word the share that it has in the evidence for each label, in the same order. */
  readonly shares: readonly Float32Array[];
  readonly belongings: Belongings;
  /** For each word what speaks for it to ask for something, rather than to be mere talk. */
  readonly asks: readonly number[];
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
    const { labels, settings } = this.#learned;
    const own = piecesIn(words, standing).map((pieces) => this.#normalized('word_norm', this.#sumOf(pieces)));
    const before = this.#statesOf(own, '');
    const after = this.#statesOf(own.toReversed(), '_reverse').reverse();
    const all = own.map((word, index) =>
      this.#normalized('norm', joined(before[index] ?? word, after[index] ?? word, word)),
    );
    // Each label looks at the words that speak of it, and at signs that may stand anywhere.
    const looks = all.map((word) => this.#apply('looks', word).map(Math.exp));
    const sums = looks.reduce((one, other) => one.map((look, label) => look + (other[label] ?? 0)));
    const shares = looks.map((word) => word.map((look, label) => look / (sums[label] ?? 1)));
    const signs = all.map((word) => this.#apply('signs', word));
    const strongest = signs.reduce((one, other) => one.map((sign, index) => Math.max(sign, other[index] ?? 0)));
    const evidence = this.#apply('shows', strongest.map(positive));
    for (const [index, word] of all.entries())
      for (const [label, said] of this.#apply('says', this.#apply('seen', word).map(positive)).entries())
        evidence[label] = (evidence[label] ?? 0) + (shares[index]?.[label] ?? 0) * said;
    const first = own.length - words.length;
    const uses = all.slice(first).map((word) => this.#apply('uses', word).map(positive));
    return {
      labels: new Map([...evidence].map((each, label) => [labels[label] ?? '', each])),
      shares: shares.slice(first),
      belongings: uses.map((word) => {
        const powers = this.#apply('belongs', word).map(Math.exp);
        const sum = powers.reduce((one, other) => one + other);
        return new Map([...powers].map((power, setting) => [settings[setting] ?? '', power / sum]));
      }),
      asks: uses.map((word) => this.#apply('asks', word)[0] ?? 0),
    };
  }

  #sumOf([whole = UNKNOWN, ...parts]: readonly string[]): Float32Array {
    const { pieces: known, tables } = this.#learned;
    const { rows, scales } = layerOf(tables, 'pieces.weight');
    const width = rows.length / known.size;
    const sum = new Float32Array(width);
    for (const number of [known.get(whole) ?? 0, ...parts.flatMap((part) => known.get(part) ?? [])])
      for (let index = 0; index < width; index += 1)
        sum[index] = (sum[index] ?? 0) + (rows[number * width + index] ?? 0) * (scales[number] ?? 0);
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
    const [gains, shifts] = ['weight', 'bias'].map((kind) => layerOf(this.#learned.lines, `${layer}.${kind}`));
    const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
    const spread = Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length + 1e-5);
    return values.map((value, index) => ((value - mean) / spread) * (gains?.[index] ?? 0) + (shifts?.[index] ?? 0));
  }

  #apply(layer: string, values: Float32Array, part = ''): Float32Array {
    const { rows, scales } = layerOf(this.#learned.tables, `${layer}.weight${part}`);
    const results = Float32Array.from(layerOf(this.#learned.lines, `${layer}.bias${part}`));
    for (let row = 0, at = 0; row < results.length; row += 1) {
      // Four sums at once are twice as quick as one.
      let a = 0;
      let b = 0;
      let c = 0;
      let d = 0;
      for (let index = 0; index < values.length; index += 4, at += 4) {
        a += (rows[at] ?? 0) * (values[index] ?? 0);
        b += (rows[at + 1] ?? 0) * (values[index + 1] ?? 0);
        c += (rows[at + 2] ?? 0) * (values[index + 2] ?? 0);
        d += (rows[at + 3] ?? 0) * (values[index + 3] ?? 0);
      }
      results[row] = (results[row] ?? 0) + (a + b + c + d) * (scales[row] ?? 0);
    }
    return results;
  }
}

const positive = (value: number): number => Math.max(0, value);

function layerOf<Layer>(layers: ReadonlyMap<string, Layer>, name: string): Layer {
  const layer = layers.get(name);
  if (!layer) throw new Error(`The net has no layer “${name}”.`);
  return layer;
}

function joined(...parts: readonly Float32Array[]): Float32Array {
  const all = new Float32Array(parts.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of parts) {
    all.set(part, at);
    at += part.length;
  }
  return all;
}
