import type { FigurePicture } from '../placed/figure-pictures';
import { around, runsOf } from '../area';
import type { Area } from '../area';
import type { Block, Cell, Figure, Row, Table } from '../reading/texts/blocks';
import { joinWords } from '../reading/lines';
import type { Paragraph } from '../reading/texts/paragraphs';
import { listOf, textsApart } from './lists';
import { numbersIn } from './numbers';
import type { Notation } from './numbers';
import type { TextLine } from '../reading/texts/text-lines';
import { aligned, sheetCell } from './sheet-cells';
import type { SheetCell } from './sheet-cells';
import { valuesIn } from './values';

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
    const isEntry = (block: Block): block is Paragraph =>
      block.kind === 'paragraph' && (isParted(block) || block.lines.every(this.#isAmount));
    return runsOf(shown, (block, last) => isEntry(block) && isEntry(last)).flatMap((run): Part[] => {
      const [block] = run as [Block, ...Block[]];
      if (block.kind === 'table') return this.#table(block);
      // Amounts may stand in no table, by themselves or with their names.
      const list = this.#cells(listOf(run.filter(isEntry)));
      // A single line of several texts is the head of what stands below it.
      const isEven =
        list.rows.length + list.columns.length > 3 && list.rows.every((row) => row.length === list.columns.length);
      if (isEven || this.#hasValue(list)) return [list];
      return run.flatMap((own) => {
        const cell = sheetCell([own], this.pictures);
        const isScrap = cell.pictures.length === 0 && !/[\p{L}\p{N}]/u.test(cell.text);
        return isScrap ? [] : [{ ...around([own]), columns: [], rows: [[cell]] }];
      });
    });
  }

  readonly #isAmount = ({ words }: TextLine): boolean =>
    [...numbersIn([{ text: joinWords(words) }], this.notation).values()].some(({ decimals }) => decimals > 0);

  #table(table: Table): Part[] {
    // A cell of Excel holds no table, and things beside each other without columns in common are read one after the other.
    const isOpen = ({ cells }: Row): boolean =>
      table.isLayout === true ||
      table.columns.length * table.rows.length === 1 ||
      (isAlone(cells) && cells.some(({ blocks }) => blocks.some(({ kind }) => kind === 'table')));
    return runsOf(table.rows, (row, last) => !isOpen(row) && !isOpen(last)).flatMap((rows): Part[] => {
      const [row] = rows as [Row, ...Row[]];
      return isOpen(row) ? row.cells.flatMap(({ blocks }) => this.of(blocks)) : [this.#cells({ ...table, rows })];
    });
  }

  #cells({ columns, rows }: Pick<Table, 'columns' | 'rows'>): Part {
    const cells = rows.map((row, at) =>
      row.cells.map(({ blocks, ...cell }) =>
        sheetCell(blocks, this.pictures, { ...cell, rows: Math.min(cell.rows, rows.length - at) }),
      ),
    );
    const part = { y0: rows[0]?.y0 ?? 0, y1: rows.at(-1)?.y1 ?? 0, columns, rows: cells };
    // Texts in frames below each other may be as wide as the page.
    return columns.length > 1 || this.#hasValue(part) ? part : { ...part, columns: [] };
  }

  #hasValue({ rows }: Part): boolean {
    return valuesIn(rows, this.notation).size > 0;
  }

  /** With what each column says of its cells, when all its rows are known. */
  whole(part: Part): Part {
    const values = valuesIn(part.rows, this.notation);
    return {
      ...part,
      rows: aligned(part.rows.map((row) => row.map((cell) => ({ ...cell, value: values.get(cell) })))),
    };
  }
}

/** Whether all lines have texts at places of their own. */
const isParted = (block: Block): boolean =>
  block.kind === 'paragraph' && block.lines.every(({ words }) => textsApart(words).length > 1);

const isAlone = (cells: readonly Cell[]): boolean => cells.filter(({ blocks }) => blocks.length > 0).length === 1;
