import { objectsOf } from '../page-objects';
import type { PdfPage, Picture } from '../pdfium';
import { dotsOf, scaled } from '../pictures/drawing';
import { without } from '../pictures/figure-pictures';
import { isUnwritable } from '../reading/drawn-letters';
import { linesOf } from '../reading/lines';
import type { Word } from '../reading/lines';
import { holds } from '../reading/area';
import type { Area } from '../reading/area';
import type { PageContent } from '../reading/page-content';
import { looseObjects } from './free-pictures';
import type { FreePicture } from './free-pictures';
import { withOwnLines } from './table-lines';
import { textBoxesOf } from './text-boxes';
import type { TextBox, Writer } from './text-boxes';

export interface PlacedPage {
  width: number;
  height: number;
  words: readonly Word[];
  pictures: readonly FreePicture[];
  /** All else that the page shows. */
  ground: Picture;
  boxes: readonly TextBox[];
}

/** Dots along the longer side: as many as a projector shows. */
const GROUND_SIDE = 2000;
/** More texts among as many drawings are a plan or a map: no program opens it in time as anything but a picture. */
const MOST_LABELS = 400;

/** The texts of a page, and pictures of everything else. */
export function readPlaced(page: PdfPage, content: PageContent, writer: Writer): PlacedPage {
  const { upright, turned, written, across, down, grounds, pictures, drawings } = content;
  const { width, height } = upright;
  const dpi = (72 * GROUND_SIDE) / Math.max(width, height);
  const turns = (upright.turns - page.rotation + 4) % 4;
  const draw = (part?: Area): Picture => page.render(dpi, { turns, part });
  const labels = linesOf(content.words).flatMap(({ parts }) => parts).length;
  if (labels > MOST_LABELS && drawings.length > labels / 2)
    return { width, height, words: [], boxes: [], pictures: [], ground: draw() };

  // Nobody can write these, or their lines didn't look as the page does either.
  const isLost = (word: Word): boolean =>
    Array.from(word.text).some(isUnwritable) || (writer.faults ?? []).filter((fault) => holds(fault, word)).length > 1;
  const drawn = objectsOfWords([...turned, ...content.words.filter(isLost)], content.words);
  const words = content.words.filter(({ objects = [] }) => !objects.some((object) => drawn.has(object)));
  const shown = new Set([
    ...drawn,
    ...[...across, ...down, ...grounds, ...pictures, ...drawings].flatMap(({ objects }) => objects),
  ]);
  const things = objectsOf(page);
  const own = withOwnLines(textBoxesOf({ ...content, words }, writer), content, things, shown);
  const numbers = new Set([...own.drawn, ...written.filter((object) => !shown.has(object))]);
  const hidden = new Set(things.filter((_, index) => numbers.has(index)).map(({ handle }) => handle));
  const loose = looseObjects(page, hidden);
  return {
    ...{ width, height, words, boxes: own.boxes },
    ground: without([...hidden, ...loose.keys()], draw),
    pictures: [...loose.values()].map((bounds) => {
      const part = dotsOf(upright.toArea(bounds), dpi / 72, upright);
      return { ...scaled(part, 72 / dpi), image: without(hidden, () => draw(part)) };
    }),
  };
}

/** What draws these words, and others that can't be taken out of the page without them. */
function objectsOfWords(words: readonly Word[], others: readonly Word[]): Set<number> {
  const drawn = new Set(words.flatMap(({ objects = [] }) => objects));
  const more = others.filter(
    ({ objects = [] }) => objects.some((object) => drawn.has(object)) && !objects.every((object) => drawn.has(object)),
  );
  return more.length > 0 ? objectsOfWords([...words, ...more], others) : drawn;
}
