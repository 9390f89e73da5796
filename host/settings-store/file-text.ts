import { setImmediate as others } from 'node:timers/promises';

type Settings = Readonly<Record<string, unknown>>;

/** The longest that writing the text blocks this process at a time. */
const SLICE_MS = 10;
const LIST_BEGINS = Buffer.from('[\n    ');
const LIST_GOES_ON = Buffer.from(',\n    ');
const LIST_ENDS = Buffer.from('\n  ]');

/**
 * Writes settings as the text of their file, in parts. Long lists make up most of the text, and a save changes few of
 * their entries, so the text of each entry is kept. Entries must therefore be replaced, never changed.
 */
export class FileText {
  readonly #written = new WeakMap<object, Buffer>();

  /** Writes the new entries of long lists ahead of time, with pauses in which the process can do other work. */
  async prepare(settings: Settings): Promise<void> {
    let start = performance.now();
    for (const entry of Object.values(settings).filter(Array.isArray).flat()) {
      this.#textOfEntry(entry);
      if (performance.now() - start < SLICE_MS) continue;
      await others();
      start = performance.now();
    }
  }

  of(settings: Settings): Uint8Array[] {
    const lines = Object.entries(settings)
      .filter(([, value]) => value !== undefined)
      .flatMap(([key, value], index) => [
        Buffer.from(`${index === 0 ? '{' : ','}\n  ${JSON.stringify(key)}: `),
        ...(Array.isArray(value) && value.length > 0 ? this.#partsOfList(value) : [textAt(1, value)]),
      ]);
    return [...lines, Buffer.from('\n}')];
  }

  #partsOfList(list: readonly unknown[]): Buffer[] {
    const entries = list.flatMap((entry, index) => [
      index === 0 ? LIST_BEGINS : LIST_GOES_ON,
      this.#textOfEntry(entry),
    ]);
    return [...entries, LIST_ENDS];
  }

  #textOfEntry(entry: unknown): Buffer {
    if (typeof entry !== 'object' || entry === null) return textAt(2, entry);
    const text = this.#written.get(entry) ?? textAt(2, entry);
    this.#written.set(entry, text);
    return text;
  }
}

/** Writes a value as it is indented inside the file's object (1) or inside a list there (2). */
function textAt(level: 1 | 2, value: unknown): Buffer {
  const [around, before, after] = level === 1 ? [[value], '[\n  ', '\n]'] : [[[value]], '[\n  [\n    ', '\n  ]\n]'];
  return Buffer.from(JSON.stringify(around, null, 2).slice(before.length, -after.length));
}
