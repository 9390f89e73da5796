import type { Named } from './named';
import { dataIn } from './personal-data';

/** "The names can stay", "keep the city", "don't hide Maria", "they stand behind the word net" */
const SPARES =
  /\b(?:(?:stand|come|follow)s?(?: \w+)? (?:after|behind|beside|next to|below|under)|(?:that|this|it|one) stays|(?:they|these|those) stay|keep|spare|leave|(?:has|have|needs?|must|should|shall|may|can|to)(?: still)? (?:stay|remain|be (?:readable|visible|legible|seen))|needs? to (?:see|read|know)|not(?: be)? (?:black|hid|redact|cover)\w*(?: out)?)\b|\b(?:(?:do|does|is|are|must|should|need)n['’]?t|nothing(?: \w+)?)(?: be)? (?:black|hid|redact|cover)\w*(?: out)?/i;
const HIDES =
  /\b(?:black|hid|redact|remov|cover|bars?\b|gone\b|go\b|out\b|off\b|away\b|anonym|secret|un(?:read|recog|vis)|illeg|invisible|blank|disappear|n(?:o|ot|or|obody|either|othing)\b|just\b|only\b)|n['’]t\b/i;
/** "Except Dr. Weber", "but not ours" */
const EXCEPTS = /^\W*(?:but not|not the(?:ir)?|except|apart from|other than)\b/i;
const CLAUSE =
  /(?:[^.,;:!?\n]|[.,:](?=\S)|(?<=\b\p{L}{1,3})\.(?= \p{Lu}))+?(?=[.,;:!?\n](?:\s|$)|\s(?:but|and|except|because|so|apart from|other than)\s|$)/giu;
/** "Studio Lindner", or a reason: "we need the names" */
const GOES_ON = /^\W*(?:\p{Lu}|\d)[^ ]*(?: (?:\p{Lu}|\d)[^ ]*)*$|^\W*(?:so|because|since|as|we|i|I|they|he|she|it)\s/u;

type Span = Pick<Named, 'start' | 'end'>;

/** Where a text speaks of what shall stay readable. */
export function exceptionsIn(text: string): Span[] {
  const found: Span[] = [];
  let mood: 'hides' | 'spares' | undefined;
  for (const { 0: clause, index: start } of text.matchAll(CLAUSE)) {
    const span = { start, end: start + clause.length };
    if (EXCEPTS.test(clause)) mood = mood === 'hides' || start === 0 ? 'spares' : 'hides';
    else if (HIDES.test(clause.replace(SPARES, ''))) mood = 'hides';
    else if (SPARES.test(clause)) mood = 'spares';
    else if (mood === 'spares' && !GOES_ON.test(clause)) mood = undefined;
    if (mood === 'spares') found.push(span);
  }
  return found;
}

/** The text without these: blank, so that the rest keeps its place. */
export const withoutExceptions = (text: string): string =>
  exceptionsIn(text).reduce(
    (all, { start, end }) => all.slice(0, start) + ' '.repeat(end - start) + all.slice(end),
    text,
  );

/** Kinds of information that a text wants left readable as a whole: "the names can stay". */
export const sparedKindsIn = (text: string): string[] =>
  dataIn(text).flatMap((kind) =>
    exceptionsIn(text).some(({ start, end }) => start <= kind.start && end >= kind.end) ? kind.value.split(',') : [],
  );
