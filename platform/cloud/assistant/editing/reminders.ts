import type { Draft } from '../draft';
import * as notes from '../notes';
import { rowOf } from '../steps';

/** "My photos as a PDF", "all papers as one file" */
const ONE_FILE =
  /\b(?:an?|one|1|single|same) pdf\b(?! (?:each|per|for each))|\b(?:one|1|single|same) (?:file|document)\b/i;
/** "Under 5 MB" */
const LIMIT = /\d ?[kmg]b\b/i;
/** "A single PDF called Hillcrest 9" */
const CALLED =
  /(?<!\b(?:workflow|folder) )\b(?:called|named|(?:en)?titled?|(?:call|name|label) it):? (?:(?:it|to be|is|be) )?['"“‘]?\p{Lu}/u;
const PROPERTIES = 'set-pdf-properties';

/** What somebody said that the steps don't do, or not by themselves. */
export function remindersOf(text: string, draft: Draft, touched: ReadonlySet<string>): string[] {
  const stands = (id: string): boolean => draft.indexOf(id) !== -1;
  const isSingle = ['merge-pdfs', 'split-pdf', 'delete-pages'].some(stands);
  const written = draft.valuesAt(draft.indexOf(PROPERTIES));
  const isCalled = touched.size > 0 && CALLED.test(text) && ![PROPERTIES, 'redact-pdf'].some((id) => touched.has(id));
  const missing = Object.keys(rowOf(PROPERTIES)?.takes ?? {}).filter(
    (name) => !written[name] && new RegExp(String.raw`\b${name}\b`, 'i').test(text),
  );
  return [
    ...(touched.size > 0 && ONE_FILE.test(text) && !isSingle ? [notes.EACH_ITS_OWN] : []),
    ...(touched.has(PROPERTIES) ? missing.map(notes.notFound) : isCalled ? [notes.notFound('title')] : []),
    ...(touched.has('watermark-pdf') ? [notes.STAMP_SETTINGS] : []),
    ...(touched.has('optimize-pdf') && LIMIT.test(text) ? [notes.NO_LIMIT] : []),
  ];
}
