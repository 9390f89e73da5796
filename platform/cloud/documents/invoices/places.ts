import { heightOf, overlapAcross } from '../reading/area';
import { CODES, DATES } from './labels';
import type { Piece, Row } from './rows';

interface LabelledText {
  text: string;
  /** It stands below its label, and not behind it or to its right. */
  isBelow: boolean;
}

/** In heights of a line. */
const MAX_GAP = 2.5;
const NAMES = [...Object.values(CODES), ...Object.values(DATES)].flat();
const isNamed = ({ plain }: Piece): boolean => NAMES.some((label) => label.exec(plain)?.index === 0);

/** The texts that these labels belong to, the most telling first. */
export const labelled = (rows: readonly Row[], labels: readonly RegExp[]): LabelledText[] =>
  labels.flatMap((label) =>
    rows.flatMap((row, index) =>
      row.pieces.flatMap((piece, at) => {
        const match = label.exec(piece.plain);
        if (!match) return [];
        const others = row.pieces.slice(at + 1);
        const end = others.findIndex(isNamed);
        const beside = others.slice(0, end < 0 ? undefined : end).map(({ text }) => text);
        const under = below(piece, row, rows.slice(index + 1));
        return [
          { text: [piece.text.slice(match.index + match[0].length), ...beside].join('  '), isBelow: false },
          ...(under ? [{ text: under.text, isBelow: true }] : []),
        ];
      }),
    ),
  );

function below(piece: Piece, { page, y1 }: Row, rows: readonly Row[]): Piece | undefined {
  const end = rows.findIndex((row) => row.page !== page || row.y0 - y1 > MAX_GAP * heightOf(piece));
  return rows
    .slice(0, end < 0 ? undefined : end)
    .filter((row) => row.y1 > y1)
    .flatMap(({ pieces }) => pieces)
    .find((other) => overlapAcross(other, piece) > 0);
}
