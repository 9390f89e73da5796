import { NUMBERS, ORDINALS } from './page-numbers';

const WORD = String.raw`[\p{L}\d][\p{L}\d-]*`;
/** "Tim, not Tom" */
const INSTEAD = new RegExp(String.raw`(?<right>${WORD}),? (?:and |but )?(?:not|instead of) (?<wrong>${WORD})`, 'iu');

/** What becomes of a value when a text only says what is wrong in it: "Livery 2025" by "it’s 2026 now". */
export function correctedBy(text: string, value: string): string | undefined {
  const { right = '', wrong = '' } = INSTEAD.exec(text)?.groups ?? {};
  const words = value.split(' ');
  if (words.length > 1 && words.includes(wrong)) return words.map((word) => (word === wrong ? right : word)).join(' ');
  const [number = '', ...others] = text.match(/\d+/g) ?? [];
  const [old = '', ...rest] = value.match(/\d+/g) ?? [];
  const isOne = others.length + rest.length === 0 && number.length > 1 && number.length === old.length;
  return isOne && number !== old ? value.replace(old, number) : undefined;
}

const NUMBER = String.raw`(?<![\p{L}\d])(?:\d{1,4}(?:st|nd|rd|th)?|${[...NUMBERS, ...ORDINALS].join('|')}|last)(?![\p{L}\d])`;
const LIST = String.raw`${NUMBER}(?:(?: ?[-–,&+] ?| to | and )${NUMBER})*`;
const MISTAKEN = 'sorry|oops|nope|no(?=,)|wait|mean|meant|actually|rather|correction|typo';
const OTHERS = 'no|i|hang|hold|on|make|that|it|its|it’s|should|be|the|please|pls';
/** "Page 2, sorry, I mean" before another one */
const TAKEN_BACK = new RegExp(
  String.raw`${LIST}(?: pages?)?\W+(?:(?:${OTHERS})\W+)*(?:${MISTAKEN})\W+(?:(?:${OTHERS}|${MISTAKEN})\W+)*(?:pages? )?(?=(?:(?:only|just) (?:pages? )?)?${NUMBER}(?! (?:too|also|as well)\b))`,
  'giu',
);
/** "No, page 4", "4 instead" */
export const isCorrection = (text: string): boolean =>
  new RegExp(String.raw`^\W*(?:(?:${OTHERS})\W+)*(?:${MISTAKEN})\b|\binstead\b`, 'i').test(text);

/** How people write who are in a hurry, and what they mean. */
const MEANT: readonly (readonly [RegExp, string])[] = [
  [/ (?:[-=]*>|→) /g, ' to '],
  [/\b(pass\w*|pwd?|pin|code)[:=](?=\S)/gi, '$1: '],
  [TAKEN_BACK, ''],
];
export const asMeant = (text: string): string => MEANT.reduce((all, [said, meant]) => all.replace(said, meant), text);
