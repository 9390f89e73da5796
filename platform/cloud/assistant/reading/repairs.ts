import { QUOTED } from './quotes';

/** Words with which people take back what they have just written: "no wait", "sorry, I mean", "actually make that". */
const HESITATION = /(?:oh|ah|h+m+|uh+m*|um+|er+|well|ok|but|no|nah|nope|please)/.source;
const REGRET =
  /(?:wait|hold on|sorry|oops|actually|scratch (?:that|it)|forget (?:that|it)|never ?mind|i (?:mean|meant)|(?:or )?rather(?! than)|my mistake|on second thoughts?)/
    .source;
const GAP = /[\s,.;:!?…–-]{1,4}/.source;
const TURN = new RegExp(
  `(?:^|${GAP})(?:(?:${HESITATION}${GAP})*${REGRET}(?:${GAP}(?:${HESITATION}|${REGRET}))*|(?<=[,.;!–-] ?)(?:no|nah|nope)(?=,))(?=${GAP}|$)`,
  'gi',
);

/** Words that reject the message before, at the beginning of the next one: "no", "not that", "that's wrong". */
const REJECTING = `(?:${REGRET}|not(?: (?:that|this|it)\\b|(?=,))|(?:that['’]?s |that is )?(?:wrong\\b|not (?:it|right|what i (?:meant|wanted|said))\\b))`;
const OPENING = new RegExp(
  `^(?:(?:${HESITATION}${GAP})*${REJECTING}|(?:no|nah|nope)(?=,| undo))(?:${GAP}(?:${REJECTING}|${HESITATION}(?=,)))*(?:${GAP}|$)`,
  'i',
);
/** "Actually", "wait" and "sorry" alone reject nothing. */
const REJECTED = /\b(?:no|nah|nope|wrong|not|forget|scratch|never|meant?|rather|mistake|oops)\b/i;

/** A name, a word in capitals or a password: "Jane Roe", "DRAFT", "Elm-5". */
const NAME = /(?<=\S\s)(?=\S*[\d\p{Lu}])\p{L}[\p{L}\d]*(?:[-_!]+\w+|\d\S*|\b)(?: \p{Lu}\p{L}+)*/gu;
/** Values of one kind: a correction such as "sorry, page 3" replaces the last one of the same kind. */
const NUMBER = /\d{1,4}(?:st|nd|rd|th)?\b/.source;
const VALUES: readonly RegExp[] = [
  new RegExp(`(?:pages? )?${NUMBER}(?:(?:, ?| ?[-–] ?| (?:and|to) )${NUMBER})*(?! ?(?:%|°|deg|[km]b))`, 'gi'),
  /\b(?:first|second|third|last|front|cover)(?: page)?\b/gi,
  /\b(?:word|excel|powerpoint|jpe?gs?|pngs?|docx|xlsx|pptx)\b/gi,
  /\b(?:english|german|french|spanish|italian|portuguese|dutch|finnish|swedish|danish|norwegian)\b/gi,
  /\b(?:left|right|upside down|\d+ ?(?:°|deg\w*))/gi,
  /\b(?:names?|phone numbers?|e-?mail addresses|addresses|dates|ibans?|birthdays)\b/gi,
  new RegExp(QUOTED.source, 'gu'),
  NAME,
];
/** Words between a correction and its value: "no, make that DRAFT". */
const POINTER =
  /^(?:(?:make (?:it|that)|it['’]?s|that['’]?s|should be|change (?:it|that) to|the|to|to the|in|into|as|with|just|only)\s+)*/i;

const MORE = /^(?:also|and|first|then|before|plus)\b|\b(?:too|as well|first|also|before (?:that|this|it))\W*$/i;
/** Endings after which a new wish adds to the one before instead of replacing it. */
const GOES_ON = /\b(?:and|then|but|also|,\s*)$/i;

/** Nobody changes their mind more often in one message, and each time it is read again. */
const MAX_TURNS = 8;

/** Where the last wish of a text begins that asks for a step; none where it asks for nothing. */
type FindLast = (text: string) => number | undefined;

/**
 * A request as it was meant in the end: "delete page 2, sorry, page 3" wants page 3, "compress them. No wait, merge them"
 * one document, and "compress them, no wait, first rotate them" both.
 */
export function repaired(text: string, lastWishIn: FindLast): string {
  const opening = OPENING.exec(text)?.[0] ?? '';
  const wish = text.slice(opening.length);
  if (REJECTED.test(opening)) {
    if (/^(?:please )?(?:undo|revert|go back)\b/i.test(wish)) return wish;
    if (lastWishIn(wish) !== undefined) return `no, ${repaired(wish, lastWishIn)}`;
  }
  const turns = [...text.matchAll(TURN)].slice(0, MAX_TURNS);
  let meant = text.slice(0, turns[0]?.index);
  for (const [index, turn] of turns.entries()) {
    const rest = text.slice(turn.index + turn[0].length, turns[index + 1]?.index).replace(/^[\s,.;:!?…–-]+/, '');
    meant = repair(meant, turn[0], rest, lastWishIn);
  }
  return meant;
}

function repair(before: string, turn: string, rest: string, lastWishIn: FindLast): string {
  const last = lastWishIn(before);
  if (rest.trim() === '') return last !== undefined && /forget|never|scratch/i.test(turn) ? turn.trim() : before + turn;
  const wanted = rest.replace(POINTER, '');
  for (const kind of VALUES) {
    const value = [...`. ${wanted}`.matchAll(kind)].find(({ index }) => index === 2)?.[0];
    // "No wait, First …" names nobody.
    if (kind === NAME && lastWishIn(rest) !== undefined) continue;
    const old = value === undefined ? undefined : [...before.matchAll(kind)].at(-1);
    if (value === undefined || !old) continue;
    const left = before.slice(0, old.index);
    // "Not 2, I meant 4."
    if (/\bnot\s*$/i.test(left)) return wanted;
    return `${left}${value}${before.slice(old.index + old[0].length)}${wanted.slice(value.length)}`;
  }
  if (last === undefined || lastWishIn(rest) === undefined) return `${before}${turn} ${rest}`;
  if (/^(?:just|only)\b/i.test(rest)) return rest;
  return MORE.test(rest.split(/[.;]\s/, 1)[0] ?? '') || GOES_ON.test(before)
    ? `${before}. ${rest}`
    : `${before.slice(0, last)} ${rest}`;
}
