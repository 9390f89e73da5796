import { objectsOf, shownPart } from '../page-objects';
import { isLineEndHyphen, lib } from '../pdfium';
import type { Character, PdfPage, Picture } from '../pdfium';
import { dotsOf, scaled } from '../pictures/drawing';
import { without } from '../pictures/figure-pictures';
import { withAccents } from '../reading/accents';
import { linesOf } from '../reading/lines';
import type { Word } from '../reading/lines';
import { holds } from '../reading/area';
import type { Area } from '../reading/area';
import type { PageContent } from '../reading/page-content';
import { unreadableWords } from '../recognition/unreadable-words';
import { seenLetters } from '../reading/seen-letters';
import { colorOf, shapesOf } from '../reading/shapes';
import { shownCharacters } from '../reading/sign-fonts';
import { uprightOf } from '../reading/upright';
import type { Upright } from '../reading/upright';
import { withMarks } from '../reading/word-marks';
import { wordsOf } from '../reading/words';
import { looseObjects } from './free-pictures';
import type { FreePicture } from './free-pictures';
import { removeShadows, shadowsOn, withShadows } from './shadows';
import { withOwnLines } from './table-lines';
import { textBoxesOf } from './text-boxes';
import type { TextBox, Writer } from './text-boxes';

export interface PlacedPage {
  width: number;
  height: number;
  words: Word[];
  pictures: FreePicture[];
  /** All else that the page shows. */
  ground: Picture;
  boxes: readonly TextBox[];
}

/** Dots along the longer side: as many as a projector shows. */
const GROUND_SIDE = 2000;
/** More texts among as many drawings are a plan or a map: no program opens it in time as anything but a picture. */
const MOST_LABELS = 400;

/** The words of a page, and pictures of everything else. */
export function readPlaced(page: PdfPage, content: PageContent, writer: Writer): PlacedPage {
  const { width, height } = page;
  const shadows = shadowsOn(page);
  removeShadows(shadows);

  const characters = seenLetters(page);
  const upright = uprightOf(page, []);
  const texts = textObjects(page, characters, upright);
  const dpi = (72 * GROUND_SIDE) / Math.max(width, height);
  const draw = (part?: Area): Picture => withShadows(shadows, () => page.render(dpi, { part }));
  // Their lines didn't look as the page does either.
  const isLost = (ink: Area): boolean => (writer.faults ?? []).filter((fault) => holds(fault, ink)).length > 1;
  const things = objectsOf(page);
  const byHandle = new Map(things.map((thing) => [thing.handle, thing]));
  const written = [...texts].filter(([object, letters]) => {
    const thing = byHandle.get(object);
    const part = thing && upright.toArea(shownPart(thing));
    return letters.map(({ ink }) => upright.toArea(ink)).every((ink) => (!part || holds(part, ink)) && !isLost(ink));
  });
  const objects = new Set(written.map(([object]) => object));
  for (const accent of accentsOf(
    page,
    shownCharacters(page),
    written.flatMap(([, letters]) => letters),
  ))
    objects.add(accent);
  for (const [shadow, text] of shadows) if (objects.has(text)) objects.add(shadow);
  const isWritten = new Set(written.flatMap(([, letters]) => letters));
  const letters = characters.filter((character) => !character.text.trim() || isWritten.has(character));
  const marked = withMarks(wordsOf(page, letters, upright), { ...shapesOf(page, upright), grounds: [] });
  const { words } = marked;
  const labels = linesOf(words).flatMap(({ parts }) => parts).length;
  if (labels > MOST_LABELS && content.drawings.length > labels / 2)
    return { width, height, words: [], boxes: [], pictures: [], ground: without([], draw) };
  const { boxes, drawn: lines } = withOwnLines(textBoxesOf(words, content, writer), content, things, objects);
  const underlines = [...marked.taken].flatMap((line) => line.objects.map((index) => things[index]?.handle ?? 0));
  for (const line of [...lines, ...underlines]) objects.add(line);
  const loose = looseObjects(page, objects);
  const ground = without([...objects, ...loose.keys()], draw);
  const pictures = [...loose.values()].map((bounds): FreePicture => {
    const part = dotsOf(upright.toArea(bounds), dpi / 72, page);
    return { ...scaled(part, 72 / dpi), image: without(objects, () => draw(part)) };
  });
  return { width, height, words, boxes, pictures, ground };
}

/** What draws nothing but the accents of these letters, which are a part of them. */
function accentsOf(page: PdfPage, all: readonly Character[], letters: readonly Character[]): number[] {
  const known = new Set(withAccents(all).map(({ index }) => index));
  const accents = all.filter(({ index, text }) => !known.has(index) && text.trim());
  const isOver = ({ ink: [left, , right] }: Character, { box }: Character): boolean =>
    left + right > 2 * box[0] && left + right < 2 * box[2];
  return page.withText((text) =>
    accents
      .filter((accent) =>
        letters.some((letter) => Math.abs(letter.box[1] - accent.box[1]) < letter.size && isOver(accent, letter)),
      )
      .map(({ index }) => lib.FPDFText_GetTextObject(text, index)),
  );
}

/** Letters, figures and the signs that every computer has a font for. */
const WRITABLE = /^[\p{L}\p{M}\p{N}\p{P}\p{Sc}+<=>|~¬±×÷°©®™←↑→↓↔≈≠≤≥∞∂∆∏∑−√∫■□▪▫▲►▼◄◊○●◦◆❍❑❒❖➔➢✓✗☐☑☒\u00AD]$/u;
/** Signs of a font's own, rare scripts for which nobody has one, and accents that are drawn apart from their letters. */
const UNUSUAL = /[\uE000-\uF8FF\uFFFD\u{10000}-\u{10FFFF}\u00A8\u00B8\u02C6-\u02DD]/u;
/** A sign from East Asia within a Latin word stands for a ligature whose letters the document doesn't tell. */
const MISREAD = /\p{Ll}[\p{Script=Han}\p{Script=Hangul}]\p{Ll}/u;
/** Fonts may only number their letters: in words, the guess is right or seen to be wrong; fewer may be signs. */
const LEAST_GUESSED = 4;
const [FILLED, OUTLINED] = [0, 2];

/** The text that can be written anew, by the objects that draw it. What else there is stays in the picture. */
function textObjects(page: PdfPage, characters: readonly Character[], upright: Upright): Map<number, Character[]> {
  const objects = new Map<number, Character[]>();
  const unreadable = new Set(unreadableWords(page, characters).flat());
  const [others, guessed] = [new Set<number>(), new Set<number>()];
  page.withText((text) => {
    for (const character of characters) {
      if (character.invented || !character.text.trim()) continue;
      const object = lib.FPDFText_GetTextObject(text, character.index);
      if (!isWritable(character, upright) || unreadable.has(character)) others.add(object);
      const isGuessed = lib.FPDFText_HasUnicodeMapError(text, character.index) === 1;
      if (isGuessed && !isLineEndHyphen(character.text)) guessed.add(object);
      const letters = objects.get(object);
      if (letters) letters.push(character);
      else objects.set(object, [character]);
    }
  });
  for (const [object, letters] of objects) {
    if (
      others.has(object) ||
      (guessed.has(object) && letters.length < LEAST_GUESSED) ||
      MISREAD.test(letters.map(({ text }) => text).join('')) ||
      !isFilled(object)
    )
      objects.delete(object);
  }
  return objects;
}

/** Some programs draw an outline as well, of the same colour, for a bolder look. */
function isFilled(handle: number): boolean {
  const mode = lib.FPDFTextObj_GetTextRenderMode(handle);
  const [fill, stroke] = (['FPDFPageObj_GetFillColor', 'FPDFPageObj_GetStrokeColor'] as const).map((read) =>
    colorOf({ handle }, read),
  );
  return mode === FILLED || (mode === OUTLINED && fill === stroke);
}

function isWritable({ text: letter, angle }: Character, { turns }: Upright): boolean {
  const isUpright = Math.cos(angle + (turns * Math.PI) / 2) > 0.9999;
  return isUpright && (isLineEndHyphen(letter) || WRITABLE.test(letter)) && !UNUSUAL.test(letter);
}
