import type { Message } from '../message';
import { ONE_KIND_ONLY } from '../notes';
import { FROM_WHAT } from '../questions';
import type { Clause } from '../reading/clauses';
import { formatsIn, hasUnreadable } from '../reading/formats';
import { MORE } from './changes';
import type { Changes } from './changes';

/** The steps that make other files of PDFs, by those that go the other way. */
const BACK: Readonly<Record<string, string>> = { 'office-to-pdf': 'pdf-to-office', 'image-to-pdf': 'pdf-to-image' };
export const MAKE_PDFS = ['office-to-pdf', 'image-to-pdf', 'misc-to-pdf'];
const FROM_PDF = Object.values(BACK);
export const CONVERTING = ['to-pdf', ...FROM_PDF, ...MAKE_PDFS];

/** Of pictures, people want a single one. */
const ONE_PDF =
  /\b(?:photos|pictures|pics|images|jpe?gs|drawings)\b.*\b(?:an?|as) (?:(?:neat|nice|single|proper) )?(?:pdf|book)\b(?! (?:each|every|per|for (?:each|every)|of (?:each|every)))/is;

/** Makes PDFs of what there is, or other files of PDFs. */
export function convert({ text }: Message, wishes: readonly Clause[], changes: Changes): void {
  const { draft, stands } = changes;
  const named = formatsIn(text);
  const pdf = named.findLastIndex(({ value }) => value === 'pdf');
  const isToPdf = named[pdf]?.isAim === true;
  const others = named.filter(({ from }) => from !== '');
  if (others.length === 0 && hasUnreadable(text)) return;
  // "PowerPoint instead"
  const other = others.findLast(({ from, value }) => value && stands(BACK[from] ?? ''));
  if (other && !isToPdf) {
    // "PNG as well" can't be had beside JPEG.
    changes.isUnsure ||= MORE.test(text);
    draft.update(draft.indexOf(BACK[other.from] ?? ''), { to: other.value });
    changes.touched.push(BACK[other.from] ?? '');
    return;
  }
  // "Texts as HTML, need it in PDF": what is named last is the aim.
  const aim = others.findLast(
    (each) => each.isAim && BACK[each.from] !== undefined && !(isToPdf && named.indexOf(each) < pdf),
  );
  if (aim) {
    // "As a picture for the website, PNG"
    const { value = '' } = others.findLast(({ from, value }) => from === aim.from && value !== '') ?? {};
    const to = aim.value || value;
    for (const id of FROM_PDF) changes.drop(id);
    changes.insert(BACK[aim.from] ?? '', { ...(to && { to }) });
  }
  if (MAKE_PDFS.some(stands)) return;
  const asked = wishes.filter(({ what }) => CONVERTING.includes(what.label));
  const isWished = isToPdf || asked.some(({ what }) => !FROM_PDF.includes(what.label));
  const sources = others
    .filter((each) => each !== aim && (isToPdf || (!each.isAim && each.from !== aim?.from)))
    .map(({ from }) => from);
  const [first, ...more] = isWished || (wishes.length > 0 && draft.lengthBefore === 0) ? new Set(sources) : [];
  if (first) {
    changes.insert(first);
    // "He wants a PDF, not 60 pictures"
    if (first === 'image-to-pdf' && ONE_PDF.test(text)) changes.insert('merge-pdfs');
  }
  if (more.length > 0) {
    changes.told.push(ONE_KIND_ONLY);
    changes.isUnsure = true;
  }
  if (first || aim) return;
  if (isToPdf && asked.some(({ what }) => what.label === 'to-pdf')) changes.question ??= FROM_WHAT;
}
