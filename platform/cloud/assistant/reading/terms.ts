import { quotesIn } from './quotes';
import { personalDataIn } from './personal-data';

const LEAD =
  /\b(?:words?|terms?|phrases?|mentions? of|occurrences? of|references? to|text|names?|redact|censor|hide|mask|remove|black(?:en)?(?: out)?|cover up)\s+/gi;
const ENDS =
  /^(?:everywhere|anywhere|in|on|from|throughout|wherever|please|then|out|with|before|after|is|are|so|to|of|that)$/i;

/** The words that a person wants gone: those in quotation marks, or those that stand where a word was announced. */
export function termsIn(text: string): string | undefined {
  const quoted = quotesIn(text);
  if (quoted.length > 0) return quoted.join(',');
  for (const { 0: lead, index } of text.matchAll(LEAD)) {
    const isAnnounced = /^(?:word|term|phrase|mention|occurrence|reference)/i.test(lead);
    const terms: string[] = [];
    let term: string[] = [];
    const close = (): void => {
      if (term.length > 0) terms.push(term.join(' '));
      term = [];
    };
    for (const word of text.slice(index + lead.length, index + lead.length + 300).split(/\s+/)) {
      const bare = word.replace(/[.,;:!?]+$/, '');
      const isJoint = /^(?:and|or|&)$/i.test(bare);
      const isName = /^[\p{Lu}\d]/u.test(bare);
      if (ENDS.test(bare) || (!isJoint && !isName && (!isAnnounced || terms.length > 0))) break;
      if (isJoint) close();
      else term.push(bare);
      if (/[,]$/.test(word)) close();
      else if (bare !== word) break;
    }
    close();
    const words = terms.filter((each) => personalDataIn(each) === undefined);
    if (words.length > 0) return words.join(',');
  }
  return undefined;
}
