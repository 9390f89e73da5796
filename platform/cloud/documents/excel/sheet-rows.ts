import type { Chart } from './charts';

/** In points, at least. */
export const ROW_HEIGHT = 15;

export interface SheetCell {
  text: string;
  isBold: boolean;
  /** Of its letters, in the document. */
  size?: number;
  /** What the cell is in a table. */
  kind?: 'head' | 'body';
  isRuled?: boolean;
  /** As numbers are. */
  isRight?: boolean;
  /** Six hexadecimal digits. */
  ground?: string;
  color?: string;
}

export interface SheetRow {
  /** A line of text is a single one, unless it consists of things that stand apart. */
  cells: SheetCell[];
  /** Alone in its row, or beside a table that begins above it. */
  chart?: Chart;
}
