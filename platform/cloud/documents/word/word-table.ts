import {
  AlignmentType,
  BorderStyle,
  HeightRule,
  Paragraph,
  ShadingType,
  Table as WordTable,
  TableCell,
  TableLayoutType,
  TableRow,
  WidthType,
} from 'docx';
import { around, near } from '../reading/area';
import type { Area } from '../reading/area';
import type { Word } from '../reading/lines';
import { paragraphsOf, runningText } from '../reading/paragraphs';
import type { Table } from '../reading/tables';
import { linedRows } from './lined-rows';
import { TWIPS, twips, wordRuns } from './word-text';

type ParagraphAlignment = (typeof AlignmentType)[keyof typeof AlignmentType];

/** Around the text of a cell, with drawn lines and without them. */
const [MARGIN, OPEN_MARGIN] = [4, 1];
const MIN_WIDTH = 6;
const WRITING_LINE = { style: BorderStyle.SINGLE, size: 4, color: 'auto' };

interface CellLook {
  ground: string | undefined;
  /** The lines along the foot of its row. */
  feet: readonly Area[];
}

/** `left` is the left side of the text around it, `lines` are those to write on. */
export function wordTable(table: Table, left: number, lines: readonly Area[]): WordTable {
  const { rows, columns, isRuled, x0, x1 } = table;
  const line = { style: isRuled ? BorderStyle.SINGLE : BorderStyle.NONE, size: 4, color: '808080' };
  const borders = { top: line, bottom: line, left: line, right: line };
  // Without drawn lines a column ends with its longest text.
  const room = isRuled ? 0 : 4 * OPEN_MARGIN;
  const margin = isRuled ? MARGIN : OPEN_MARGIN;
  const widths = columns.map((side, column) => Math.max(MIN_WIDTH, (columns[column + 1] ?? x1 + room) - side));
  const cells = columns.map((_, column) => rows.map((row) => row[column] ?? []));
  const alignments = cells.map((column) => (isFlushRight(column) ? AlignmentType.RIGHT : AlignmentType.LEFT));
  const toCell = (cell: readonly Word[], column: number, columnSpan: number, { ground, feet }: CellLook): TableCell => {
    const width = widths.slice(column, column + columnSpan).reduce((sum, each) => sum + each, 0);
    const middle = (columns[column] ?? 0) + width / 2;
    const isWrittenOn = feet.some(({ x0: from, x1: to }) => from < middle && to > middle);
    return new TableCell({
      borders: isWrittenOn ? { ...borders, bottom: WRITING_LINE } : borders,
      columnSpan,
      ...(ground && { shading: { type: ShadingType.CLEAR, fill: ground } }),
      width: { size: Math.round(width * TWIPS), type: WidthType.DXA },
      margins: { left: margin * TWIPS, right: margin * TWIPS },
      children: cellText(cell, (columns[column] ?? 0) + width - margin, alignments[column] ?? AlignmentType.LEFT),
    });
  };
  return new WordTable({
    width: { size: Math.round(widths.reduce((sum, width) => sum + width, 0) * TWIPS), type: WidthType.DXA },
    columnWidths: widths.map((width) => Math.round(width * TWIPS)),
    layout: TableLayoutType.FIXED,
    indent: { size: Math.round(Math.max(0, x0 - left) * TWIPS), type: WidthType.DXA },
    rows: linedRows(table, lines).map(({ cells: row, height, feet, isAdded }, index) => {
      // An empty cell has the color of its row.
      const grounds = new Set(row.filter((cell) => cell.length > 0).map(groundOf));
      const ground = grounds.size === 1 ? [...grounds][0] : undefined;
      const children = row.flatMap((cell, column) => {
        const span = spanOf(row, column, columns);
        return span === 0 ? [] : [toCell(cell, column, span, { ground: groundOf(cell) ?? ground, feet })];
      });
      return new TableRow({
        cantSplit: true,
        tableHeader: index === 0 && isHead(row),
        ...(height && { height: { value: twips(height), rule: isAdded ? HeightRule.EXACT : HeightRule.ATLEAST } }),
        children,
      });
    }),
  });
}

const groundOf = (cell: readonly Word[]): string | undefined => cell.find((word) => word.ground)?.ground;

/** Over how many columns a cell reaches; 0 for one that another has taken. */
function spanOf(row: readonly Word[][], column: number, columns: readonly number[]): number {
  const isTaken = (at: number, by: number): boolean => {
    const words = row[by] ?? [];
    return (
      words.length > 0 &&
      around(words).x1 > (columns[at] ?? Infinity) + 1 &&
      row.slice(by + 1, at + 1).every((cell) => cell.length === 0)
    );
  };
  if (columns.some((_, by) => by < column && isTaken(column, by))) return 0;
  let span = 1;
  while (column + span < columns.length && isTaken(column + span, column)) span += 1;
  return span;
}

const isHead = (row: readonly Word[][]): boolean => row.flat().every((word) => word.font.bold);

/** Whether a column is aligned to the right, as figures are: only the right sides of its texts line up. */
function isFlushRight(cells: readonly Word[][]): boolean {
  const areas = cells.filter((cell) => cell.length > 0).map(around);
  const isFlush = (side: 'x0' | 'x1'): boolean => areas.every((area) => near(area[side], areas[0]?.[side] ?? 0, 2));
  return areas.length > 1 && isFlush('x1') && !isFlush('x0');
}

function cellText(cell: readonly Word[], right = 0, alignment: ParagraphAlignment): Paragraph[] {
  const paragraphs = paragraphsOf(cell, { right });
  if (paragraphs.length === 0) return [new Paragraph({})];
  return paragraphs.map(({ lines }) => new Paragraph({ children: wordRuns(runningText(lines)), alignment }));
}
