import nlp from 'compromise';
import { quotesIn } from './quotes';
import { NO_VALUE, secretsIn } from './secrets';
import { isEveryday as isKnown } from '../meaning/everyday';
import type { Term, TermKind } from './terms';

/** Leads from a key to its value: "title: …", "the author should be …". */
const LINK = String.raw`(?:\s*[:=→]\s*|\s+(?:(?:is|are|be|to|as|of|now|should|must|shall|will|has to|ought to|reads?|says?|carry|carries|->)\s+)+)`;

/** Keys whose value goes on to the end of its phrase. */
const KEYS: readonly (readonly [TermKind, RegExp])[] = [
  [
    'title',
    new RegExp(
      String.raw`\b[Tt]itle(?: (?:of|for|on|in) [^.,;:]{1,40}?)?${LINK}|\b[Tt]itle \w+: |\b[Tt]itle (?=[\p{Lu}"“„«'‘])`,
      'gu',
    ),
  ],
  [
    'author',
    new RegExp(
      String.raw`\b[Aa]uthor(?: (?:of|for|on|in) [^.,;:]{1,40}?)?${LINK}|\b[Aa]uthor (?=[\p{Lu}"“„«'‘])|\bas (?:the )?author, (?=\p{Lu})|\bwritten by (?!hand)`,
      'gu',
    ),
  ],
  ['subject', new RegExp(String.raw`\bsubject${LINK}`, 'gi')],
  ['keywords', new RegExp(String.raw`\b(?:keywords?|tags?)(?:${LINK}| (?=["“\p{L}\d]))`, 'giu')],
  [
    'called',
    new RegExp(
      String.raw`\b(?:re)?name (?:(?:(?:the|this) )?workflow|it|this)(?! (?:after|by|with|like)\b)(?:${LINK}| )|\b(?:workflow|folder) name${LINK}|\brename${LINK}|\bcall (?:(?:the|this) workflow|it|this|that) |\bsave (?:it|this) as |\b(?:workflow|folder) (?:called|named) |\b(?:workflow|this|it) should be (?:called|named) `,
      'gi',
    ),
  ],
];

/** "Jane Roe as the author", behind the nearest verb. */
const AS_KEY =
  /(?<=\b(?:put|set|make|add|use|with|show|enter|and) )((?:(?!\b(?:put|set|make|add|use|show|enter) )[^.,;:\n]){2,60}?) (?:in )?as (?:the |an? )?(title|author|subject)\b/gi;

/** Politeness, and words that only point at the documents, end a value. */
const TAIL =
  /\s+(?:(?:please|pls|plz|instead|thanks|thank you|thx|now|too|as well|everywhere)|(?:on|for|in|into|of|to) (?:all|every|each|both|these|them|those|it|my|the (?:files?|properties|documents?|info))\b.*|(?:that(?:['’]?s)?|which|who) .*)$/i;

/** What a text gives by its key. A value reaches to the end of its phrase, or else it isn't taken. */
export function valuesIn(text: string, hasPassword: boolean, wantsPassword: boolean): Term[] {
  const termAt = (kind: TermKind, value: string, start: number): Term[] =>
    // "My name as the author" doesn't tell it.
    value === '' ||
    /^(?:it|they|i|we|that|this|he|she) /i.test(value) ||
    /^(?:my|our|his|her|their|the|an?) (?:own |full )?name$/i.test(value)
      ? []
      : [{ kind, value: quotesIn(value)[0] ?? value, start, end: start + value.length }];
  const values = [
    ...[...text.matchAll(AS_KEY)].flatMap(({ 1: value = '', 2: key = '', index }) =>
      termAt(key.toLowerCase() as TermKind, value, index),
    ),
    ...KEYS.flatMap(([kind, key]) =>
      [...text.matchAll(key)].flatMap(({ 0: all, index }) => {
        const start = index + all.length;
        return termAt(kind, phraseAt(text, start, kind === 'keywords'), start);
      }),
    ),
  ];
  // The title "Highway Code" speaks of no password.
  const rest = values.reduce(
    (left, { start, end }) => left.slice(0, start) + ' '.repeat(end - start) + left.slice(end),
    text,
  );
  return [...secretsIn(rest, hasPassword, wantsPassword), ...values];
}

/** Up to a comma, a stop, or an "and" that begins something else. */
function phraseAt(text: string, start: number, isList: boolean): string {
  const rest = text.slice(start, start + 300);
  const quote = /^["“„«'‘][^"“”„«»\n]+?["”“»'’](?![\p{L}])/u.exec(rest)?.[0];
  if (quote) return quote;
  const stops = rest.matchAll(
    /[,;\n]|\s[/|]\s|(?<!\b\p{Lu}\p{Ll}{0,2})[.!?](?=\s|$)|\s(?:not|instead of)\s|\s(?:and|then|but|so|oh)\s+(?:the |an? |also |then |please )?(\S+)|$/gu,
  );
  let end = rest.length;
  for (const { 0: stop, 1: next, index } of stops) {
    if ((isList && stop === ',') || (next && !isVerb(next))) continue;
    end = index;
    break;
  }
  const value = rest.slice(0, end).replace(TAIL, '').replace(TAIL, '').trimEnd();
  return NO_VALUE.test(value) ? '' : value;
}

/** "Report and merge" goes on with a wish, "Hollis and Crane" with the name. */
const isVerb = (word: string): boolean => /^\p{Ll}/u.test(word) && isKnown(word.replace(/\W+$/, ''));

const ANNOUNCED =
  /\b(?:the )?(?:words?|terms?|phrases?|names?|mentions? of|references? to) (?!(?:files?|documents?|docs?|of|on|in|from|at|to|is|are|and|or|should|must|that|which|for|out|it|with|not|can|everywhere|anywhere|letters?|format|too|also|please|pls|plz|thanks|instead|now|so|because|but)\b)/gi;
const CAPITAL = String.raw`\p{Lu}(?:[\p{L}\d'’-]|\.(?=\d))*`;
/** "De Kat" and "J. P. Morrow" are one word of a name. */
const NAME = String.raw`(?:(?:de|del|della|den|der|di|du|la|le|van|von|zu|\p{Lu}\.) )*${CAPITAL}`;
const isEveryday = (word: string): boolean => isKnown(word.replace(/^(?:\p{Lu}\. )+/u, ''));
/** "Lindenallee 14" is one as well. */
const CAPITALS = `${NAME}(?: (?:& )?${NAME})*(?: \\d{1,4}\\p{L}?(?![\\p{L}\\d]))?`;
const HONORIFIC = String.raw`(?:(?:Mrs?|Ms|Dr|Prof|Fam|Family|Herr|Frau)\b\.? )*`;
const NAMES = new RegExp(`(?<![^\\s(])${HONORIFIC}(?<name>${CAPITALS})`, 'gu');
/** "From the Berger contract" tells where, "to Anna Berg" whom. */
const PLACE = /\b(?:from|in|on|for|to|at) (?:(the|my|our|these|those|their) )?$/;
/** "Mrs schulz" */
const TITLED = /\b(?:mrs?|ms|miss|dr|prof|herr|frau)\b\.? ([\p{L}'’-]{3,})/giu;
const NUMBERED =
  /(?<![\w.-])(?:\+|\b[A-Z]{2})?\d(?:[ /()-]?\d){6,}\b|\b\d{1,2}[./]\d{1,2}[./]\d{2,4}\b|\b[\w.-]+@[\w-]+\.[\w.]*\w|(?<=\b(?:nr|no|number)\.? )\d{5,}\b|(?:€|\$|£) ?\d[\d.,]*\d|\b\d[\d.,]* ?(?:€|\$|£|eur\b|usd\b|chf\b)/gi;
/** "The words confidential and internal" */
const SMALL =
  /^[\p{Ll}\d-]+(?:(?:, (?:and )?| and | or | & )[\p{Ll}\d-]+)*(?=$|[.,;!?]| (?:everywhere|anywhere|in|on|from|out|then|please|must|should|wherever|appears?|has)\b)/u;

/** "The word Falcon", "Anna Berg": what can be searched for. Small letters make a word only where one was announced. */
export function namesIn(text: string): Term[] {
  // "Mrs" and "the word" belong to what they announce.
  const termAt = (kind: TermKind, value: string, start: number, from = start): Term => ({
    kind,
    value,
    start: from,
    end: start + value.length,
  });
  const announced = [...text.matchAll(ANNOUNCED)].flatMap(({ 0: lead, index }) => {
    const start =
      index + lead.length + (new RegExp(`^${HONORIFIC}`).exec(text.slice(index + lead.length))?.[0].length ?? 0);
    const rest = text.slice(start, start + 200);
    const small = /name/i.test(lead) ? undefined : SMALL.exec(rest)?.[0];
    const value = new RegExp(`^${CAPITALS}`, 'u').exec(rest)?.[0] ?? small;
    if (!value) return [];
    const term = termAt('words', value, start, index);
    return value === small ? { ...term, value: value.split(/, (?:and )?| and | or | & /).join(',') } : term;
  });
  const names = [...text.matchAll(NAMES)].flatMap(({ 0: all, groups, index }) => {
    const value = groups?.['name'] ?? '';
    const words = value.match(new RegExp(NAME, 'gu')) ?? [];
    const place = all === value ? PLACE.exec(text.slice(0, index)) : null;
    if (place && (place[1] || words.length === 1)) return [];
    const owner = /['’]s$/.exec(value);
    // "Maria's address" can't be told from others.
    if (owner)
      return { ...termAt('name', value.slice(0, owner.index), index + all.length - value.length), isGuess: true };
    const opens = /(?:^|[.!?\n]\s*)$/.test(text.slice(0, index));
    const isOpening =
      opens &&
      words.length === 1 &&
      value === all &&
      !/^ (?:not|instead|too|also|and|is still|was still)\b/.test(text.slice(index + all.length));
    // "Only the Ltd" is no name by itself.
    if (isOpening || /^(?:Ltd|GmbH|AG|Inc|KG|Co|Group|Holding|SE|LLC)$/.test(value)) return [];
    // "Redact Anna Berg", but "Rose Berg, Per Berg"
    const own = opens && isEveryday(words[0] ?? '') && !nlp(value).has('^#Noun') ? words.slice(1) : words;
    if (own.every(isEveryday)) return [];
    const start = all.length - value.length + value.indexOf(own[0] ?? '');
    // "J. Morrow" may stand in full elsewhere.
    const isGuess = own.some((word) => isEveryday(word) || /^\p{Lu}\. /u.test(word));
    return { ...termAt('name', all.slice(start), index + start), isGuess };
  });
  const titled = [...text.matchAll(TITLED)].flatMap(({ 0: all, 1: name = '', index }) => {
    const start = index + all.length - name.length;
    const whole = new RegExp(`^${CAPITALS}`, 'u').exec(text.slice(start))?.[0] ?? name;
    return (isKnown(name) && /^\p{Ll}/u.test(name)) || /['’]s$/.test(whole) ? [] : termAt('name', whole, start, index);
  });
  // "Chip nr 2760981", "the 8.500 €"
  const numbers = [...text.matchAll(NUMBERED)].map(({ 0: value, index }) => termAt('name', value, index));
  return [...announced, ...titled, ...names, ...numbers];
}
