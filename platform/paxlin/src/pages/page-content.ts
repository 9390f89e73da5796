import type { PdfFile } from '../objects/pdf-file';
import { deflated } from '../objects/filters';
import { Dict, Name, PdfError, Ref, Stream, dictOf, storedBytes } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { followStates } from './graphics-state';
import { attribute } from './page-tree';
import type { Page } from './page-tree';

/** Thousands of times what a page needs; a hostile file leaves that many states open. */
const MAX_DRAWING_BYTES = 50_000_000;

interface Balanced {
  readonly part: PdfValue;
  /** How many graphics states are open behind it. */
  readonly open: number;
}

/** Draws on pages of one document; what several pages have in common is stored once. */
export class PageContent {
  readonly #streams = new Map<string, Ref>();
  /** By stream, and by how many graphics states are open in front of it. */
  readonly #balanced = new Map<string, Balanced>();
  readonly #resources = new Map<number, { ref: Ref; dict: Dict }>();
  /** The lists of names that may be changed, since no other page uses them. */
  readonly #ownEntries = new Set<Dict>();

  constructor(private readonly file: PdfFile) {}

  /** Draws above what the page shows, in the page's own coordinates. */
  drawAbove(page: Page, drawing: string): void {
    // Whatever the page has set or left open must not move the drawing.
    let open = 0;
    const content = this.#parts(page).map((part) => {
      const balanced = this.#balance(part, open);
      ({ open } = balanced);
      return balanced.part;
    });
    this.#set(page, [this.#stream('q\n'), ...content, this.#stream(`\n${'Q\n'.repeat(1 + open)}${drawing}`)]);
  }

  drawBelow(page: Page, drawing: string): void {
    this.#set(page, [this.#stream(drawing), ...this.#parts(page)]);
  }

  /** Makes an object usable on the page and gives its name there. */
  name(page: Page, category: 'XObject' | 'ExtGState', object: Ref): string {
    const resources = this.#ownResources(page);
    let entries = resources.get(category);
    if (!(entries instanceof Dict && this.#ownEntries.has(entries))) {
      entries = new Dict(this.file.dict(entries) ?? []);
      this.#ownEntries.add(entries);
      resources.set(category, entries);
    }
    let name = `Px${object.num}`;
    for (;;) {
      const known = entries.get(name);
      if (known === undefined) break;
      if (known instanceof Ref && known.num === object.num) return name;
      name += '_';
    }
    entries.set(name, object);
    return name;
  }

  /** Pages often share their resources; the changed copy is shared in the same way. */
  #ownResources(page: Page): Dict {
    const shared = attribute(page, 'Resources');
    if (!(shared instanceof Ref)) {
      const own = new Dict(this.file.dict(shared) ?? []);
      page.dict.set('Resources', own);
      this.file.touch(page.ref);
      return own;
    }
    let copy = this.#resources.get(shared.num);
    if (!copy) {
      const dict = new Dict(this.file.dict(shared) ?? []);
      copy = { ref: this.file.add(dict), dict };
      this.#resources.set(shared.num, copy).set(copy.ref.num, copy);
    }
    if (shared.num !== copy.ref.num) {
      page.dict.set('Resources', copy.ref);
      this.file.touch(page.ref);
    }
    return copy.dict;
  }

  /** Content with no `Q` that closes nothing: viewers pass over it, but inside our own frame it would close that. */
  #balance(part: PdfValue, openBefore: number): Balanced {
    const key = part instanceof Ref ? `${part.num} ${openBefore}` : '';
    const known = this.#balanced.get(key);
    if (known) return known;
    const stream = this.file.get(part);
    const data = stream instanceof Stream ? this.file.decode(stream) : undefined;
    if (!data) return { part, open: openBefore };
    const { open, corrected } = followStates(data, openBefore);
    const packed = corrected && new Stream(dictOf({ Filter: Name.of('FlateDecode') }), deflated(corrected));
    const balanced = { part: packed ? this.file.add(packed) : part, open };
    if (key) this.#balanced.set(key, balanced);
    return balanced;
  }

  #parts(page: Page): PdfValue[] {
    const content = page.dict.get('Contents');
    const parts = this.file.array(content) ?? [content ?? null];
    return parts.filter((part) => this.file.get(part) instanceof Stream);
  }

  #set(page: Page, content: PdfValue[]): void {
    page.dict.set('Contents', content);
    this.file.touch(page.ref);
  }

  #stream(text: string): Ref {
    let ref = this.#streams.get(text);
    if (!ref) {
      if (text.length > MAX_DRAWING_BYTES) throw new PdfError('The page is too large');
      ref = this.file.add(new Stream(new Dict(), storedBytes(Buffer.from(text, 'latin1'))));
      this.#streams.set(text, ref);
    }
    return ref;
  }
}
