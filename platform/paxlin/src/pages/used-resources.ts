import type { PdfFile } from '../objects/pdf-file';
import { CHARACTER_CLASS, REGULAR, readName } from '../objects/parser';
import { DamagedError, Dict, Ref, Stream, isName } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { annotationsOf } from './annotations';
import { attribute } from './page-tree';
import type { Page } from './page-tree';

/** Colour spaces that apply without being named in the content. */
const DEFAULTS = ['DefaultGray', 'DefaultRGB', 'DefaultCMYK'];

/** The kinds of resources with which form fields draw their text. */
const FOR_FIELDS = ['Font', 'Encoding', 'ColorSpace', 'ProcSet'];

/** Resources that several pages share: many programs give every page the pictures and fonts of the whole document. */
export class SharedResources {
  /** The number of pages that use each list, and the number of lists that contain each image. */
  readonly #uses = new Map<Dict | number, number>();
  readonly #names = new Map<Stream, ReadonlySet<string>>();

  constructor(
    readonly file: PdfFile,
    pages: readonly Page[],
  ) {
    for (const page of pages) {
      const list = this.listOf(page);
      if (!list) continue;
      const isKnown = this.#uses.has(list);
      for (const each of this.#partsOf(list, isKnown)) this.#uses.set(each, (this.#uses.get(each) ?? 0) + 1);
    }
  }

  listOf(page: Page): Dict | undefined {
    return this.file.dict(attribute(page, 'Resources'));
  }

  isShared(list: Dict): boolean {
    return this.#partsOf(list, (this.#uses.get(list) ?? 0) > 1).some((each) => (this.#uses.get(each) ?? 0) > 1);
  }

  /** The names that content draws with. Names in texts count too, which does no harm. */
  namesIn(stream: Stream): ReadonlySet<string> {
    const known = this.#names.get(stream);
    if (known) return known;
    const content = this.file.decode(stream);
    // Each part would otherwise get the pictures of all pages.
    if (!content)
      throw new DamagedError("What a page shows can't be unpacked, so its pictures can't be told from others");
    const names = namesIn(content);
    this.#names.set(stream, names);
    return names;
  }

  #partsOf(list: Dict, isKnown: boolean): (Dict | number)[] {
    if (isKnown) return [list];
    const categories = [...list.values()].map((each) => this.file.get(each)).filter((each) => each instanceof Dict);
    const pictures = [...(this.file.dict(list.get('XObject'))?.values() ?? [])].filter((each) => each instanceof Ref);
    return [list, ...categories, ...pictures.map(({ num }) => num)];
  }
}

function namesIn(content: Buffer): Set<string> {
  const names = new Set<string>();
  for (let at = content.indexOf(0x2f); at >= 0; at = content.indexOf(0x2f, at)) {
    const start = ++at;
    while (at < content.length && CHARACTER_CLASS[content[at] ?? 0] === REGULAR) at++;
    names.add(readName(content.toString('latin1', start, at)));
  }
  return names;
}

interface Cut {
  readonly ref: Ref;
  readonly dict: Dict;
}

/** Reduces shared resources to those that the pages of a part use. */
export class UsedResources {
  readonly #cuts = new Map<Dict, Cut>();
  /** For each list, the objects in it that were already searched for further names. */
  readonly #followed = new Map<Dict, Set<number>>();

  constructor(
    private readonly shared: SharedResources,
    private readonly part: PdfFile,
  ) {}

  /** The reduced resources for a page; undefined when the page shares none. */
  of(page: Page): Ref | undefined {
    const { shared } = this;
    const { file } = shared;
    const list = shared.listOf(page);
    if (!list || !shared.isShared(list)) return undefined;
    const cut = this.#cut(list);
    const content = file.get(page.dict.get('Contents'));
    for (const part of Array.isArray(content) ? content : [content]) {
      const stream = file.get(part);
      if (stream instanceof Stream) this.#keep(list, this.shared.namesIn(stream));
    }
    for (const annotation of annotationsOf(file, page)) {
      const appearances = [...(file.dict(file.dict(annotation)?.get('AP'))?.values() ?? [])];
      for (const each of appearances) {
        const states = file.get(each);
        for (const state of states instanceof Dict ? states.values() : [each]) this.#follow(state, list);
      }
    }
    return cut.ref;
  }

  /** The fonts and other text resources of a form. Its images are left out, since fields don't use them. */
  ofFields(value: PdfValue | undefined): PdfValue | undefined {
    const list = this.shared.file.dict(value);
    if (!list || !this.#cuts.has(list)) return value;
    return new Dict([...list].filter(([category]) => FOR_FIELDS.includes(category)));
  }

  #cut(list: Dict): Cut {
    let cut = this.#cuts.get(list);
    if (!cut) {
      const dict = new Dict();
      cut = { ref: this.part.add(dict), dict };
      this.#cuts.set(list, cut);
      this.#keep(list, DEFAULTS);
    }
    return cut;
  }

  #keep(list: Dict, names: Iterable<string>): void {
    const { file } = this.shared;
    const { dict } = this.#cut(list);
    for (const [category, value] of list) {
      const entries = file.get(value);
      if (!(entries instanceof Dict)) {
        dict.set(category, value);
        continue;
      }
      const known = dict.get(category);
      const kept = known instanceof Dict ? known : new Dict();
      dict.set(category, kept);
      for (const name of names) {
        const entry = entries.get(name);
        if (entry === undefined || kept.has(name)) continue;
        kept.set(name, entry);
        this.#follow(entry, list);
      }
    }
  }

  /** Keeps the resources that an object draws with: its own ones, or else those of the list that names it. */
  #follow(value: PdfValue, list: Dict): void {
    const { file } = this.shared;
    if (!(value instanceof Ref) || this.#hasFollowed(value.num, list)) return;
    const found = file.get(value);
    if (found instanceof Dict) {
      // A graphics state can contain a mask, which is drawn with resources too.
      this.#follow(file.dict(found.get('SMask'))?.get('G') ?? null, list);
      if (isName(found.get('Subtype'), 'Type3') && !found.has('Resources')) {
        for (const glyph of file.dict(found.get('CharProcs'))?.values() ?? []) this.#follow(glyph, list);
      }
    }
    if (!(found instanceof Stream) || isName(found.dict.get('Subtype'), 'Image')) return;
    const own = file.dict(found.dict.get('Resources'));
    this.#keep(own ?? list, this.shared.namesIn(found));
    if (own) {
      this.part.replace(value, new Stream(new Dict(found.dict).set('Resources', this.#cut(own).ref), found.data));
    }
  }

  #hasFollowed(num: number, list: Dict): boolean {
    let followed = this.#followed.get(list);
    if (!followed) this.#followed.set(list, (followed = new Set()));
    if (followed.has(num)) return true;
    followed.add(num);
    return false;
  }
}
