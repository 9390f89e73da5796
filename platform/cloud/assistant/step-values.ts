import { splitExceptions } from './reading/exceptions';
import { pagesIn } from './reading/pages';
import type { Values } from './steps';
import type { StepIntent } from './wish';

/** Steps that take pages out: the pages named after "except" are the ones to take. */
const ABOUT_EXCEPTIONS = ['delete-pages', 'split-pdf'];

/** The settings that a wish gives; none where it only names pages to leave alone, which no setting can say. */
export function valuesOf(
  { row, text, clause, start, isName, values }: StepIntent,
  standing: Values,
): Values | undefined {
  const usual = isName ? {} : row.usual;
  if (row.topic !== 'pages') return { ...usual, ...row.read?.(text, standing), ...values };
  const { wanted, kept } = splitExceptions(text);
  const sparesPages = !ABOUT_EXCEPTIONS.includes(row.id) && (pagesIn(kept).length > 0 || /\blast\b/.test(kept));
  if (sparesPages) {
    return pagesIn(wanted).length === 0 ? undefined : { ...usual, ...row.read?.(wanted), ...values };
  }
  // "The first page is blank, remove it": the clause holds the words that "it" stands for.
  const isLonger = clause.carried === 0 && clause.text.length > clause.end - clause.start;
  const meant = isLonger ? row.read?.(clause.text) : {};
  // "I scanned page 5 twice, so remove page 6": the pages beside the wish count.
  const hasBefore = clause.carried === 0 && clause.start > start && row.id !== 'split-pdf';
  const beside = Object.entries((hasBefore && row.read?.(text.slice(clause.start - start))) || {});
  const own = Object.fromEntries(beside.filter(([, value]) => value !== ''));
  return { ...usual, ...meant, ...row.read?.(text), ...own, ...values };
}
