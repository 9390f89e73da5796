import { OBJECT, objectsOf, shownPart } from '../page-objects';
import { direct } from '../pdfium';
import type { Box, Character, PdfPage } from '../pdfium';
import { coreOf, hides, touches } from './regions';

interface PlacedLetter {
  character: Character;
  /** The text that it belongs to. */
  object: number;
  /** Where that is shown at most, such as a table's cell. */
  part: Box;
}

/**
 * Cuts boxes to what is shown of their words: what a cell cuts off of a long name lies under the text of the next cell,
 * which would be hidden with it.
 */
export function shownBoxes(page: PdfPage, boxes: readonly Box[]): Box[] {
  const letters = placedLetters(page);
  return boxes.map((box) => {
    const inside = letters.filter(({ character }) => hides(box, character));
    const shown = inside.filter((letter) => !isCutOff(letter));
    const cut = inside.find((letter) => isCutOff(letter) && shown.some((other) => isShownWith(letter, other)));
    if (!cut) return box;
    const { part } = cut;
    return [Math.max(box[0], part[0]), Math.max(box[1], part[1]), Math.min(box[2], part[2]), Math.min(box[3], part[3])];
  });
}

/** What is cut off of the texts of which the boxes hide something. */
export function cutOffBeside(page: PdfPage, boxes: readonly Box[]): PlacedLetter[] {
  const letters = placedLetters(page);
  const hidden = letters.filter(({ character }) => boxes.some((box) => hides(box, character)));
  return letters.filter((letter) => isCutOff(letter) && hidden.some((other) => isShownWith(letter, other)));
}

function placedLetters(page: PdfPage): PlacedLetter[] {
  const paper = page.box;
  const parts = new Map(
    objectsOf(page).flatMap((object) =>
      object.type === OBJECT.text ? [[object.handle, shownPart({ ...object, bounds: paper })] as const] : [],
    ),
  );
  return page.withText((text) =>
    page.characters().map((character) => {
      const object = direct.FPDFText_GetTextObject(text, character.index);
      return { character, object, part: parts.get(object) ?? paper };
    }),
  );
}

const isCutOff = ({ character, part }: PlacedLetter): boolean =>
  Boolean(character.text.trim()) && !character.invented && !touches(coreOf(character), part);

const isShownWith = (letter: PlacedLetter, other: PlacedLetter): boolean =>
  letter.part.every((side, at) => side === other.part[at]);
