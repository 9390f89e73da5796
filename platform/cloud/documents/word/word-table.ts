import {
  HeightRule,
  Paragraph,
  ShadingType,
  TableCell,
  TableLayoutType,
  TableRow,
  TextDirection,
  WidthType,
  Table as WordTable,
} from 'docx';
import { heightOf } from '../area';
import type { Area } from '../area';
import { turnOf, withCells, wordsIn } from '../reading/texts/blocks';
import type { Block, Cell, Row, Stroke, Table } from '../reading/texts/blocks';
import type { Word } from '../reading/lines';
import { paragraphsOf } from '../reading/texts/paragraphs';
import { placedBlocks } from '../placed/placed-blocks';
import type { PlacedBlock } from '../placed/placed-blocks';
import { borderOf, spacer, twips } from './word-text';

const MIN_WIDTH = 6;
/** In points: lower cells are white between others. */
const LEAST_LINE = 14;
const { BOTTOM_TO_TOP_LEFT_TO_RIGHT: UP, TOP_TO_BOTTOM_RIGHT_TO_LEFT: DOWN } = TextDirection;
const SIDES = ['top', 'right', 'bottom', 'left'] as const;

/** Writes a block of a cell. */
type Write = (block: PlacedBlock) => (Paragraph | WordTable)[];

/** `left` is the left side of the text around it. */
export function wordTable(found: Table, left: number, write: Write): WordTable {
  const table = withCells(found, (cell, row) => withLines(cell, row, row === found.rows[0]));
  const { columns, rows, x0, x1 } = table;
  const sides = [...columns, x1];
  const widths = columns.map((side, column) => Math.max(MIN_WIDTH, (sides[column + 1] ?? x1) - side));
  const isLong = rows.some(({ y0 }, index) => y0 < (rows[index - 1]?.y0 ?? 0));
  /** Where the last row ends in Word: one that is lower than its text makes room for it, which those below give back. */
  let end = -Infinity;
  return new WordTable({
    width: { size: twips(widths.reduce((sum, width) => sum + width, 0)), type: WidthType.DXA },
    columnWidths: widths.map(twips),
    layout: TableLayoutType.FIXED,
    // Some programs turn it where the texts around it are read from the right.
    visuallyRightToLeft: false,
    indent: { size: twips(x0 - left), type: WidthType.DXA },
    margins: { top: 0, bottom: 0, left: 0, right: 0 },
    borders: Object.fromEntries(
      [...SIDES, 'insideHorizontal', 'insideVertical'].map((side) => [side, borderOf(undefined)]),
    ),
    rows: rows.map((row, index) => {
      // The rows of the next page begin one here as well.
      const pageBreak = row.y0 < (rows[index - 1]?.y0 ?? 0) ? [spacer(0, { pageBreakBefore: true })] : [];
      const y0 = pageBreak.length > 0 ? row.y0 : Math.max(row.y0, end);
      const texts = row.cells
        .filter((cell) => cell.rows === 1 && turnOf(cell.blocks) === undefined)
        .flatMap((cell) => placedBlocks(cell.blocks, table, textTop(cell, y0)));
      end = Math.max(row.y1, ...texts.map((text) => text.end));
      const children = row.cells.map((cell, place) => {
        const left = sides[cell.column] ?? x0;
        const right = sides[cell.column + cell.columns] ?? x1;
        const area = { x0: left, x1: right, y0, y1: (rows[index + cell.rows - 1] ?? row).y1 };
        return wordCell(cell, area, write, place === 0 ? pageBreak : []);
      });
      return new TableRow({
        cantSplit: true,
        tableHeader: index === 0 && isLong && !table.hasHeadOnce,
        // The line above it takes room of its own.
        height: { value: twips(Math.max(0, row.y1 - y0 - lineAbove(row))), rule: HeightRule.ATLEAST },
        children,
      });
    }),
  });
}

const lineAbove = ({ cells }: Row): number => Math.max(0, ...cells.map(({ strokes }) => strokes.top?.thickness ?? 0));

/** A line that is shorter than the side of its cell stands in it: below a text, or else above that of the first row. */
function withLines(cell: Cell, { y0, y1 }: Row, isFirst: boolean): Cell {
  const { top, bottom, ...strokes } = cell.strokes;
  const lineAt = (y: number, stroke: Stroke | undefined): Block[] =>
    stroke?.part && turnOf(cell.blocks) === undefined ? [{ kind: 'line', ...stroke.part, y0: y, y1: y, stroke }] : [];
  return {
    ...cell,
    strokes: { ...strokes, ...(top && !top.part && { top }), ...(bottom && !bottom.part && { bottom }) },
    blocks: [...(isFirst ? lineAt(y0, top) : []), ...cell.blocks, ...lineAt(y1, bottom)],
  };
}

function wordCell(
  { columns, rows, blocks, strokes, ground }: Cell,
  area: Area,
  write: Write,
  before: readonly Paragraph[],
): TableCell {
  const angle = turnOf(blocks);
  const placed =
    angle === undefined
      ? placedBlocks(blocks, area, textTop({ strokes }, area.y0))
      : placedBlocks(paragraphsOf(lineTexts(blocks, area, angle)), { x0: 0, x1: heightOf(area) }, 0);
  const children = [...before, ...placed.flatMap((block) => write(block))];
  return new TableCell({
    borders: Object.fromEntries(SIDES.map((side) => [side, borderOf(strokes[side])])),
    columnSpan: columns,
    rowSpan: rows,
    ...(angle !== undefined && { textDirection: angle < 0 ? UP : DOWN }),
    ...(ground && { shading: { type: ShadingType.CLEAR, fill: ground } }),
    width: { size: twips(area.x1 - area.x0), type: WidthType.DXA },
    // A cell ends with a paragraph, and there is room to type in an empty one.
    children:
      blocks.length === 0 && heightOf(area) > LEAST_LINE
        ? [...children, new Paragraph({})]
        : blocks.length === 0 || blocks.at(-1)?.kind === 'table'
          ? [...children, spacer(0)]
          : children,
  });
}

/** The turned texts of a cell as they stand for somebody who turns the page. */
const lineTexts = (blocks: readonly Block[], area: Area, angle: number): Word[] =>
  wordsIn(blocks).map(({ x0, y0, x1, y1, ...word }) =>
    angle < 0
      ? { ...word, x0: area.y1 - y1, x1: area.y1 - y0, y0: x0 - area.x0, y1: x1 - area.x0 }
      : { ...word, x0: y0 - area.y0, x1: y1 - area.y0, y0: area.x1 - x1, y1: area.x1 - x0 },
  );

/** Where a text may begin in a cell: below the line along it. */
const textTop = ({ strokes }: Pick<Cell, 'strokes'>, y0: number): number => y0 + (strokes.top?.thickness ?? 0);
