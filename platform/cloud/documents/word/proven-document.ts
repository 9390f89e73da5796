import { readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Office } from '../conversion/office';
import type { OfficeProperties } from '../conversion/office-properties';
import { withDocument } from '../pdfium';
import type { PdfPage, Picture } from '../pdfium';
import { treeFigures } from '../placed/figure-pictures';
import type { FigurePicture } from '../placed/figure-pictures';
import { onWhite } from '../placed/wiped-paper';
import { packedPages } from '../placed/packed-pages';
import type { PackedPage } from '../placed/packed-page';
import { around, holds } from '../area';
import type { Area } from '../area';
import type { Figure } from '../reading/texts/blocks';
import { documentTree } from '../reading/tree/document-tree';
import type { DocumentTree } from '../reading/tree/document-tree';
import type { Word } from '../reading/lines';
import { readPage } from '../reading/pages/page-content';
import type { PageContent } from '../reading/pages/page-content';
import type { UsePage } from '../reading/pages/read-document';
import { lostWords, movedWords, otherDots, seenWords } from './differences';
import type { Look } from './differences';
import { flowOf } from './flow';
import type { Section } from './flow';
import { wordDocument } from './word-document';

/**
 * In points: by how much a thing may stand elsewhere that has its own place on the page, or that flows. Whoever opens the
 * document wants to write in it, and programs differ in where a line ends and how high the rows of a table are.
 */
const REACH = { placed: 2.5, flowing: 36 };
/** The share of a flowing page's words that its print may lack: programs part some of them differently. */
const MOST_LOST = 0.005;
/** The dots that look different on a page whose text flows, where two lines of a text are as many, and in a box. */
const MOST_DOTS = 2500;
const MOST_BESIDE = 20;
const MOST_PRINTS = 5;

/**
 * The document in the finest form that a print of it proves: text that flows, also from one page to the next; else texts and
 * tables in boxes, where they stood; else their lines in boxes of their own; else a picture of them.
 */
export async function provenDocument(
  contents: readonly PageContent[],
  usePage: UsePage,
  properties: OfficeProperties,
  office: Office,
  limitMs: number,
): Promise<Buffer> {
  const draft = new Draft(contents, usePage, properties, office);
  // A print that goes on ends with the request.
  const late = wait(limitMs, undefined, { ref: false }).then(() => Promise.reject(new Error('It took too long.')));
  late.catch(() => undefined);
  for (let prints = 0; prints < MOST_PRINTS; prints += 1) {
    const document = await draft.write();
    try {
      if (!(await Promise.race([draft.amend(document), late]))) return document;
    } catch (error) {
      console.error('cloud: a Word document could not be printed to compare it with its pages:', error);
      if (prints === 0) draft.placeAll();
      break;
    }
  }
  return draft.write();
}

class Draft {
  readonly #tree: DocumentTree;
  /** The pages whose text had too little room: each begins anew, with less white. */
  readonly #tight = new Set<number>();
  /** By the index of a page that doesn't flow, where its boxes looked otherwise in a print. */
  readonly #faults = new Map<number, Area[]>();
  readonly #placed = new Map<number, PackedPage>();
  #sections: Section[] = [];
  #figures: Map<Figure, FigurePicture> | undefined;

  constructor(
    private readonly contents: readonly PageContent[],
    private readonly usePage: UsePage,
    private readonly properties: OfficeProperties,
    private readonly office: Office,
  ) {
    this.#tree = documentTree(contents);
  }

  placeAll(): void {
    this.#tree.pages.forEach((_, index) => this.#place(index));
  }

  async write(): Promise<Buffer> {
    const { contents, usePage } = this;
    const tree = this.#tree;
    this.#sections = flowOf(tree, this.#tight, this.#faults);
    const flowing = new Set(this.#sections.flatMap(pagesOf));
    const wanted = contents
      .map((content, index) => ({ content, index }))
      .filter(({ index }) => !flowing.has(index) && !this.#placed.has(index))
      .map((page) => ({ ...page, faults: this.#place(page.index) }));
    const pages = await packedPages(wanted, usePage, { hasTables: true });
    for (const [at, { index }] of wanted.entries()) this.#placed.set(index, pages[at] as PackedPage);
    const illustrated = tree.pages.map((page, index) => (flowing.has(index) ? page : undefined));
    this.#figures ??= await treeFigures(illustrated, usePage);
    return wordDocument(tree, this.#sections, this.#figures, this.#placed, this.properties);
  }

  /** Whether the print shows something otherwise, for which the next draft has a plainer form. */
  async amend(document: Buffer): Promise<boolean> {
    const path = join(tmpdir(), 'draft');
    await writeFile(path, document);
    const prints = withDocument(await readFile(await this.office.print(path, 'document.docx')), (print) =>
      Array.from({ length: print.pageCount }, (_, index) => print.page(index, lookOf)),
    );
    const found = this.#differences(prints);
    const extra = Math.max(0, prints.length - found.length);
    const wrong = this.#sections.filter((section) => {
      const isWhole = found[section.page]?.late === (found[section.lastPage + 1]?.late ?? extra);
      const isElsewhere = (index: number): boolean => {
        const { moved, dots } = found[index] as Difference;
        const { words = [] } = this.contents[index] ?? {};
        return moved.length > MOST_LOST * words.length || dots.length > MOST_DOTS;
      };
      return !isWhole || pagesOf(section).some(isElsewhere);
    });
    for (const index of wrong.flatMap(pagesOf)) {
      if (this.#tight.has(index)) this.#place(index);
      else this.#tight.add(index);
    }
    const before = this.#placed.size;
    for (const [index, { boxes }] of this.#placed) {
      const { moved = [], dots = [] } = found[index] ?? {};
      const faults = this.#place(index);
      const isElsewhere = (area: Area): boolean =>
        moved.some((word) => holds(area, word)) || dots.filter((dot) => holds(area, dot)).length > MOST_BESIDE;
      // Nothing is plainer than a picture.
      const isPicture = (area: Area): boolean => faults.filter((fault) => holds(fault, area)).length > 1;
      const areas = boxes.map(around).filter((area) => !isPicture(area) && isElsewhere(area));
      if (areas.length === 0) continue;
      faults.push(...areas);
      this.#placed.delete(index);
    }
    return wrong.length > 0 || this.#placed.size < before;
  }

  /** What each page shows that its print doesn't, and how many more pages than before the prints have had until there. */
  #differences(prints: readonly Look[]): Difference[] {
    const { pages } = this.#tree;
    let late = 0;
    return pages.map(({ content }, index) => {
      const words = this.#placed.get(index)?.words ?? content.words;
      const isPlaced = this.#placed.has(index);
      const reach = REACH[isPlaced ? 'placed' : 'flowing'];
      const found = Array.from({ length: Math.max(1, prints.length - pages.length - late + 1) }, (_, more) => {
        const at = index + late + more;
        const shown = prints[at]?.words ?? [];
        const moved = isPlaced ? movedWords(words, shown, reach) : lostWords(words, shown);
        return { late: late + more, moved, print: prints[at] };
      });
      const best = found.reduce((one, other) => (other.moved.length < one.moved.length ? other : one));
      ({ late } = best);
      // The last lines of a page may begin the next one.
      const beside = prints.slice(Math.max(0, index + late - 1), index + late + 2).flatMap((print) => print.words);
      const moved = isPlaced ? best.moved : lostWords(best.moved, beside);
      const { turns } = content.upright;
      const drawn = this.usePage(index, (page) => draw(page, (turns - page.rotation + 4) % 4));
      const picture = words.some(({ isRead }) => isRead) ? onWhitePaper(drawn) : drawn;
      const dots = best.print ? otherDots(picture, best.print.picture, Math.ceil(reach)) : [];
      return { ...best, moved, dots };
    });
  }

  /** Takes the page out of the flow, and answers where its boxes looked otherwise. */
  #place(index: number): Area[] {
    const faults = this.#faults.get(index) ?? [];
    this.#faults.set(index, faults);
    return faults;
  }
}

interface Difference {
  late: number;
  moved: readonly Word[];
  dots: readonly Area[];
}

const pagesOf = ({ page, lastPage }: Section): number[] =>
  Array.from({ length: lastPage - page + 1 }, (_, at) => page + at);

const draw = (page: PdfPage, turns = 0): Picture => page.render(72, { gray: true, turns });

/** A scan shows its paper, which is written anew without it. */
const onWhitePaper = ({ data, stride, height, channels }: Picture): Picture => {
  const info = { width: stride, height, channels } as const;
  return { data: onWhite({ data, info }), width: stride, height, stride, channels };
};

const lookOf = (page: PdfPage): Look => ({ words: seenWords(readPage(page).words), picture: draw(page) });
