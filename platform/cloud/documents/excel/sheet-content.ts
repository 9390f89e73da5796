import type { FigurePicture } from '../pictures/figure-pictures';
import { around, heightOf, holds, runsOf } from '../reading/area';
import type { Area } from '../reading/area';
import { figuresIn, textOf as labelOf } from '../reading/blocks';
import type { Block, Cell, Figure, Table } from '../reading/blocks';
import type { PageTree } from '../reading/document-tree';
import type { Line, Word } from '../reading/lines';
import type { Paragraph } from '../reading/paragraphs';
import { isMark, textLine } from '../reading/text-lines';
import type { PlacedWord } from '../reading/text-lines';
import type { White } from './cuts';
import type { Notation } from './numbers';
import { sidesOf, tableTexts, textOf, withoutLines } from './sheet-texts';
import type { SheetText } from './sheet-texts';
import { valuesIn } from './values';

/** What is drawn around an area and behind it; a line alone is as flat as that. */
export type Box = Area & Pick<Cell, 'strokes' | 'ground'>;

/** In sizes of a letter: texts further apart than that don't follow each other in a sentence; nor in a line at the middle or the right. */
const [APART, CLOSE] = [2, 1];
/** Of an amount or a box to tick: it may stand far before its text. */
const SIGN = /^\p{S}$/u;
/** Excel's cells hold little more. */
const MOST_LETTERS = 30_000;
/** In points: a watermark has larger letters. */
const MOST_TURNED = 11;

/** What the pages of one sheet show, each thing in its place on the first of them. */
export class SheetContent {
  readonly texts: SheetText[] = [];
  readonly boxes: Box[] = [];
  readonly pictures: (FigurePicture & { text: string })[] = [];
  /** The white between the columns of tables, … */
  readonly columns: White[] = [];
  /** … and their rows; those with cells of their own in a cell may be several. */
  readonly rows: (Area & { isOpen: boolean })[] = [];
  readonly #turned: Word[] = [];
  /** Pictures that show texts, which have no cells then. */
  #covers: readonly Figure[] = [];
  /** Where the rest of a table begins on each page, and by how much that moves down to go on where the page before ends. */
  readonly #pages = [{ top: -Infinity, shift: 0 }];
  #shift = 0;
  #count = 0;

  constructor(
    private readonly notation: Notation,
    private readonly figures: ReadonlyMap<Figure, FigurePicture>,
  ) {}

  /** Where anything stands. */
  get area(): Area {
    return around([...this.texts, ...this.boxes, ...this.pictures]);
  }

  /** What `parts` say stands on a page, with its lines at the head and the foot, and what lies behind all that. */
  add({ parts }: Pick<PageTree, 'parts'>, lines: readonly Line[], loose: readonly (Figure | Box)[]): void {
    const { top, shift } = this.#pages[this.#count] ?? { top: -Infinity, shift: this.#shift };
    this.#count += 1;
    this.#shift = shift;
    this.#covers = loose.filter((thing): thing is Figure => 'words' in thing && !thing.paper && thing.words.length > 0);
    for (const line of lines) this.#line(textLine(line, line).words, line);
    // Above the rest of a table, a page repeats what its first one shows.
    for (const thing of loose.filter(({ y0 }) => y0 > top)) {
      if ('strokes' in thing) this.boxes.push(this.#placed(thing));
      else this.#figure(thing);
    }
    for (const { blocks } of parts.flat()) this.#blocks(blocks);
  }

  /** Writes lines below all else, and there also the texts that stand in none, such as a watermark. */
  end(lines: readonly Pick<Line, 'y0' | 'y1' | 'words'>[]): void {
    const { x0 } = this.area;
    const turned = this.#turned.map(({ y0, ...word }) => {
      const size = Math.min(MOST_TURNED, word.size);
      const y1 = y0 + size;
      return { y0, y1, words: [{ ...word, ...{ x0, x1: x0 + size, y0, y1, size } }] };
    });
    for (const line of [...lines, ...turned]) {
      this.#shift = Math.max(0, this.area.y1) + heightOf(line) - line.y0;
      this.#line(line.words, line);
    }
  }

  #placed<T extends Area>(thing: T): T {
    return { ...thing, y0: thing.y0 + this.#shift, y1: thing.y1 + this.#shift };
  }

  #blocks(blocks: readonly Block[]): void {
    for (const block of blocks.filter((own) => !this.#covers.some((cover) => holds(cover, own)))) {
      if (block.kind === 'figure') this.#figure(block);
      else if (block.kind === 'line') this.boxes.push(this.#placed({ ...block, strokes: { bottom: block.stroke } }));
      else if (block.kind === 'turned') this.#turned.push(block.word);
      else if (block.kind === 'table') this.#table(block);
      else
        for (const [at, line] of block.lines.entries())
          this.#line(block.hasBullet && at === 0 ? withBullet(line.words) : line.words, line, block.align);
    }
  }

  #figure(figure: Figure): void {
    const picture = this.figures.get(figure);
    if (picture) this.pictures.push({ ...this.#placed(picture), text: labelOf([figure]) });
  }

  /** The texts of a line that stand apart. */
  #line(words: readonly PlacedWord[], { y0, y1 }: Pick<Line, 'y0' | 'y1'>, align: Paragraph['align'] = 'left'): void {
    const apart = textsApart(
      withoutLines(words).filter((word) => !this.#covers.some((cover) => holds(cover, word))),
      align,
    );
    const { x0, x1 } = around(words);
    for (const [at, own] of apart.entries()) {
      const lines = [own];
      const text = { ...this.#placed({ ...around(own), y0, y1 }), text: textOf(lines), lines, column: 0, count: 1 };
      const value = valuesIn([[text]], this.notation).get(text);
      const isAtRight = at > 0 ? at === apart.length - 1 && 2 * text.x0 > x0 + x1 : align === 'right';
      this.texts.push({ ...text, value, align: isAtRight ? 'right' : 'left' });
    }
  }

  #table(table: Table): void {
    const { rows, columns, isLayout } = table;
    const isOpen = (cell: Cell): boolean => !!isLayout || columns.length === 1 || isParted(cell);
    const areas = rows.map((row, at) => {
      const above = rows[at - 1];
      // It stands on the next page.
      if (above && row.y0 < above.y0) {
        this.#shift += above.y1 - row.y0;
        this.#pages.push({ top: row.y0, shift: this.#shift });
      }
      for (const cell of row.cells) {
        if (isOpen(cell)) this.#box(cell, { ...table, y0: row.y0, y1: rows[at + cell.rows - 1]?.y1 ?? row.y1 });
        else for (const figure of figuresIn(cell.blocks)) this.#figure(figure);
      }
      return { ...this.#placed({ ...table, y0: row.y0, y1: row.y1 }), isOpen: row.cells.some(isOpen) };
    });
    const whole = rows.map((row) => ({ ...row, cells: row.cells.filter((cell) => !isOpen(cell)) }));
    if (whole.every(({ cells }) => cells.length === 0)) return;
    this.rows.push(...areas);
    this.columns.push(...sidesOf(table).filter(({ from, to }) => to - from < Infinity));
    this.texts.push(...tableTexts({ ...table, rows: whole }, areas, this.notation));
  }

  /** A cell as a box around what stands in it. */
  #box({ blocks, column, columns: own, strokes, ground }: Cell, { columns, y0, y1, ...table }: Table): void {
    const [x0 = table.x0, x1 = table.x1] = [columns[column], columns[column + own]];
    this.#blocks(blocks);
    if (ground ?? Object.keys(strokes)[0]) this.boxes.push(this.#placed({ x0, x1, y0, y1, strokes, ground }));
  }
}

/** A sign that was drawn, not written. */
const withBullet = ([first, ...others]: readonly PlacedWord[]): PlacedWord[] =>
  first ? [{ ...first, text: '•', x0: first.x0 - first.size, x1: first.x0 - first.size / 2 }, first, ...others] : [];

/** What doesn't follow each other in a sentence. */
function textsApart(words: readonly PlacedWord[], align: Paragraph['align']): PlacedWord[][] {
  const apart = align === 'center' || align === 'right' ? CLOSE : APART;
  return runsOf(
    words,
    (word, last) =>
      word.x0 - last.x1 < last.size * apart || SIGN.test(last.text) || (last === words[0] && isMark(last)),
  );
}

/** Whether a cell holds texts beside each other, which need cells of their own. */
function isParted({ blocks, strokes }: Cell): boolean {
  if (labelOf(blocks).length > MOST_LETTERS) return true;
  if (blocks.some((block) => block.kind === 'table' && block.columns.length > 1)) return true;
  // Where no lines are drawn, the texts themselves have said what the columns are.
  const isDrawn = Object.keys(strokes).length > 0;
  const isApart = (block: Block): boolean =>
    block.kind === 'paragraph' && block.lines.every(({ words }) => textsApart(words, block.align).length > 1);
  return isDrawn && blocks.length > 0 && blocks.every(isApart);
}
