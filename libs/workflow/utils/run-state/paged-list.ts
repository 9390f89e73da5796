const PAGE = 256;

/**
 * An immutable list that may have gaps. A change copies the one page it falls on and shares the others, so that the
 * hundred-thousandth entry costs what the first did.
 */
export class PagedList<T extends object> implements Iterable<T> {
  private constructor(
    /** Two lists share the pages that are the same in both, so that what was read from one can be kept. */
    readonly pages: readonly (readonly (T | undefined)[])[],
    /** One more than the highest index. */
    readonly length: number,
  ) {}

  static empty<T extends object>(): PagedList<T> {
    return new PagedList<T>([], 0);
  }

  get(index: number): T | undefined {
    return this.pages[Math.floor(index / PAGE)]?.[index % PAGE];
  }

  with(index: number, value: T): PagedList<T> {
    const number = Math.floor(index / PAGE);
    const pages = [...this.pages];
    while (pages.length <= number) pages.push([]);
    const page = [...(pages[number] ?? [])];
    page[index % PAGE] = value;
    pages[number] = page;
    return new PagedList(pages, Math.max(this.length, index + 1));
  }

  push(value: T): PagedList<T> {
    return this.with(this.length, value);
  }

  *entries(): Generator<[index: number, value: T]> {
    for (const [number, page] of this.pages.entries()) {
      for (const [i, value] of page.entries()) {
        if (value !== undefined) yield [number * PAGE + i, value];
      }
    }
  }

  *[Symbol.iterator](): Generator<T> {
    for (const page of this.pages) {
      for (const value of page) {
        if (value !== undefined) yield value;
      }
    }
  }
}
