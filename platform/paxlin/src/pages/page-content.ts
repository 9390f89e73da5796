import type { PdfFile } from '../objects/pdf-file';
import { deflated } from '../objects/filters';
import { Dict, Name, PdfError, Ref, Stream, dictOf, storedBytes } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { followStates } from './graphics-state';
import { attribute } from './page-tree';
import type { Page } from './page-tree';

/** Far more than a page needs. A hostile file can leave so many states open that closing them fills the memory. */
const MAX_DRAWING_BYTES = 50_000_000;

interface Balanced {
  readonly part: PdfValue;
  /** How many graphics states are open after this part. */
  readonly open: number;
}

/** Draws on pages of one document; what several pages have in common is stored once. */
export class PageContent {
  readonly #streams = new Map<string, Ref>();
  /** The corrected parts of page contents, by stream and by the number of graphics states open before it. */
  readonly #balanced = new Map<string, Balanced>();
  readonly #resources = new Map<number, { ref: Ref; dict: Dict }>();
  /** Lists of names that were made here and may therefore be changed. */
  readonly #ownEntries = new Set<Dict>();

  constructor(private readonly file: PdfFile) {}

  /** Draws on top of the page's content, in the page's own coordinates. */
  drawAbove(page: Page, drawing: string): void {
    // The page's content is enclosed in `q` and `Q`, so that its settings don't affect the drawing.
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

  /** Adds an object to the page's resources and answers its name there. */
  name(page: Page, category: 'XObject' | 'ExtGState' | 'Properties', object: Ref): string {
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

  /** The page's resources as a copy that may be changed. Pages that shared their resources share the copy too. */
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

  /** Removes each `Q` that restores nothing. Viewers ignore it, but here it would end the enclosing `q` too early. */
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
