import type { FigurePicture } from '../pictures/figure-pictures';
import { around, heightOf, near, runsOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { Block, Figure, Row, Table } from '../reading/blocks';
import type { Word } from '../reading/lines';
import type { Paragraph } from '../reading/paragraphs';
import { inColumns, textsApart } from './columns';
import type { Notation } from './numbers';
import { aligned, sheetCell } from './sheet-cells';
import type { SheetCell } from './sheet-cells';
import { valuesIn } from './values';

/** In points: a watermark has larger letters. */
const MOST_TURNED = 11;

/** In points: how far the lines of one row may be off. */
const STEP = 3;

/** A table with columns of its own, or a text or a picture, which has none. */
export interface Part extends Pick<Area, 'y0' | 'y1'> {
  /** Where they begin on the page. */
  columns: readonly number[];
  rows: readonly SheetCell[][];
}

/** Makes rows of what a page shows: only the cells of a table stay beside each other, all else stands below each other. */
export class PartMaker {
  constructor(
    private readonly notation: Notation,
    private readonly pictures: ReadonlyMap<Figure, FigurePicture>,
  ) {}

  of(blocks: readonly Block[]): Part[] {
    const shown = blocks.filter(({ kind }) => kind !== 'line');
    return runsOf(shown, (block, last) => isParted(block) && isParted(last)).flatMap((run): Part[] => {
      const [block] = run as [Block, ...Block[]];
      if (block.kind === 'table') return this.#table(block);
      // Names with their amounts may stand in no table.
      const list = this.#cells(tableOf([linesOf(run.filter(isParted))]));
      if (hasValue(list) || (list.rows.length > 1 && list.rows.every((row) => row.length === list.columns.length)))
        return [list];
      return run.flatMap((own) => {
        const cell = sheetCell([own.kind === 'turned' ? { ...own, word: upright(own.word) } : own], this.pictures);
        return cell.lines.length + cell.pictures.length > 0 ? [{ ...around([own]), columns: [], rows: [[cell]] }] : [];
      });
    });
  }

  #table(table: Table): Part[] {
    const isOpen = (row: Row): boolean => isLoose(row, table);
    return runsOf(table.rows, (row, last) => !isOpen(row) && !isOpen(last)).flatMap((rows): Part[] => {
      const [row] = rows as [Row, ...Row[]];
      const part = isOpen(row) ? undefined : this.#cells({ ...table, rows });
      if (part && (!table.isLayout || hasValue(part))) return [part];
      const sides = row.cells.map(({ blocks }) => blocks).filter(({ length }) => length > 0);
      return runsOf(sides, keepsStep).flatMap((run) =>
        run.length > 1 ? [this.#cells(tableOf(run.map(linesOf)))] : run.flatMap((blocks) => this.of(blocks)),
      );
    });
  }

  #cells(table: Pick<Table, 'columns' | 'rows'>): Part {
    const { columns, rows } = inColumns(table);
    const cells = rows.map((row, at) =>
      row.cells.map(({ blocks, ...cell }) =>
        sheetCell(blocks, this.pictures, { ...cell, rows: Math.min(cell.rows, rows.length - at) }),
      ),
    );
    const values = valuesIn(cells, this.notation);
    const counted = cells.map((row) => row.map((cell) => ({ ...cell, value: values.get(cell) })));
    const part = { y0: rows[0]?.y0 ?? 0, y1: rows.at(-1)?.y1 ?? 0, columns, rows: aligned(counted) };
    // Texts in frames below each other may be as wide as the page.
    return columns.length > 1 || hasValue(part) ? part : { ...part, columns: [] };
  }
}

const upright = (word: Word): Word => ({
  ...word,
  ...{ angle: 0, x1: word.x0 + heightOf(word), y1: word.y0 + word.size, size: Math.min(word.size, MOST_TURNED) },
});

const hasValue = ({ rows }: Part): boolean => rows.some((row) => row.some(({ value }) => value));

/** Whether all lines have texts at places of their own. */
const isParted = (block: Block): block is Paragraph =>
  block.kind === 'paragraph' && block.lines.every(({ words }) => textsApart(words).length > 1);

/** Each line as a text of its own. */
const linesOf = (blocks: readonly Block[]): Paragraph[] =>
  blocks.flatMap((text) =>
    text.kind === 'paragraph' ? text.lines.map((line) => ({ ...text, ...around([line]), lines: [line] })) : [],
  );

/** Whether texts beside each other have the same lines, as names and their amounts do. */
const keepsStep = (side: readonly Block[], last: readonly Block[]): boolean => {
  const [lines, others] = [linesOf(side), linesOf(last)];
  const isBeside = ({ y1 }: Area, at: number): boolean => near(y1, others[at]?.y1 ?? Infinity, STEP);
  return (
    [...side, ...last].every(({ kind }) => kind === 'paragraph') &&
    lines.length === others.length &&
    lines.length > 1 &&
    lines.every(isBeside)
  );
};

/** Texts below each other in each column, as many in all of them. */
const tableOf = (columns: readonly Paragraph[][]): Pick<Table, 'columns' | 'rows'> => ({
  columns: columns.map((texts) => around(texts).x0),
  rows: (columns[0] ?? []).map((line, at) => ({
    ...line,
    cells: columns.map((texts, column) => ({
      column,
      columns: 1,
      rows: 1,
      strokes: {},
      blocks: texts.slice(at, at + 1),
    })),
  })),
});

/** Whether a row holds more than cells of Excel can. */
const isLoose = ({ cells }: Row, { isLayout, columns, rows }: Table): boolean =>
  columns.length * rows.length === 1 ||
  cells.some(
    ({ blocks }) =>
      blocks.some((block) => block.kind === 'table') ||
      (blocks.flatMap(linesIn).length > 1 && (!!isLayout || blocks.every(isParted))),
  );

const linesIn = (block: Block): unknown[] => (block.kind === 'paragraph' ? block.lines : [block]);
