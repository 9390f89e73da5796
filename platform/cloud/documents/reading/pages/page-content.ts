import type { PdfPage } from '../../pdfium';
import { withoutShadows } from '../letters/shadows';
import type { Shadows } from '../letters/shadows';
import { withDrawnLetters } from './drawn-letters';
import { onGrounds } from './grounds';
import type { Word } from '../lines';
import { shapesOf, without } from './shapes';
import type { Shapes } from './shapes';
import { withTickBoxes } from './tick-boxes';
import { seenLetters } from '../letters/seen-letters';
import { uprightOf } from '../upright';
import type { Upright } from '../upright';
import { withMarks } from './word-marks';
import { wordsOf } from '../letters/words';

/** What a page shows, with its text upright. */
export interface PageContent extends Shapes {
  upright: Upright;
  words: Word[];
  /** Texts that stand in no line. */
  turned: Word[];
  /** The page's objects that draw the text, with all that belongs to it, such as the line below a word. */
  written: number[];
}

/** Whether the page stays the scan that it was: its words are there to be found and copied. */
export const isPicture = ({ words }: Pick<PageContent, 'words'>): boolean => words.some(({ font }) => font.isHidden);

export const readPage = (page: PdfPage): PageContent => withoutShadows(page, (shadows) => contentOf(page, shadows));

function contentOf(page: PdfPage, shadows: Shadows): PageContent {
  const seen = seenLetters(page);
  const upright = uprightOf(page, seen);
  const { characters, drawings } = withDrawnLetters(page, seen, upright);
  const drawn = shapesOf(page, upright);
  const found = wordsOf(page, characters, upright, shadows);
  const level = found.filter(({ angle }) => angle === undefined);
  const all = { ...drawn, drawings: [...drawn.drawings, ...drawings] };
  const marked = withMarks(onGrounds(level, all, upright), all);
  const ticked = withTickBoxes(marked.words, without(all, marked.taken));
  const taken = new Set([...marked.taken, ...ticked.taken]);
  const words = ticked.words;
  const shapes = without(all, taken);
  return {
    ...shapes,
    upright,
    words,
    turned: found.filter(({ angle }) => angle !== undefined),
    written: [...taken, ...found].flatMap(({ objects = [] }) => objects),
  };
}
