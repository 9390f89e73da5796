/**
 * Writes settings as the text of their file. Most of that is long lists, of which a save changes one: the others are
 * kept as they were written.
 */
export class FileText {
  readonly #written = new WeakMap<object, Buffer>();

  of(settings: Readonly<Record<string, unknown>>): Uint8Array {
    const lines = Object.entries(settings)
      .filter(([, value]) => value !== undefined)
      .flatMap(([key, value], index) => [
        Buffer.from(`${index === 0 ? '{' : ','}\n  ${JSON.stringify(key)}: `),
        this.#textOf(value),
      ]);
    return Buffer.concat([...lines, Buffer.from('\n}')]);
  }

  /** Whoever stores a list again may have changed it in place. */
  forget(value: unknown): void {
    if (typeof value === 'object' && value !== null) this.#written.delete(value);
  }

  #textOf(value: unknown): Buffer {
    const known = typeof value === 'object' && value !== null && this.#written.get(value);
    if (known) return known;
    // The list around it brings the value to its place, one level in.
    const text = Buffer.from(JSON.stringify([value], null, 2).slice('[\n  '.length, -'\n]'.length));
    if (typeof value === 'object' && value !== null) this.#written.set(value, text);
    return text;
  }
}
