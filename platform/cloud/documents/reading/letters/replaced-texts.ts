import { handlesOf } from '../../page-objects';
import { isLineEndHyphen, lib } from '../../pdfium';
import type { PdfPage } from '../../pdfium';

const REPLACEMENT = 'ActualText';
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

/** The texts whose fonts don't say what their letters mean. The page has to be loaded anew afterwards. */
export function silentTexts(page: PdfPage): Set<number> {
  const replaced = replacedTexts(page);
  if (replaced.length === 0) return new Set();
  showLetters(page);
  const silent = page.withText((text) => {
    const unknown = page
      .characters()
      .filter((letter) => isPrivate(letter.text) || lib.FPDFText_HasUnicodeMapError(text, letter.index) === 1);
    return new Set(unknown.map(({ index }) => lib.FPDFText_GetTextObject(text, index)));
  });
  // Several texts may stand for one.
  const marks = new Set(replaced.filter(({ handle }) => silent.has(handle)).flatMap((text) => text.marks));
  return new Set(replaced.filter((text) => text.marks.some((mark) => marks.has(mark))).map(({ index }) => index));
}
