import { overlapAcross } from '../area';
import { isEntry } from './rows';
import type { Row } from './rows';

interface LabelledText {
  text: string;
  /** It stands below its label, and not behind it or to its right. */
  isBelow: boolean;
}

/** How many lines below its label a text stands at most. */
const MAX_BELOW = 2;

/** The texts that these labels belong to, the most telling first. */
export const labelled = (rows: readonly Row[], labels: readonly RegExp[]): LabelledText[] =>
  labels.flatMap((label) =>
    rows.flatMap((row, index) =>
      row.pieces.flatMap((piece, at) => {
        const match = label.exec(piece.plain);
        if (!match) return [];
        const beside = [piece.text.slice(match.index + match[0].length), row.pieces[at + 1]?.text ?? ''];
        const under = rows
          .slice(index + 1, index + 1 + MAX_BELOW)
          .flatMap((other) => (other.page === row.page && !isEntry(other) ? other.pieces : []))
          .find((other) => overlapAcross(other, piece) > 0);
        return [{ text: beside.join('  '), isBelow: false }, ...(under ? [{ text: under.text, isBelow: true }] : [])];
      }),
    ),
  );
