import { holds } from '../reading/area';
import type { Area } from '../reading/area';
import { linesOf, textOf } from '../reading/lines';
import type { Word } from '../reading/lines';
import type { PageContent } from '../reading/page-content';
import type { FigurePicture } from '../pictures/figure-pictures';

/** A chart as it is drawn, with the words on it. */
export interface Chart extends FigurePicture {
  text: string;
}

/** Numbers at an axis. */
const MIN_TICKS = 3;

/** The figures that only a picture can show; the words on others are text. */
export const chartsOf = ({ figures, pictures, words }: PageContent): Area[] =>
  figures.filter((figure) => {
    const isOnPicture = (word: Word): boolean => pictures.some((picture) => holds(picture, word));
    const parts = linesOf(words.filter((word) => holds(figure, word) && !isOnPicture(word))).flatMap(
      (line) => line.parts,
    );
    return (
      parts.filter((part) => part.words.every(({ text }) => /^[\d.,%−–-]*\d[\d.,%]*$/.test(text))).length >= MIN_TICKS
    );
  });

export const withText = (picture: FigurePicture, words: readonly Word[]): Chart => ({
  ...picture,
  text: textOf(words.filter((word) => holds(picture, word))),
});
