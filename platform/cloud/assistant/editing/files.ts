import { isHeard } from '../certainty';
import type { Message } from '../message';
import { ONE_KIND_ONLY } from '../notes';
import { FROM_WHAT } from '../questions';
import type { Clause } from '../reading/clauses';
import { MORE } from './changes';
import type { Changes } from './changes';
import { conversionIn } from './conversions';

export const MAKE_PDFS = ['office-to-pdf', 'image-to-pdf', 'misc-to-pdf'];
const FROM_PDF = ['pdf-to-office', 'pdf-to-image'];
export const CONVERTING = ['to-pdf', ...FROM_PDF, ...MAKE_PDFS];

/** Makes other files of PDFs: "the lists in Excel, please". */
export function turnInto({ text }: Message, changes: Changes): void {
  const { draft } = changes;
  const { isToPdf, aim, named } = conversionIn(text);
  const standing = named.findLast(({ id }) => changes.stands(id));
  if (standing && !isToPdf) {
    // "PNG as well" can't be had beside JPEG.
    changes.isUnsure ||= MORE.test(text);
    draft.update(draft.indexOf(standing.id), { to: standing.to });
    changes.touched.push(standing.id);
  } else if (aim) {
    for (const id of FROM_PDF) changes.drop(id);
    changes.insert(aim.id, { ...(aim.to && { to: aim.to }) });
  }
}

/** Of pictures, people want a single one. */
const ONE_PDF =
  /\b(?:photos|pictures|pics|images|jpe?gs|drawings)\b.*\b(?:an?|as) (?:(?:neat|nice|single|proper) )?(?:pdf|book)\b(?! (?:each|every|per|for (?:each|every)|of (?:each|every)))/is;

/** Makes PDFs of what there is, where the other steps need them or one of the wishes asks for it. */
export function makePdfs({ text }: Message, wishes: readonly Clause[], changes: Changes): void {
  if (MAKE_PDFS.some(changes.stands)) return;
  const { draft } = changes;
  const { sources, isToPdf, aim, named } = conversionIn(text);
  // "File seal.png" is a picture for the stamp.
  const asked = wishes.filter(
    ({ what, terms }) => CONVERTING.includes(what.label) && !terms.some(({ kind }) => kind === 'file'),
  );
  const isWished = asked.some(({ what }) => what.label === 'to-pdf' || MAKE_PDFS.includes(what.label));
  const [first, ...others] = isToPdf || isWished || (draft.length > 0 && draft.lengthBefore === 0) ? sources : [];
  if (first) {
    // "The other way round, Word to PDF"
    if (isToPdf && !aim) for (const id of FROM_PDF) changes.drop(id);
    changes.insert(first);
    // "He wants a PDF, not 60 pictures"
    if (first === 'image-to-pdf' && ONE_PDF.test(text) && !changes.stands('merge-pdfs')) changes.insert('merge-pdfs');
  }
  if (others.length > 0) changes.told.push(ONE_KIND_ONLY);
  if (first || named.length > 0 || FROM_PDF.some(changes.stands)) return;
  const back = asked.find((clause) => FROM_PDF.includes(clause.what.label) && isHeard(clause));
  if (back) changes.insert(back.what.label);
  else if (isToPdf && asked.some(({ what }) => what.label === 'to-pdf')) changes.question ??= FROM_WHAT;
}
