import type { PdfFile } from '../objects/pdf-file';
import { Dict, PdfError, Ref, Stream, storedBytes } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { openStates } from './graphics-state';
import { attribute } from './page-tree';
import type { Page } from './page-tree';

/** Draws on pages of one document; what several pages have in common is stored once. */
export class PageContent {
  private readonly streams = new Map<string, Ref>();
  private readonly resources = new Map<number, Dict>();
  /** The lists of names that may be changed, since no other page uses them. */
  private readonly ownEntries = new Set<Dict>();

  constructor(private readonly file: PdfFile) {}

  /** Draws above what the page shows, in the page's own coordinates. */
  drawAbove(page: Page, drawing: string): void {
    const content = this.parts(page);
    // Whatever the page has set or left open must not move the drawing.
    const open = content.reduce<number>((sum, part) => sum + this.openStates(part), 0);
    this.set(page, [this.stream('q\n'), ...content, this.stream(`\n${'Q\n'.repeat(1 + Math.max(0, open))}${drawing}`)]);
  }

  drawBelow(page: Page, drawing: string): void {
    this.set(page, [this.stream(drawing), ...this.parts(page)]);
  }

  /** Makes an object usable on the page and gives its name there. */
  name(page: Page, category: 'XObject' | 'ExtGState', object: Ref): string {
    const resources = this.ownResources(page);
    let entries = resources.get(category);
    if (!(entries instanceof Dict && this.ownEntries.has(entries))) {
      entries = new Dict(this.file.dict(entries) ?? []);
      this.ownEntries.add(entries);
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
  private ownResources(page: Page): Dict {
    const shared = attribute(page, 'Resources');
    const key = shared instanceof Ref ? shared.num : undefined;
    const known = key === undefined ? undefined : this.resources.get(key);
    if (known) return known;
    const own = new Dict(this.file.dict(shared) ?? []);
    if (key === undefined) {
      page.dict.set('Resources', own);
      this.file.touch(page.ref);
      return own;
    }
    const ref = this.file.add(own);
    this.resources.set(key, own);
    this.resources.set(ref.num, own);
    page.dict.set('Resources', ref);
    this.file.touch(page.ref);
    return own;
  }

  private parts(page: Page): PdfValue[] {
    const content = page.dict.get('Contents');
    return this.file.array(content) ?? (this.file.get(content) instanceof Stream && content ? [content] : []);
  }

  private openStates(part: PdfValue): number {
    const stream = this.file.get(part);
    const data = stream instanceof Stream ? this.file.decode(stream) : undefined;
    return data ? openStates(data) : 0;
  }

  private set(page: Page, content: PdfValue[]): void {
    page.dict.set('Contents', content);
    this.file.touch(page.ref);
  }

  private stream(text: string): Ref {
    let ref = this.streams.get(text);
    if (!ref) {
      if (text.length > 50_000_000) throw new PdfError('The page is too large');
      ref = this.file.add(new Stream(new Dict(), storedBytes(Buffer.from(text, 'latin1'))));
      this.streams.set(text, ref);
    }
    return ref;
  }
}
