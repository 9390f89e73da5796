import type { FigurePicture } from '../pictures/figure-pictures';
import { around, heightOf, near } from '../reading/area';
import type { Area } from '../reading/area';
import { textOf } from '../reading/blocks';
import type { Block, Cell, Figure, Line } from '../reading/blocks';
import { joinWords } from '../reading/lines';
import type { Word } from '../reading/lines';
import { gridOf, isData, placesFor, textsIn } from './columns';
import type { Column } from './columns';
import { tableRows } from './table-rows';

export interface SheetCell {
  /** The sheet's column, and how many columns and rows it takes. */
  column: number;
  span: readonly [columns: number, rows: number];
  text: string;
  words: readonly Word[];
  align?: 'left' | 'center' | 'right' | undefined;
  /** In points, from the left side of its column. */
  indent?: number;
  isInTable?: boolean;
  /** Whether the text takes several lines there. */
  isWrapped?: boolean;
  strokes?: Cell['strokes'];
  /** Six hexadecimal digits. */
  ground?: string | undefined;
  /** They reach over the rows below. */
  pictures?: readonly SheetPicture[];
}

export type SheetPicture = FigurePicture & { text: string };

/** Where on the page it stands, too. */
export interface SheetRow extends Pick<Area, 'y0' | 'y1'> {
  cells: SheetCell[];
  /** Whether it belongs to the table of the row above. */
  isContinued?: boolean;
}

export interface SheetContext {
  /** Those that are free for the blocks. */
  columns: readonly Column[];
  pictures: ReadonlyMap<Figure, FigurePicture>;
  /** In points of the page. */
  rowHeight: number;
}

/** In points: by how much a text may miss the middle or the side of its columns. */
const ASIDE = 10;

/** A cell without text. */
export const PLAIN = { span: [1, 1], text: '', words: [] } as const;

/** The blocks of the tree in the columns of a sheet. */
export const sheetRows = (blocks: readonly Block[], context: SheetContext): SheetRow[] =>
  blocks.flatMap((block): SheetRow[] => {
    switch (block.kind) {
      case 'paragraph':
        return block.lines.map(({ words }) => lineRow(words, context, block.align));
      case 'turned':
        return [lineRow([block.word], context)];
      case 'line':
        return [{ y0: block.y0, y1: block.y1, cells: lineCells(block, context) }];
      case 'figure':
        return pictureRows(block, context);
      case 'table':
        if (isData(block)) return tableRows(block, context);
        return block.rows.flatMap(({ cells }) =>
          besideEachOther(
            cells.map((cell) => cell.blocks),
            context,
          ),
        );
    }
  });

/** Each in columns of its own, and what stands at one height in one row; but nothing comes between the rows of a table. */
function besideEachOther(groups: readonly (readonly Block[])[], context: SheetContext): SheetRow[] {
  const filled = groups.filter(({ length }) => length > 0);
  const places = placesFor(
    filled.map((blocks) => ({ ...around(blocks), count: gridOf(blocks).length, align: 'left' })),
    context.columns,
  );
  const parts = filled.map((blocks, at) =>
    sheetRows(blocks, { ...context, columns: context.columns.slice(places[at], places[at + 1]) }),
  );
  const rows: SheetRow[] = [];
  for (;;) {
    const [first] = parts.flatMap(([row]) => row ?? []).sort((a, b) => a.y0 - b.y0);
    if (!first) return rows;
    const isNext = (row: SheetRow): boolean => row === first || row.isContinued || (row.y0 + row.y1) / 2 < first.y1;
    const own = parts.flatMap((part) => (part[0] && isNext(part[0]) ? part.splice(0, 1) : []));
    rows.push({
      ...{ y0: first.y0, y1: Math.max(...own.map(({ y1 }) => y1)), cells: own.flatMap(({ cells }) => cells) },
      isContinued: own.some((row) => row.isContinued),
    });
  }
}

/** A drawn line is the lower side of the cells above it. */
const lineCells = ({ x0, x1, stroke }: Line, { columns }: SheetContext): SheetCell[] =>
  columns
    .filter((column) => (column.x0 + column.x1) / 2 > x0 && (column.x0 + column.x1) / 2 < x1)
    .map(({ index }) => ({ ...PLAIN, column: index, strokes: { bottom: stroke } }));

const pictureRows = (figure: Figure, context: SheetContext): SheetRow[] =>
  Array.from({ length: Math.ceil(heightOf(figure) / context.rowHeight) }, (_, at) => ({
    y0: figure.y0 + at * context.rowHeight,
    y1: Math.min(figure.y1, figure.y0 + (at + 1) * context.rowHeight),
    cells: at === 0 ? pictureCells([figure], context) : [],
  }));

export function lineRow(words: readonly Word[], { columns }: SheetContext, align = 'left'): SheetRow {
  const [first, last] = [columns[0], columns.at(-1)];
  const { x0, x1, y0, y1 } = around(words);
  if (!first || !last) return { y0, y1, cells: [] };
  const found = textsIn(words);
  // What is more than the columns stays together.
  const texts = [...found.slice(0, columns.length - 1), found.slice(columns.length - 1).flat()]
    .filter(({ length }) => length > 0)
    .map((own) => ({ ...around(own), words: own, text: joinWords(own) }));
  const isAlone = texts.length === 1;
  if (isAlone && align === 'center' && near((x0 + x1) / 2, (first.x0 + last.x1) / 2, ASIDE))
    return { y0, y1, cells: texts.map((text) => ({ ...text, column: first.index, span: [columns.length, 1], align })) };
  const placed = texts.map((text, at) => {
    const isAtRight = isAlone ? align === 'right' : at === texts.length - 1 && near(text.x1, last.x1, ASIDE);
    return { ...text, count: 1, align: isAtRight ? ('right' as const) : ('left' as const) };
  });
  const places = placesFor(placed, columns);
  const cells = placed.map((text, at): SheetCell => {
    const column = columns[places[at] ?? 0] ?? last;
    return { ...text, column: column.index, span: [1, 1], indent: text.align === 'left' ? text.x0 - column.x0 : 0 };
  });
  return { y0, y1, cells };
}

export function pictureCells(figures: readonly Figure[], context: SheetContext): SheetCell[] {
  return picturesOf(figures, context.pictures).map((picture) => {
    const [place = 0] = placesFor([{ ...picture, count: 1, align: 'left' }], context.columns);
    return { ...PLAIN, column: context.columns[place]?.index ?? 0, pictures: [picture] };
  });
}

export const picturesOf = (figures: readonly Figure[], pictures: SheetContext['pictures']): SheetPicture[] =>
  figures.flatMap((figure) => {
    const picture = pictures.get(figure);
    return picture ? [{ ...picture, text: textOf([figure]) }] : [];
  });
