import { splitExceptions } from './exceptions';
import { personalDataIn } from './personal-data';
import { QUOTED, quotesIn } from './quotes';

const LEAD =
  /\b(?:words?|terms?|phrases?|mentions? of|occurrences? of|references? to|text|names? (?:is|are|of)|names?|numbers?|it['’]?s|called|says|redact|censor|hide|mask|remove|black(?:en)?(?: out)?|cover up|everything (?:with|about|on|containing))\s+/gi;
const ENDS =
  /^(?:everywhere|anywhere|in|on|from|throughout|wherever|please|then|out|with|before|after|is|are|so|to|of|that|must|should|may|can|cannot|has|have|needs?|\w+n['’]t)$/i;
const TITLE = /^(?:mr|mrs|ms|dr|prof)$/i;

/** The words that a person wants gone: those in quotation marks, and those that stand where a word was announced. */
export function termsIn(text: string): string | undefined {
  const { wanted } = splitExceptions(text);
  const unquoted = wanted.replace(QUOTED, ',');
  const named = [...unquoted.matchAll(LEAD)].flatMap(({ 0: lead, index }) =>
    termsAfter(unquoted.slice(index + lead.length, index + lead.length + 300), lead),
  );
  return [...new Set([...quotesIn(wanted), ...named])].join(',') || undefined;
}

function termsAfter(text: string, lead: string): string[] {
  const isAnnounced = /^(?:word|term|phrase|mention|occurrence|reference)/i.test(lead);
  const terms: string[] = [];
  let term: string[] = [];
  const close = (): void => {
    if (term.length > 0) terms.push(term.join(' '));
    term = [];
  };
  const all = text.split(/\s+/);
  for (const [index, word] of all.entries()) {
    // "Martin Stern's address" wants the address gone, "Martin Stern's name" the name.
    if (/['’]s$/.test(word) && !/^names?\b/i.test(all[index + 1] ?? '')) return terms;
    const bare = word.replace(/(?:['’]s)?[.,;:!?]*$/, '');
    if (TITLE.test(bare)) continue;
    if (bare === '') break;
    const isJoint = /^(?:and|or|&)$/i.test(bare);
    const isName = /^[\p{Lu}\d]/u.test(bare);
    // A name ends where small letters begin.
    const isAfterName = !isJoint && !isName && /^\p{Lu}/u.test(term[0] ?? '');
    if (ENDS.test(bare) || isAfterName || (!isJoint && !isName && (!isAnnounced || terms.length > 0))) break;
    if (isJoint) close();
    else term.push(bare);
    if (/[,]$/.test(word)) close();
    else if (bare !== word) break;
  }
  close();
  return terms.filter((each) => personalDataIn(each) === undefined);
}
