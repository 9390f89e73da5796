import { OBJECT, objectsOf, shownPart } from '../page-objects';
import type { PdfPage, Picture } from '../pdfium';
import { dotsOf, scaled } from '../pictures/drawing';
import { without } from './figure-pictures';
import { isUnwritable } from '../reading/pages/drawn-letters';
import { linesOf } from '../reading/lines';
import type { Word } from '../reading/lines';
import { around, holds, overlapAcross, overlapDown } from '../area';
import type { Area } from '../area';
import { wordsIn } from '../reading/texts/blocks';
import type { PageContent } from '../reading/pages/page-content';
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
/** In letter sizes: how far a word may reach out of what its page shows of it. */
const CUT = 0.5;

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

  const things = objectsOf(page);
  const isCutOff = ({ x0, x1, size, objects = [] }: Word): boolean => {
    const shown = around(
      objects.flatMap((object) => things[object] ?? []).map((thing) => upright.toArea(shownPart(thing))),
    );
    return objects.length > 0 && (x0 < shown.x0 - CUT * size || x1 > shown.x1 + CUT * size);
  };
  // Nobody can write these, or their lines didn't look as the page does either.
  const isLost = (word: Word): boolean =>
    isCutOff(word) ||
    Array.from(word.text).some(isUnwritable) ||
    (writer.faults ?? []).filter((fault) => holds(fault, word)).length > 1;
  const drawn = objectsOfWords(content.words.filter(isLost), content.words);
  const words = content.words.filter(({ objects = [] }) => !objects.some((object) => drawn.has(object)));
  const boxes = textBoxesOf({ ...content, words }, writer);
  const inBoxes = new Set(boxes.flatMap(wordsIn));
  const isWritten = new Set(words);
  const lost = content.words.filter((word) => !isWritten.has(word));
  const shown = new Set([
    ...drawn,
    // The lines below them and their grounds.
    ...written.filter((object) => {
      const thing = things[object];
      const area = thing?.type === OBJECT.path && upright.toArea(thing.bounds);
      return area && lost.some((word) => overlapAcross(area, word) > 0 && overlapDown(area, word) > 0);
    }),
    ...turned.filter((word) => !inBoxes.has(word)).flatMap(({ objects = [] }) => objects),
    ...[...across, ...down, ...grounds, ...pictures, ...drawings].flatMap(({ objects }) => objects),
  ]);
  const own = withOwnLines(boxes, content, things, shown);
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
