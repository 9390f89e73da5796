import type { PdfPage } from '../pdfium';
import { dotsOf } from '../pictures/drawing';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/page-content';

/** In points. */
const LEAST_SIZE = 2;
/** Of 255: nobody sees white letters on paper that is lighter. */
const LIGHT = 240;

/**
 * Without what nobody sees, but would in a cell: white words on white paper, and those that are as small as a line. Doubtful ones
 * of a scan stay its picture. What lies behind white words shows on the `page` alone: a gradient doesn't tell its colours.
 */
export function seenPage(content: PageContent, page: <T>(use: (page: PdfPage) => T) => T): PageContent {
  const { words, upright } = content;
  const isWhite = ({ font }: Word): boolean => font.color === 'ffffff';
  const drawn = words.some(isWhite)
    ? page((own) => own.render(72, { gray: true, turns: (upright.turns - own.rotation + 4) % 4 }))
    : undefined;
  const isDark = (word: Word): boolean => {
    const { x0, x1, y0, y1 } = dotsOf(word, 1, upright);
    const rows = Array.from({ length: y1 - y0 }, (_, row) => (y0 + row) * (drawn?.stride ?? 0));
    return rows.some((start) => drawn?.data.subarray(start + x0, start + x1).some((dot) => dot < LIGHT));
  };
  const isSeen = (word: Word): boolean =>
    !word.font.isDoubtful && word.size > LEAST_SIZE && (!isWhite(word) || isDark(word));
  const own = words.map((word, at) => {
    const last = words[at - 1];
    return word.isJoined && last && !isSeen(last) ? { ...word, isJoined: false } : word;
  });
  return { ...content, words: own.filter(isSeen) };
}
