import type { FigurePicture } from '../pictures/figure-pictures';
import { around, heightOf, runsOf } from '../reading/area';
import { textOf } from '../reading/blocks';
import type { Block, Cell, Figure, Row, Table } from '../reading/blocks';
import type { Word } from '../reading/lines';
import { isMark } from '../reading/text-lines';
import type { PlacedWord } from '../reading/text-lines';
import type { Notation } from './numbers';
import { aligned, contentOf, inRows, sheetCell } from './sheet-cells';
import type { SheetCell } from './sheet-cells';
import { below, beside } from './sheet-part';
import type { Part } from './sheet-part';
import { valuesIn } from './values';

/** In sizes of a letter: texts further apart than that don't follow each other in a sentence. */
const APART = 2;
/** Of an amount or a box to tick: it may stand far before its text. */
const SIGN = /^\p{S}$/u;
/** Dots that lead to an amount. */
const LEADER = /^[.…]{3,}$/;
/** Excel's cells hold little more. */
const MOST_LETTERS = 30_000;
/** In points: Excel has no rows that are much higher. */
const HIGH = 200;
/** In points: narrower columns come from sides that don't quite meet. */
const SLIVER = 20;
/** In points: a watermark has larger letters. */
const MOST_TURNED = 11;

/** Makes rows and columns of what a page shows. */
export class PageParts {
  constructor(
    private readonly notation: Notation,
    private readonly pictures: ReadonlyMap<Figure, FigurePicture>,
  ) {}

  /** Blocks below each other. */
  of(blocks: readonly Block[]): Part {
    const runs = runsOf(blocks, (block, last) => isParted(block) && isParted(last));
    return below(
      runs.flatMap((run): Part[] => {
        const [block] = run as [Block, ...Block[]];
        if (isParted(block)) return [this.#lines(run)];
        if (block.kind === 'table') return block.rows.length > 0 ? [this.#table(block)] : [];
        return block.kind === 'line' ? [] : this.#free(block);
      }),
    );
  }

  /** A text or a picture that stands in no table. */
  #free(block: Block): Part[] {
    const own = block.kind === 'turned' ? { ...block, word: upright(block.word) } : block;
    const isInMiddle = block.kind === 'paragraph' && block.align === 'center' && block.lines.length > 1;
    const cell = sheetCell(contentOf([own], this.pictures), { align: isInMiddle ? 'center' : 'left', isFree: true });
    if (cell.lines.length + cell.pictures.length === 0) return [];
    const rows = Array.from({ length: Math.ceil(heightOf(cell) / HIGH) || 1 }, (_, at) => ({
      y0: cell.y0 + at * HIGH,
      isNext: at > 0,
    }));
    return [{ ...around([cell]), columns: [cell], rows, cells: [{ ...cell, rows: rows.length }] }];
  }

  /** Lines whose texts stand apart: names and amounts, or things beside each other. */
  #lines(blocks: readonly Block[]): Part {
    const lines = blocks.flatMap((block) => (block.kind === 'paragraph' ? block.lines : []));
    const part = below(
      lines.map(({ words, y0 }): Part => {
        const apart = textsApart(words).filter((own) => !own.every(({ text }) => LEADER.test(text)));
        const cells = apart.map((own, column) => sheetCell({ lines: [own] }, { column }));
        return { ...around(cells), columns: cells, rows: [{ y0, isNext: true }], cells };
      }),
    );
    const cells = this.#withValues(part, { columns: part.columns.map(({ x0 }) => x0), x1: part.x1 });
    return { ...part, cells: cells.map((cell) => (cell.value ? cell : { ...cell, align: 'left', isFree: true })) };
  }

  #table(table: Table): Part {
    const isOpen = (row: Row): boolean => !!table.isLayout || row.cells.some(needsCells);
    const runs = runsOf(table.rows, (row, last) => !isOpen(row) && !isOpen(last));
    return below(
      runs.map((rows) => {
        const [row] = rows as [Row, ...Row[]];
        if (!isOpen(row)) return this.#cells(withoutSlivers({ ...table, rows }));
        const parts = row.cells.map((cell) => {
          if (table.isLayout || needsCells(cell)) return this.of(cell.blocks);
          const [x0 = table.x0, x1 = table.x1] = [cell.column, cell.column + cell.columns].map(
            (at) => table.columns[at],
          );
          const alone = { ...cell, column: 0, columns: 1, rows: 1 };
          return this.#cells({ ...table, x0, x1, columns: [x0], rows: [{ ...row, cells: [alone] }] });
        });
        return beside(parts.filter(({ columns }) => columns.length > 0));
      }),
    );
  }

  #cells(table: Table): Part {
    const { x0, x1 } = table;
    const rows = table.rows.map(({ y0 }, at) => ({ y0, isNext: at > 0 }));
    const cells = table.rows.flatMap((row, at) =>
      row.cells.map(({ blocks, ...cell }) =>
        sheetCell(contentOf(blocks, this.pictures), { ...cell, row: at, rows: Math.min(cell.rows, rows.length - at) }),
      ),
    );
    const isDrawn = cells.some(({ ground, strokes = {} }) => !!ground || Object.keys(strokes).length > 0);
    const columns = table.columns.map((side, at) => {
      const own = cells.filter((cell) => cell.column === at && cell.columns === 1 && cell.text);
      return isDrawn || own.length === 0 ? { x0: side, x1: table.columns[at + 1] ?? x1 } : around(own);
    });
    const part = { x0, x1, y0: rows[0]?.y0 ?? 0, y1: table.rows.at(-1)?.y1 ?? 0, columns, rows, cells };
    return { ...part, cells: this.#withValues(part, table) };
  }

  /** Its cells, each at its side of the column. */
  #withValues({ cells, rows }: Part, table: Pick<Table, 'columns' | 'x1'>): SheetCell[] {
    const values = valuesIn(inRows(cells, rows.length), this.notation);
    const own = cells.map((cell) => ({ ...cell, value: values.get(cell) }));
    return aligned(own, table);
  }
}

/** Two sides close to each other are one unless a row has both: else each of its cells would be two. */
function withoutSlivers(table: Table): Table {
  const places: number[] = [];
  const columns: number[] = [];
  const begins = table.rows.map(() => new Set<number>());
  table.rows.forEach(({ cells }, row) => {
    for (const cell of cells) for (const own of begins.slice(row, row + cell.rows)) own.add(cell.column);
  });
  let kept = 0;
  table.columns.forEach((x, at) => {
    const hasBoth = begins.some((own) => own.has(kept) && own.has(at));
    if (at === 0 || x - (columns.at(-1) ?? 0) > SLIVER || hasBoth) kept = columns.push(x) && at;
    places.push(columns.length - 1);
  });
  places.push(columns.length);
  const placeOf = (at: number): number => places[at] ?? columns.length;
  const rows = table.rows.map((row) => ({
    ...row,
    cells: row.cells.map((cell) => {
      const column = placeOf(cell.column);
      return { ...cell, column, columns: Math.max(1, placeOf(cell.column + cell.columns) - column) };
    }),
  }));
  return { ...table, columns, rows };
}

/** What doesn't follow each other in a sentence. */
const textsApart = (words: readonly PlacedWord[]): PlacedWord[][] =>
  runsOf(
    words,
    (word, last) =>
      word.x0 - last.x1 < last.size * APART || SIGN.test(last.text) || (last === words[0] && isMark(last)),
  );

const isParted = (block: Block): boolean =>
  block.kind === 'paragraph' && block.lines.every(({ words }) => textsApart(words).length > 1);

/** Whether a cell holds more than one of Excel's can; where no lines are drawn, its texts have said what the columns are. */
const needsCells = ({ blocks, strokes }: Cell): boolean =>
  textOf(blocks).length > MOST_LETTERS ||
  blocks.some((block) => block.kind === 'table' && block.columns.length > 1) ||
  (Object.keys(strokes).length > 0 && blocks.length > 0 && blocks.every(isParted));

const upright = (word: Word): Word => ({ ...word, angle: 0, size: Math.min(word.size, MOST_TURNED) });
