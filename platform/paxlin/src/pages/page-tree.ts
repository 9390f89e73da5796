import type { PdfFile } from '../objects/pdf-file';
import { Dict, Name, Ref, dictOf, isName } from '../objects/types';
import type { PdfValue } from '../objects/types';

export interface Page {
  readonly ref: Ref;
  readonly dict: Dict;
  /** Entries that the page inherits from its parents. */
  readonly inherited: Dict;
}

export interface PageList {
  readonly pages: Page[];
  /** Whether the file still has every page that its tree names. */
  readonly isComplete: boolean;
  /** False when the tree has errors, so that it must be written anew. */
  readonly isSound: boolean;
}

/** The lower left and upper right corner, in the page's own coordinates. */
export type Box = readonly [x0: number, y0: number, x1: number, y1: number];

const LETTER: Box = [0, 0, 612, 792];
const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'];

export function readPages(file: PdfFile): PageList {
  const pages: Page[] = [];
  const seen = new Set<number>();
  let isSound = true;
  let hasGaps = false;
  const pending: { value: PdfValue; inherited: Dict }[] = [
    { value: file.catalog.get('Pages') ?? null, inherited: new Dict() },
  ];
  for (let node = pending.pop(); node; node = pending.pop()) {
    const dict = file.get(node.value);
    if (!(dict instanceof Dict)) {
      hasGaps = true;
      continue;
    }
    let ref = node.value instanceof Ref ? node.value : undefined;
    const type = dict.get('Type');
    const isLeaf = isName(type, 'Page') || (!isName(type, 'Pages') && dict.has('Contents'));
    const kids = isLeaf ? undefined : file.array(dict.get('Kids'));
    if (ref && seen.has(ref.num)) {
      isSound = false;
      // A page may be listed twice, but a group of pages that contains itself must be skipped.
      if (kids) continue;
      ref = undefined;
    }
    if (ref) seen.add(ref.num);
    if (kids) {
      const inherited = inherit(file, node.inherited, dict);
      for (let i = kids.length - 1; i >= 0; i--) pending.push({ value: kids[i] ?? null, inherited });
    } else if (isPage(dict)) {
      isSound &&= ref !== undefined && isName(type, 'Page');
      const own = ref ? dict : new Dict(dict);
      pages.push({ ref: ref ?? file.add(own), dict: own, inherited: node.inherited });
    } else hasGaps = true;
  }
  const count = file.number(file.dict(file.catalog.get('Pages'))?.get('Count'));
  return {
    pages,
    isSound: isSound && !hasGaps && count === pages.length,
    // Some programs delete a page but leave its entry in the tree, so the stated number of pages counts.
    isComplete: !hasGaps || (count !== undefined && pages.length >= count),
  };
}

function isPage(dict: Dict): boolean {
  const type = dict.get('Type');
  return isName(type, 'Page') || (!isName(type, 'Pages') && (dict.has('Contents') || dict.has('MediaBox')));
}

function inherit(file: PdfFile, above: Dict, node: Dict): Dict {
  if (!INHERITED.some((key) => node.has(key))) return above;
  const inherited = new Dict(above);
  for (const key of INHERITED) {
    const value = node.get(key);
    // Stored as an object of its own, so that all pages can share it when they get their own entries.
    if (value !== undefined) inherited.set(key, value instanceof Dict ? file.add(value) : value);
  }
  return inherited;
}

/** A page's own or inherited attribute. */
export function attribute(page: Page, key: string): PdfValue {
  return page.dict.get(key) ?? page.inherited.get(key) ?? null;
}

/** Puts all pages under one new root; each then holds by itself what it had inherited. */
export function writePages(file: PdfFile, pages: readonly Page[]): void {
  const root = file.add(dictOf({ Type: Name.of('Pages'), Count: pages.length, Kids: pages.map(({ ref }) => ref) }));
  for (const { ref, dict, inherited } of pages) {
    for (const [key, value] of inherited) if (!dict.has(key)) dict.set(key, value);
    dict.set('Type', Name.of('Page')).set('Parent', root);
    file.replace(ref, dict);
  }
  file.catalog.set('Pages', root);
  file.touchCatalog();
}

/** A box of the page. Without a valid one, it has the size Letter, as in viewers. */
export const box = (file: PdfFile, page: Page, key: 'MediaBox' | 'CropBox'): Box => soundBox(file, page, key) ?? LETTER;

export function soundBox(file: PdfFile, page: Page, key: 'MediaBox' | 'CropBox'): Box | null {
  const values = file.array(attribute(page, key))?.map((value) => file.number(value) ?? Number.NaN) ?? [];
  const [x0 = 0, y0 = 0, x1 = 0, y1 = 0] = values;
  const sorted: Box = [Math.min(x0, x1), Math.min(y0, y1), Math.max(x0, x1), Math.max(y0, y1)];
  const isUsable =
    values.length >= 4 && values.every(Number.isFinite) && sorted[2] > sorted[0] && sorted[3] > sorted[1];
  return isUsable ? sorted : null;
}

/** What a viewer shows of the page. */
export function visibleBox(file: PdfFile, page: Page): Box {
  const media = box(file, page, 'MediaBox');
  if (!file.array(attribute(page, 'CropBox'))) return media;
  const crop = box(file, page, 'CropBox');
  const shown: Box = [
    Math.max(media[0], crop[0]),
    Math.max(media[1], crop[1]),
    Math.min(media[2], crop[2]),
    Math.min(media[3], crop[3]),
  ];
  return shown[2] > shown[0] && shown[3] > shown[1] ? shown : media;
}

/** How large a viewer shows the page, cropped and turned. */
export function shownSize(file: PdfFile, page: Page): { width: number; height: number } {
  const [x0, y0, x1, y1] = visibleBox(file, page);
  const width = x1 - x0;
  const height = y1 - y0;
  return rotation(file, page) % 180 === 0 ? { width, height } : { width: height, height: width };
}

/** Degrees clockwise: 0, 90, 180 or 270. */
export function rotation(file: PdfFile, page: Page): number {
  const turned = file.number(attribute(page, 'Rotate')) ?? 0;
  return (((Math.round(turned / 90) * 90) % 360) + 360) % 360;
}
