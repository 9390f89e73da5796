import type { FigurePicture } from '../pictures/figure-pictures';
import { around, heightOf, holds } from '../reading/area';
import type { Area } from '../reading/area';
import { textOf } from '../reading/blocks';
import type { Block, Cell, Figure, Line } from '../reading/blocks';
import { joinWords } from '../reading/lines';
import type { Word } from '../reading/lines';
import { columnsFor, isData } from './sheet-columns';
import type { Placed, SheetColumns, Sides } from './sheet-columns';
import { tableRows } from './table-rows';

export interface SheetCell {
  /** The sheet's column, and how many columns and rows it takes. */
  column: number;
  span: readonly [columns: number, rows: number];
  text: string;
  words: readonly Word[];
  align?: Placed['align'];
  isInTable?: boolean;
  /** Whether the text takes several lines there. */
  isWrapped?: boolean;
  strokes?: Cell['strokes'];
  /** Six hexadecimal digits. */
  ground?: string | undefined;
  /** The columns that its ground reaches over. */
  band?: readonly number[];
  /** They reach over the rows below. */
  pictures?: readonly SheetPicture[];
}

export type SheetPicture = FigurePicture & { text: string };

export interface SheetRow extends Pick<Area, 'y0' | 'y1'> {
  cells: SheetCell[];
}

/** What is the same for all of a sheet. */
export interface SheetContext extends SheetColumns {
  pictures: ReadonlyMap<Figure, FigurePicture>;
  /** What texts stand on. */
  grounds: readonly Area[];
}

/** In sizes of a letter: texts further apart than that don't follow each other in a sentence. */
const APART = 2;
/** In points: of a row beside a picture, and by how much a text may miss the middle of the sheet. */
const [ROW_HEIGHT, OFF_CENTER] = [12, 10];

/** A cell without text. */
export const PLAIN = { span: [1, 1], text: '', words: [] } as const;

/** The blocks of the tree in the columns of a sheet, row by row as they stand on the page. */
export const sheetRows = (blocks: readonly Block[], context: SheetContext): SheetRow[] =>
  blocks.flatMap((block): SheetRow[] => {
    switch (block.kind) {
      case 'paragraph':
        return block.lines.map((line) => lineRow(line.words, context, block.align));
      case 'turned':
        return [lineRow([block.word], context)];
      case 'line':
        return [{ y0: block.y0, y1: block.y1, cells: lineCells(block, context) }];
      case 'figure':
        return pictureRows(block, context);
      case 'table':
        if (isData(block)) return tableRows(block, context);
        return block.rows.flatMap(({ cells }) => rowsBeside(cells, context));
    }
  });

/** The rows of things beside each other, each in columns of its own. */
export function rowsBeside(parts: readonly { blocks: readonly Block[] }[], context: SheetContext): SheetRow[] {
  if (parts.length === 1) return sheetRows(parts[0]?.blocks ?? [], context);
  let free = context.free ?? 0;
  const rows = parts.map(({ blocks }) => {
    const own = sheetRows(blocks, { ...context, free });
    free = Math.max(free, ...own.flatMap((row) => row.cells.flatMap(columnsOf)).map((column) => column + 1));
    return own;
  });
  return besideEachOther(rows.flat());
}

export function lineRow(words: readonly Word[], context: SheetContext, align = 'left'): SheetRow {
  const { columns, grounds } = context;
  const pieces: Word[][] = [];
  for (const word of words) {
    const last = pieces.at(-1)?.at(-1);
    if (last && word.x0 - last.x1 < last.size * APART) pieces.at(-1)?.push(word);
    else pieces.push([word]);
  }
  const area = around(words);
  const off = area.x0 + area.x1 - (columns[0]?.x0 ?? 0) - (columns.at(-1)?.x1 ?? 0);
  const isCentered = align === 'center' && pieces.length === 1 && Math.abs(off) < 2 * OFF_CENTER;
  const side = align === 'right' ? ('right' as const) : undefined;
  const places = columnsFor(
    pieces.map((piece) => ({ ...around(piece), align: side, isFree: true })),
    context,
  );
  const cells = pieces.map((piece, at): SheetCell => ({
    text: joinWords(piece),
    words: piece,
    ground: piece[0]?.ground,
    band:
      piece[0]?.ground && !piece[0].isMarked
        ? columnsOver(
            grounds.findLast((area) => holds(area, around(piece))),
            columns,
          )
        : [],
    ...(isCentered
      ? { column: 0, span: [columns.length, 1], align: 'center' }
      : { column: places[at] ?? 0, span: [1, 1], align: side }),
  }));
  return { y0: area.y0, y1: area.y1, cells };
}

/** A drawn line is the lower side of the cells above it. */
const lineCells = (line: Line, { columns }: SheetContext): SheetCell[] =>
  columnsOver(line, columns).map((column) => ({ ...PLAIN, column, strokes: { bottom: line.stroke } }));

const columnsOver = (area: Sides | undefined, columns: readonly Sides[]): number[] =>
  columns.flatMap(({ x0, x1 }, column) => (area && (x0 + x1) / 2 > area.x0 && (x0 + x1) / 2 < area.x1 ? column : []));

function pictureRows(figure: Figure, context: SheetContext): SheetRow[] {
  const [column = 0] = columnsFor([figure], context);
  const pictures = picturesOf([figure], context);
  return Array.from({ length: Math.ceil(heightOf(figure) / ROW_HEIGHT) }, (_, at) => ({
    y0: figure.y0 + at * ROW_HEIGHT,
    y1: Math.min(figure.y1, figure.y0 + (at + 1) * ROW_HEIGHT),
    cells: at === 0 ? [{ ...PLAIN, column, pictures }] : [],
  }));
}

export const picturesOf = (figures: readonly Figure[], { pictures }: SheetContext): SheetPicture[] =>
  figures.flatMap((figure) => {
    const picture = pictures.get(figure);
    return picture ? [{ ...picture, text: textOf([figure]) }] : [];
  });

/** What stands at one height shares a row. */
function besideEachOther(found: readonly SheetRow[]): SheetRow[] {
  const rows: SheetRow[] = [];
  for (const row of found.toSorted((a, b) => a.y0 - b.y0)) {
    const last = rows.at(-1);
    const taken = new Set(last?.cells.flatMap(columnsOf));
    const isBeside =
      last && (row.y0 + row.y1) / 2 < last.y1 && !row.cells.flatMap(columnsOf).some((at) => taken.has(at));
    if (isBeside) {
      last.y1 = Math.max(last.y1, row.y1);
      last.cells.push(...row.cells);
    } else rows.push({ ...row, cells: [...row.cells] });
  }
  return rows;
}

const columnsOf = ({ column, span: [count] }: SheetCell): number[] =>
  Array.from({ length: count }, (_, index) => column + index);
