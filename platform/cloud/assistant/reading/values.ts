import nlp from 'compromise';
import { quotesIn } from './quotes';
import { isKnown } from './senses';
import type { Term, TermKind } from './terms';

/** Leads from a key to its value: "title: …", "the author should be …". */
const LINK = String.raw`(?:\s*[:=]\s*|\s+(?:(?:is|are|be|to|as|should be|must be|should say|will be|->)\s+)+)`;

/** Keys whose value goes on to the end of its phrase. */
const KEYS: readonly (readonly [TermKind, RegExp])[] = [
  [
    'title',
    new RegExp(
      String.raw`\b[Tt]itle(?: (?:of|for|on|in) [^.,;:]{1,40}?)?${LINK}|\b[Tt]itle \w+: |\btitle (?=\p{Lu})`,
      'gu',
    ),
  ],
  [
    'author',
    new RegExp(
      String.raw`\b[Aa]uthor(?: (?:of|for|on|in) [^.,;:]{1,40}?)?${LINK}|\b[Aa]uthor (?=\p{Lu})|\bwritten by (?!hand)`,
      'gu',
    ),
  ],
  ['subject', new RegExp(String.raw`\bsubject${LINK}`, 'gi')],
  ['keywords', new RegExp(String.raw`\b(?:keywords?|tags?)(?:${LINK}| (?=["“\p{L}\d]))`, 'giu')],
  ['description', new RegExp(String.raw`\bdescription${LINK}`, 'gi')],
  [
    'called',
    new RegExp(
      String.raw`\b(?:re)?name (?:(?:(?:the|this) )?workflow|it|this)(?! (?:after|by|with|like)\b)(?:${LINK}| )|\b(?:workflow|folder) name${LINK}|\brename${LINK}|\bcall (?:(?:the|this) workflow|it|this|that) |\bsave (?:it|this) as |\b(?:workflow|folder) (?:called|named) |\b(?:workflow|this|it) should be (?:called|named) `,
      'gi',
    ),
  ],
];

/** "Jane Roe as the author". */
const AS_KEY =
  /(?<=\b(?:put|set|make|add|use|with|show|enter|and) )([^.,;:\n]{2,60}?) (?:in )?as (?:the |an? )?(title|author|subject)\b/gi;

/** Politeness, and words that only point at the documents, end a value. */
const TAIL =
  /\s+(?:(?:please|pls|plz|instead|thanks|thank you|thx|now|too|as well|everywhere)|(?:on|for|in|of|to) (?:all|every|each|both|these|them|those|it|my)\b.*|(?:that|which|who) .*)$/i;

/** What a text gives by its key. A value reaches to the end of its phrase, or else it isn't taken. */
export function valuesIn(text: string, hasPassword: boolean): Term[] {
  const termAt = (kind: TermKind, value: string, start: number): Term[] =>
    // "My name as the author" doesn't tell it.
    value === '' || /^(?:my|our|his|her|their|the|an?) (?:own |full )?name$/i.test(value)
      ? []
      : [{ kind, value: quotesIn(value)[0] ?? value, start, end: start + value.length }];
  return [
    ...secretsIn(text, hasPassword),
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
}

/** Up to a comma, a stop, or an "and" that begins something else. */
function phraseAt(text: string, start: number, isList: boolean): string {
  const rest = text.slice(start, start + 300);
  const quote = /^["“„«'‘][^"“”„«»\n]+?["”“»'’](?![\p{L}])/u.exec(rest)?.[0];
  if (quote) return quote;
  const stops = rest.matchAll(
    /[,;\n]|(?<!\b\p{Lu}\p{Ll}{0,2})[.!?](?=\s|$)|\s(?:not|instead of)\s|\s(?:and|then|but|so|oh)\s+(?:the |an? |also |then |please )?(\S+)|$/gu,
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

const PASSWORD = String.raw`\b(?:pass?(?:word|code|phrase|wort)s?|pwd?|pin|code)\b`;
/** Where a password may stand. Without "is" or ":" it has to look like one. */
const SURE = new RegExp(String.raw`${PASSWORD}(?: [\w'’]+){0,6}?${LINK}`, 'gi');
/** "Not Elm, it's elm" */
const CORRECTED = new RegExp(
  String.raw`(?<=${PASSWORD}[^.\n]{0,40}(?:\bnot|\bwrong|n['’]?t)\b[^.\n]{0,40})(?:\bit['’]?s |\bit is |\bbut )(?!wrong|not)`,
  'gi',
);
const LIKELY = [
  // "The password is the same for all: Elm#4"
  new RegExp(String.raw`${PASSWORD}(?:(?!\b(?:title|author|subject|keywords?|name)\b)[^.,;:!?\n]){1,50}: `, 'gi'),
  new RegExp(String.raw`${PASSWORD}(?:\s*[,–-])?\s+(?:by |with )?\(?(?=[^\s(])`, 'gi'),
  /\b(?:lock|protect|encrypt|unlock|open|secure)\w*(?: [\w'’]+){0,5} +(?:with|using|by) +/gi,
  new RegExp(
    String.raw`(?<=${PASSWORD}[^\n]{0,80})(?:\bit['’]?s |\bit is |\bit: |\(|\b(?:take|use|like|make it|said|says|wants) )`,
    'gi',
  ),
  /\b(?:lock|protect|encrypt) (?:it |them )?\(?/gi,
  // "Can you lock it? Elm#4"
  new RegExp(String.raw`(?<=(?:${PASSWORD}|\b(?:lock|protect|encrypt))[^\n]{0,80}[.?!:,;–-]\s)(?=\S+$)`, 'gi'),
  new RegExp(String.raw`\b(?:use|with|take) (?=\S+ as (?:the |an? |their )?${PASSWORD})`, 'gi'),
];
/** What follows "the password is" and "the author is" without being it. */
const NO_VALUE =
  /^(?:not|no|needed|required|necessary|wrong|missing|gone|lost|forgotten|unknown|different|secret|always|still|also|too|in|on|at|there|set|removed|already|protected|annoying|asked|correct|right|ok|okay|fine|for|it|them|all|be|add|put|open|easy|weak|short|long|old|off|out|away|please|and|or)$/i;
/** These point at a password instead of naming it. */
const POINTER = /^(?:the|a|an|my|our|your|their|his|her|same|this|that|some|something|whatever|usual)$/i;
const PHRASE_ENDS =
  /^(?:\s*$|\s*[,;()–-]|\s*\n|\s+(?:and|then|but|so|or|please|pls|plz|thanks|thank|thx|too|for|on|to|when|before|after|also|as|oh)\b)/u;

const ANY_PASSWORD = new RegExp(PASSWORD, 'i');
const MIXED =
  /(?<!\S)(?=\S*\p{L})(?=\S*(?:\d|[!#$%&*_+=§@?]\S))(?!\S*[./@]\p{L})[^\s,;:()]{5,}(?<![.!?])(?=[.!?]*(?:\s|$))/gu;

/** "P@ss word!" and "Tiger and 3 numbers" may be one password. */
function goesOn(rest: string): boolean {
  const next = /^\s+(?:and )?([^\s.,;!?()]+)/.exec(rest)?.[1];
  return next !== undefined && !isKnown(next);
}
/** "Hallo, but with a small h" */
const isOtherwise = (value: string, text: string): boolean =>
  [...text.matchAll(/\b(?:(capital|upper ?case)|small|lower ?case) (\p{L})\b/giu)].some(
    ([, upper, letter = '']) => !value.includes(upper ? letter.toUpperCase() : letter.toLowerCase()),
  );

/** Passwords as they were typed; "" where a text speaks of one without saying clearly which. */
function secretsIn(text: string, hasPassword: boolean): Term[] {
  const read = (says: RegExp, isSure: boolean): Term[] =>
    [...text.matchAll(says)].flatMap((match): Term[] => {
      const start = match.index + match[0].length;
      const rest = text.slice(start, start + 200);
      const quote = /^["“„«'‘]/.test(rest) ? quotesIn(rest)[0] : undefined;
      if (quote !== undefined) return [{ kind: 'secret', value: quote, start, end: start + quote.length + 2 }];
      const [typed = ''] = /^\S+/.exec(rest) ?? [];
      // A stop ends the sentence, an exclamation mark may belong to the password.
      const value = typed.replace(/[.,;:?)]+$/, '');
      const isMixed = /\p{L}/u.test(value) && /\d|[!#$%&*_+=§@]./.test(value);
      const looksSecret = isMixed || /^\d{4,}$/.test(value) || /\p{Ll}\p{Lu}/u.test(value);
      // "The password is enough"
      const isSaying = /^\p{Ll}+$/u.test(value) && nlp(value).has('(#Adjective|#Adverb)');
      if (value === '' || isSaying || NO_VALUE.test(value) || !(isSure || looksSecret)) return [];
      const ends = isMixed || value !== typed || PHRASE_ENDS.test(rest.slice(typed.length));
      if (ends && !POINTER.test(value)) {
        const isGuess = (value === typed && goesOn(rest.slice(typed.length))) || isOtherwise(value, text);
        return [{ kind: 'secret', value, start, end: start + value.length, isGuess }];
      }
      if (!isSure) return [];
      const phrase = /^[^,;.!?\n]*/.exec(rest)?.[0] ?? '';
      return [{ kind: 'secret', value: '', start, end: start + phrase.length }];
    });
  const found = [
    ...LIKELY.slice(0, 1).flatMap((says) => read(says, false)),
    ...read(CORRECTED, true),
    ...read(SURE, true),
    ...LIKELY.slice(1).flatMap((says) => read(says, false)),
    ...(hasPassword ? read(/\b(?:take|use|make it|rather) /gi, false).map((term) => ({ ...term, isGuess: true })) : []),
  ];
  // "Password for me Elm#4", or "sorry, it's Elm#5" where a step has one: nothing else looks like a password.
  const mixed = (hasPassword || ANY_PASSWORD.test(text)) && found.length === 0 ? [...text.matchAll(MIXED)] : [];
  const [only] = mixed;
  return only && mixed.length === 1
    ? [{ kind: 'secret', value: only[0], start: only.index, end: only.index + only[0].length, isGuess: true }]
    : found;
}

const ANNOUNCED =
  /\b(?:the )?(?:words?|terms?|phrases?|names?|mentions? of|references? to) (?!(?:files?|documents?|docs?|of|on|in|from|at|to|is|are|and|or|should|must|that|which|for|out|it|with|not|can|everywhere|anywhere|letters?|format|too|also|please|pls|plz|thanks|instead|now|so|because|but)\b)/gi;
const CAPITAL = String.raw`\p{Lu}[\p{L}\d'’-]*`;
/** "Lindenallee 14" is one as well. */
const CAPITALS = `${CAPITAL}(?: (?:(?:and|&) )?${CAPITAL})*(?: \\d{1,4}\\p{L}?(?![\\p{L}\\d]))?`;
const HONORIFIC = String.raw`(?:(?:Mrs?|Ms|Dr|Prof|Fam|Family|Herr|Frau)\b\.? )*`;
/** "From the Berger contract" tells where. */
const NAMES = new RegExp(
  `(?<![^\\s(])(?<!\\b(?:from|in|on|for|to|at) (?:(?:the|my|our|these|those|their) )?)${HONORIFIC}(?<name>${CAPITALS})`,
  'gu',
);
const SMALL =
  /^[\p{Ll}\d-]+(?=$|[.,;!?]| (?:and|or|everywhere|anywhere|in|on|from|out|then|please|must|should|wherever|appears?|has)\b)/u;

/** "The word Falcon", "Anna Berg": what can be searched for. Small letters make a word only where one was announced. */
export function namesIn(text: string): Term[] {
  const termAt = (kind: TermKind, value: string, start: number): Term => ({
    kind,
    value: value.replaceAll(' and ', ','),
    start,
    end: start + value.length,
  });
  const announced = [...text.matchAll(ANNOUNCED)].flatMap(({ 0: lead, index }) => {
    const start =
      index + lead.length + (new RegExp(`^${HONORIFIC}`).exec(text.slice(index + lead.length))?.[0].length ?? 0);
    const rest = text.slice(start, start + 200);
    const small = /name/i.test(lead) ? undefined : SMALL.exec(rest)?.[0];
    const value = new RegExp(`^${CAPITALS}`, 'u').exec(rest)?.[0] ?? small;
    return value ? termAt('words', value, start) : [];
  });
  const names = [...text.matchAll(NAMES)].flatMap(({ 0: all, groups, index }) => {
    const value = groups?.['name'] ?? '';
    const words = value.replace(/ \d+\p{L}?$/u, '').split(/ (?:(?:and|&) )?/);
    const owner = /['’]s$/.exec(value);
    // "Maria's address" can't be told from others.
    if (owner)
      return { ...termAt('name', value.slice(0, owner.index), index + all.length - value.length), isGuess: true };
    const opens = /(?:^|[.!?\n]\s*)$/.test(text.slice(0, index));
    // "Redact Anna Berg", but "Anna Berg, Per Berg"
    const first = words.findIndex((word) => !isKnown(word));
    const isGuess = !opens && first > 0 && !words.slice(first).some(isKnown);
    if (isGuess) return { ...termAt('name', value, index + all.length - value.length), isGuess };
    const isOpening = opens && first === 0 && words.length === 1 && value === all;
    // "Only the Ltd" is no name by itself.
    if (/^(?:Ltd|GmbH|AG|Inc|KG|Co|Group|Holding|SE|LLC)$/.test(value)) return [];
    if (first === -1 || isOpening || words.slice(first).some(isKnown)) return [];
    const start = all.length - value.length + value.indexOf(words[first] ?? '');
    return termAt('name', all.slice(start), index + start);
  });
  return [...announced, ...names];
}
