import { foldText } from '../../folded-text';
import { handlesOf } from '../../page-objects';
import { isLineEndHyphen, lib, scratch } from '../../pdfium';
import type { PdfPage } from '../../pdfium';

const REPLACEMENT = 'ActualText';
/** In bytes, after its length: what is longer replaces more than a letter. */
const MOST_SAID = 64;
const UNKNOWN = '\uFFFD';
/** Whether a letter means something in one font only, as a mere number of it does. */
export const isPrivate = (letter: string): boolean =>
  /^(?!\s)[\p{Cc}\uE000-\uF8FF\uFFFD]$/u.test(letter) && !isLineEndHyphen(letter);

/** A text that says what programs are to read in its place, which may be more or less than people see. */
interface Replaced {
  handle: number;
  /** Its number on the page. */
  index: number;
  marks: number[];
}

function replacedTexts(page: PdfPage): Replaced[] {
  const replaced: Replaced[] = [];
  let index = 0;
  const count = lib.FPDFPage_CountObjects(page.handle);
  for (const handle of handlesOf(count, (at) => lib.FPDFPage_GetObject(page.handle, at))) {
    const marks = Array.from({ length: Math.max(0, lib.FPDFPageObj_CountMarks(handle)) }, (_, at) =>
      lib.FPDFPageObj_GetMark(handle, at),
    ).filter((mark) => lib.FPDFPageObjMark_GetParamValueType(mark, REPLACEMENT) > 0);
    if (marks.length > 0) replaced.push({ handle, index, marks });
    index += 1;
  }
  return replaced;
}

/** Lets the page be read as people see it, but for those texts that say nothing by themselves. */
export function showLetters(page: PdfPage, silent: ReadonlySet<number> = new Set()): void {
  for (const { handle, index, marks } of replacedTexts(page)) {
    if (silent.has(index)) continue;
    for (const mark of marks) lib.FPDFPageObjMark_RemoveParam(handle, mark, REPLACEMENT);
  }
}

/**
 * Where a font draws accents by themselves, it may say “ằ” of its “ă”, and nothing draws what parts the letters of a Persian
 * word: what programs are to read there is right.
 */
const isExact = (drawn: string, said: string): boolean =>
  drawn !== said && /^[\p{L}\p{M}\u200C]+$/u.test(said) && foldText(drawn).replace(/\P{L}/gu, '') === foldText(said);

/** What programs are to read in its place, but for what is longer than a letter. */
const saidBy = (mark: number): string =>
  scratch(MOST_SAID, (p) => {
    const isRead = lib.FPDFPageObjMark_GetParamBlobValue(mark, REPLACEMENT, p + 4, MOST_SAID - 4, p);
    const bytes = Array.from({ length: isRead ? lib.pdfium.getValue(p, 'i32') : 0 }, (_, at) =>
      lib.pdfium.getValue(p + 4 + at, 'i8'),
    );
    return bytes.length < MOST_SAID - 4 ? new TextDecoder('utf-16be').decode(Uint8Array.from(bytes)) : '';
  });

/** The texts whose fonts don't say what their letters mean. The page has to be loaded anew afterwards. */
export function silentTexts(page: PdfPage): Set<number> {
  const replaced = replacedTexts(page).map((text) => ({ ...text, said: text.marks.map(saidBy).join('') }));
  if (replaced.length === 0) return new Set();
  showLetters(page);
  const drawn = new Map<number, string>();
  page.withText((text) => {
    for (const letter of page.characters()) {
      const object = lib.FPDFText_GetTextObject(text, letter.index);
      const isUnknown = isPrivate(letter.text) || lib.FPDFText_HasUnicodeMapError(text, letter.index) === 1;
      drawn.set(object, (drawn.get(object) ?? '') + (isUnknown ? UNKNOWN : letter.text));
    }
  });
  const silent = replaced.filter(({ handle, said }) => {
    const letters = drawn.get(handle) ?? '';
    return letters.includes(UNKNOWN) || isExact(letters, said);
  });
  // Several texts may stand for one.
  const marks = new Set(silent.flatMap((text) => text.marks));
  return new Set(replaced.filter((text) => text.marks.some((mark) => marks.has(mark))).map(({ index }) => index));
}
