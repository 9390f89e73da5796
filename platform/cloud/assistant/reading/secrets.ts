import nlp from 'compromise';
import { quotesIn } from './quotes';
import { isEveryday as isKnown } from '../meaning/everyday';
import type { Term } from './terms';

const PASSWORD = String.raw`\b(?:pas+(?:word|code|phrase)s?|pwd?|pin|(?<!\b(?:wifi|door|alarm|area|zip|post|qr|bar|bank) ?)code)\b`;
const LOCKING = String.raw`\b(?:lock|protect|encrypt|unlock|secure)\w*`;
const SPEAKS = new RegExp(`${PASSWORD}|${LOCKING}|\\bopen\\b`, 'i');

/** What stands in front of a password: some words announce any, others only what looks like one. */
const NAMED = new RegExp(
  String.raw`${PASSWORD}(?: (?!to\b)[\w'’]+){0,8}?(?:\s*[:=]\s*|\s+(?:(?:is|are|was|be|should be|must be|will be|->)\s+)+|\s+\((?:[\w'’]+ ){0,3})$`,
  'i',
);
const BESIDE = new RegExp(
  String.raw`${PASSWORD}(?:\s*[,–-])?\s+(?:(?:by|with|to) |for (?:(?:the|all) )?(?:\w+ing|rights|permissions|me|us|them|all|everyone|everybody|it) )?$|${LOCKING}(?:(?: [\w'’]+){0,5} +(?:with|using|by)| (?:it|them))? +$|\b(?:take|choose|use|with|make it|should be|must be|rather|said|says|wants|it['’]?s|it is|it was|but|not) $`,
  'i',
);
/** "Put Elm_4 on it as password", "Elm_4 is the password" */
const AS_PASSWORD =
  /^\S+ (?:(?:(?:on|for) (?:it|them|all) )?as|is|=) (?:an? |the |our |my )?(?:new )?(?:password|code|pin|pw)\b/i;
/** What follows "the password is" without being it. */
export const NO_VALUE =
  /^(?:not|no|needed|required|necessary|wrong|missing|gone|lost|forgotten|unknown|different|secret|always|still|also|too|in|on|at|there|set|removed|already|protected|annoying|asked|correct|right|ok|okay|fine|for|it|them|all|be|add|put|open|easy|weak|short|long|old|off|out|away|please|and|or|the|an?|my|our|your|their|his|her|same|this|that|some|something|whatever|usual)$/i;
/** Addresses and paper sizes. */
const ADDRESS = /[./@]\p{L}+$|^a\d$|^pdf/iu;
/** By itself between two signs, but for "sorry" and "it was". */
const ALONE_BEFORE =
  /(?:^|[.,;:!?–\n(-]) *(?:(?:sorry|no|not|it['’]?s|it is|it was|its|i mean|please|rather|typo) )*$/i;
const ALONE_AFTER = /^ *(?:$|[.,;:!?)\n–-]|(?:sorry|please|pls|thanks|thx|not|instead)\b)/i;

/** Whose password it is: one only guards what others may do, as in "owner password" and "for the rights: Elm#4". */
const MASTER = new RegExp(
  String.raw`\b(?:owner|master|admin)(?:['’]?s)? ${PASSWORD}|\b(?:permissions?|rights?)\b|\b(?:to|for) (?:changes?|changing|edits?|editing|lift|lifting)\b`,
  'i',
);
/** The documents have it already: "they come locked with Elm#4", "it asks for a password". */
const KEY = new RegExp(
  [
    String.raw`\b(?:unlock|unprotect|decrypt)`,
    String.raw`\bopens? (?:only )?with\b|(?:^|\b(?:please|to|and|then) )open (?:\w+ ){1,3}with\b|\bcan(?:['’]?t|not) (?:even )?open\b`,
    String.raw`\b(?:is|are|was|were|comes?|came|arrives?|sends?|sent|gets?|got|received?) (?:(?!not|to|be)\w+ ){0,3}(?:locked|protected|encrypted)\b`,
    String.raw`\b(?:sends?|sent|comes?|came|arrives?) (?:\w+ ){0,3}with (?:an? |the )?${PASSWORD}`,
    String.raw`\b\w+ (?:locks|protects|encrypts|locked|encrypted) (?:its?|them|their|everything|all)\b`,
    String.raw`\b(?:it|they|one|some|files?|pdfs?|documents?|statements?|all) (?:wants?|asks?(?: for)?|has|have|had|comes? with|came with) (?:an? |the )?${PASSWORD}`,
  ].join('|'),
  'i',
);
/** "Everyone may open it, but nobody may change it without the password" */
const OPEN_TO_ALL = /\b(?:anyone|anybody|everyone|everybody) (?:can|may) (?:open|read|see)/i;

/** "Elm 3x" and "Tiger and 3 numbers" may be one password. */
function goesOn(rest: string): boolean {
  const next = /^\s+(?:and )?(?:then )?(?![-–] )([^\s.,;!?()]+)/.exec(rest)?.[1];
  return next !== undefined && (/^\d/.test(next) || !isKnown(next));
}
/** "Weekend!!!" is none. */
const hasMixedSigns = (value: string): boolean => /\p{L}/u.test(value) && /\d|[!#$%&*_+=§@][^!?.]/.test(value);

/** "Sun3 or Moon4": whether a text from which values were taken still has something like a password. */
export const hasSecretLeft = (text: string, terms: readonly Term[]): boolean =>
  [...text.matchAll(/\S{4,}/g)].some(
    ({ 0: word, index }) =>
      hasMixedSigns(word) &&
      !ADDRESS.test(word) &&
      !terms.some(({ kind, start, end }) => kind !== 'name' && start < index + word.length && index < end),
  );

/** For answers, which repeat no password, nor what only looks like one. */
export const withoutSecrets = (text: string): string =>
  secretsIn(text, true)
    .reduceRight((rest, { start, end }) => `${rest.slice(0, start)}…${rest.slice(end)}`, text)
    .replace(/\S{5,}/g, (word) => (hasMixedSigns(word) && !ADDRESS.test(word) ? '…' : word));

/**
 * Passwords as they were typed; "" where a text speaks of one without saying which. Where one is wanted and nothing else tells
 * it, it may be the only text that looks like one.
 */
export function secretsIn(text: string, hasPassword: boolean, isWanted = false): Term[] {
  if (!hasPassword && !isWanted && !SPEAKS.test(text)) return [];
  const found: Term[] = [];
  for (const { 0: typed, index } of text.matchAll(/\S+/g)) {
    const start = index + (/^\(/.test(typed) ? 1 : 0);
    if (start < (found.at(-1)?.end ?? 0)) continue;
    const before = text.slice(Math.max(0, start - 120), start);
    const term = secretAt(text, start, before, hasPassword);
    if (!term) continue;
    const own = text.slice(found.at(-1)?.end ?? 0, start).replace(/.*[.!?\n]\s/s, '');
    const after = /^(?:(?! and )[^.,;:!?\n]){0,30}/.exec(text.slice(term.end))?.[0] ?? '';
    const isMaster = [own, after].some((words) => MASTER.test(words)) || OPEN_TO_ALL.test(text);
    const kind = isMaster ? 'master' : KEY.test(before) ? 'key' : 'secret';
    found.push({ ...term, kind });
  }
  const [only, ...others] = found.length > 0 || !isWanted ? [] : strangeWords(text);
  return only && others.length === 0 ? [{ ...only, kind: KEY.test(text) ? 'key' : 'secret', isGuess: true }] : found;
}

/** "They'll have to type Rinde&Salz". A plain word may be any, and would lock documents with what nobody knows. */
const strangeWords = (text: string): Omit<Term, 'kind'>[] =>
  [...text.matchAll(/(?<!\b(?:mrs?|ms|dr|frau|herr)\.? )(?<![^\s"“'(])[\p{L}\d](?:[^\s"”]*[\p{L}\d])?!?/giu)].flatMap(
    ({ 0: value, index }) =>
      (hasMixedSigns(value) || /^\d{4,}$/.test(value)) && !ADDRESS.test(value) && !/['’]s$|^\d{1,3}\D/.test(value)
        ? [{ value, start: index, end: index + value.length }]
        : [],
  );

function secretAt(text: string, start: number, before: string, hasPassword: boolean): Term | undefined {
  const rest = text.slice(start, start + 200);
  // "With password rummel,"
  const isWord =
    new RegExp(`${PASSWORD} $`, 'i').test(before) &&
    /^\p{Ll}{4,}(?=[,.;]|$)/u.test(rest) &&
    !isKnown(/^\p{L}+/u.exec(rest)?.[0] ?? '');
  const isNamed = isWord || NAMED.test(before);
  const isBeside = isNamed || BESIDE.test(before) || AS_PASSWORD.test(rest);
  // "Make it “House rules”" is about the title.
  const isQuoted = isBeside && SPEAKS.test(text) && /^["“„«'‘]/.test(rest);
  const quote = isQuoted ? quotesIn(rest)[0] : undefined;
  if (quote !== undefined) return { kind: 'secret', value: quote, start, end: start + quote.length + 2 };
  const [typed = ''] = /^\S+/.exec(rest) ?? [];
  // A stop ends the sentence, an exclamation mark may belong to the password.
  const value = typed.replace(/[.,;:?)]+$/, '');
  const after = text.slice(start + value.length);
  // A value is taken whole or not at all.
  // "Winter and then 2024 as password" isn't "2024".
  const isEnd = /\b(?:and|then|plus|or)\s+$/i.test(before);
  const isWhole = !(value === typed && goesOn(after)) && !isEnd;
  const phrase = /^[^,;.!?\n]*/.exec(rest)?.[0] ?? '';
  const term: Term = isWhole
    ? { kind: 'secret', value, start, end: start + value.length }
    : { kind: 'secret', value: '', start, end: start + phrase.length };
  const isMixed = hasMixedSigns(value);
  const isSigned = isMixed && value.length > 5 && /\d/.test(value) && /[!#$%*+=§?|;^~<>]/.test(value);
  const isAlone = ALONE_BEFORE.test(before) && ALONE_AFTER.test(after);
  if ((isMixed || /^\d{4,}$/.test(value)) && !ADDRESS.test(value)) {
    if (isSigned || isBeside || (isAlone && (isMixed || hasPassword))) return term;
    // "Password please, but a simple one. 1234"
    if (isAlone && new RegExp(PASSWORD, 'i').test(before)) return { ...term, isGuess: true };
  }
  // "The password is enough"
  const isSaying = /^\p{Ll}+$/u.test(value) && nlp(value).has('(#Adjective|#Adverb)');
  // "Password = name of my dog"
  const isDescribed = isKnown(value) && /^ \p{L}/u.test(after);
  if (!isNamed || isSaying || isDescribed || NO_VALUE.test(value)) return undefined;
  return term;
}
