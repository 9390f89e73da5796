import nlp from 'compromise';
import * as z from 'zod';
import type { EnglishWords } from './english-words';
import { spansOf } from './spans';
import type { Span } from './spans';
import { toldNames } from './told-names';

const NAME = "\\p{Lu}[\\p{L}'’-]+";
const INITIAL = '(?:\\p{Lu}\\.? )?';
const TITLES = 'Mr|Mrs|Ms|Miss|Mx|Dr|Prof|Professor|Sir|Nurse|Officer|Judge|Captain|Rev|Herr|Frau|Mme|Señora?|Sra?|Sig';
const LABELS = [
  ...['name', 'signed', 'signature', 'employee', 'patient', 'customer', 'client', 'attention', 'attn', 'contact'],
  ...['applicant', 'tenant', 'insured', 'beneficiary', 'dear', 'regards', 'sincerely'],
]
  // Every case is listed, since the flag “i” would also accept names in small letters.
  .flatMap((word) => [word, word.charAt(0).toUpperCase() + word.slice(1), word.toUpperCase()])
  .join('|');

const FORMS = [
  // “SMITH, JOHN A”
  /(?<!\p{L})\p{Lu}[\p{Lu}'-]{2,}, (?:\p{Lu}\.? )?\p{Lu}{3,}(?: \p{Lu}(?!\p{L}))?/gu,
  new RegExp(`(?<=(?<!\\p{L})(?:${TITLES})\\.? )${INITIAL}${NAME}(?: ${NAME})?`, 'gu'),
  new RegExp(
    `(?<=(?<!\\p{L})(?:${LABELS})(?: of \\p{Ll}+)?(?: ?[:,]| by:?)\\s{1,3})${NAME}(?:,? ${INITIAL}${NAME}){1,2}`,
    'gu',
  ),
];
/** Words that make a name that of a company, a school or another thing. */
const THINGS =
  /(?<!\p{L})(?:GmbH|AG|KG|Ltd|Limited|LLC|LLP|Inc|Corp|Company|Group|B\.?V|N\.?V|S\.?A|S\.?r\.?l|AB|University|College|School|Hospital|Bank|Hotel|Street|Road|Avenue|Airport|Foundation|Institute|Park|Beach|Island|Center|Centre)(?!\p{L})/u;

/** First names that are as often something else, above all at the beginning of a name of something. */
const AMBIGUOUS = new Set(
  `april art august austin bill brooklyn carol carolina charlotte chase chelsea china christian dakota dallas dawn dean drew
  faith florence frank georgia grace grant hope houston india israel jackson jordan joy june lincoln london madison major
  mark may page paris price rose savannah sterling summer sunny sydney victoria virginia washington will`.split(/\s+/),
);
const LEXICON = z.object({ one: z.object({ lexicon: z.record(z.string(), z.unknown()) }) });
const FIRST_NAMES = new Set(
  Object.entries(LEXICON.parse(nlp.model()).one.lexicon).flatMap(([word, tag]) =>
    /^(?:Female|Male|First)Name$/.test(String(tag)) && !AMBIGUOUS.has(word) ? [word] : [],
  ),
);
/** In capitals, shorter ones are marks of something. */
const SHORT_NAME = 9;
const WHOLE_NAME = new RegExp(
  `(?<!\\p{L})${NAME} ${INITIAL}(?:(?:van|von|de|der|den|da|di|la|le|al|bin|ter) )*${NAME}`,
  'gu',
);

const CAPITALIZED_WORDS =
  /(?<!\p{L})\p{Lu}[\p{L}'-]*\p{Ll}(?: (?:\p{Lu}\.|\p{Lu}[\p{L}'-]*\p{Ll}|van|von|de|der|den|da|di|la|al|bin)(?!\p{L}))+/gu;

/** Written like “JavaScript”, or what belongs to somebody. */
const PRODUCT = /(?<!^(?:Mc|Mac|De|Di|La|Le|Van|Fitz))(?<=\p{Ll})\p{Lu}|['’]s$/u;

const ENGLISH = /(?<!\p{L})(?:the|and|of)(?!\p{L})/iu;

const PEOPLE = z.array(z.object({ offset: z.object({ start: z.number(), length: z.number() }) }));

/** Persons by the words around them, by titles and by dictionaries; some are always missed. */
export function namesIn(text: string, words: EnglishWords): Span[] {
  // English writes “Boston, New York, and” and “Contact: Sales Team” as others write persons.
  const isEnglish = ENGLISH.test(text) && words.isEnglish(text);
  const isKnown = ({ from, to }: Span): boolean =>
    (text.slice(from, to).match(/[\p{L}'’]+/gu) ?? []).every((word) => words.knows(word));
  const told = toldNames(text).filter((span) => !isEnglish || !isKnown(span));
  const written = [...FORMS.flatMap((form) => spansOf(text, form)), ...told];
  const guessed = [...firstNamed(text), ...unknownNames(text, words), ...knownNames(text)];
  return [...written, ...guessed.filter((span) => !isThing(text, span))];
}

/** “Washington” is somebody, “Washington University” is not. */
const isThing = (text: string, { from, to }: Span): boolean =>
  THINGS.test(text.slice(from, to + 12).split('\n', 1)[0] ?? '');

function firstNamed(text: string): Span[] {
  return spansOf(text, WHOLE_NAME).filter(({ from, to }) => {
    const name = text.slice(from, to);
    const [first = ''] = name.split(/[\s-]/, 1);
    return FIRST_NAMES.has(first.toLowerCase()) && (/\p{Ll}/u.test(name) || name.length > SHORT_NAME);
  });
}

/** Two or more words that are written like names and that the language doesn't know. */
function unknownNames(text: string, words: EnglishWords): Span[] {
  if (!words.isEnglish(text)) return [];
  return spansOf(text, CAPITALIZED_WORDS).flatMap((run) => {
    const parts = spansOf(text.slice(run.from, run.to), /\S+/g).map(({ from, to }) => ({
      from: run.from + from,
      to: run.from + to,
      word: text.slice(run.from + from, run.from + to),
    }));
    // A usual word before the name, such as “Yesterday” at the beginning of a sentence, isn't part of it.
    const isName = ({ word }: { word: string }): boolean => !words.has(word) || FIRST_NAMES.has(word.toLowerCase());
    const name = parts.slice(parts.findIndex(isName), parts.findLastIndex(isName) + 1);
    const first = name[0];
    const last = name.at(-1);
    const isKnown = name.every(({ word }) => words.knows(word));
    if (!first || !last || first === last || isKnown || name.some(({ word }) => PRODUCT.test(word))) return [];
    return [{ from: first.from, to: last.to }];
  });
}

function knownNames(text: string): Span[] {
  return PEOPLE.parse(nlp(text).people().json({ offset: true })).flatMap(({ offset: { start, length } }) => {
    // What follows after a wide gap, in a form or a table, is something else.
    const [name = ''] = text.slice(start, start + length).split('\n', 1);
    const from = start + (/^[^\p{L}]*/u.exec(name)?.[0].length ?? 0);
    const to = start + name.replace(/(?:['’]s)?[^\p{L}]*$/u, '').length;
    const written = text.slice(from, to);
    return /^\p{Lu}.*\s\p{Lu}/u.test(written) && /\p{Ll}/u.test(written) ? [{ from, to }] : [];
  });
}

/** “Laurent”, “O’Brien”, “McDonald”, “Smith-Jones” */
const FAMILY_NAME = /^(?=.{4})\p{Lu}[\p{L}'’-]*\p{Ll}{2}$/u;
const TITLE = new RegExp(`^(?:${TITLES})\\.?$`, 'u');

/** The family names of these persons, which later stand alone; not those that are words as well. */
export function familyNames(text: string, names: readonly Span[], words: EnglishWords): string[] {
  const isEnglish = words.isEnglish(text);
  return names.flatMap(({ from, to }) => {
    const parts = text.slice(from, to).split(/[\s,]+/);
    const first = parts[0] ?? '';
    const last = parts.at(-1) ?? '';
    if (parts.length < 2 || !FAMILY_NAME.test(last) || isWordIn(text, last)) return [];
    // A wrong guess would black out a common word on every page.
    const isPerson =
      FIRST_NAMES.has(first.toLowerCase()) ||
      (isEnglish && (TITLE.test(first) || !words.has(first)) && !words.has(last));
    return isPerson ? [last] : [];
  });
}

/** Whether the text uses the name as a word: in small letters or with an article. */
export const isWordIn = (text: string, name: string): boolean =>
  new RegExp(
    `(?<![\\p{L}.@])(?:${name.toLowerCase()}|(?:[Tt]he|[Aa]n?|[Tt]his|[Ee]ach|[Yy]our) ${name})(?![\\p{L}@])`,
    'u',
  ).test(text);
