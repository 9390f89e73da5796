import { PAUSE, STOP, meaningOf, wordsOf } from './words';
import type { Word } from './words';

/** How a clause hangs on what was said before it. */
export type Joint = 'next' | 'and' | 'or' | 'so' | 'when' | 'before' | 'after' | 'instead';

/** The part of a request that can hold one wish. */
export interface Clause {
  readonly joint: Joint;
  /** Whether a new sentence begins with it. */
  readonly opensSentence: boolean;
  /** Its words, after those that it leaves out because the clause before it had them: "make them small and (make) …". */
  readonly words: readonly Word[];
  readonly carried: number;
  /** The same in small letters. */
  readonly text: string;
  /** Whether the clause says that what it names isn't wanted. */
  readonly isUnneeded: boolean;
  /** Place of the clause's own text, without the words that it takes over from the one before. */
  readonly start: number;
  readonly end: number;
}

const JOINING = [
  ['and', 'and plus'],
  ['next', 'then but afterwards'],
  ['or', 'or nor'],
  ['so', 'because since'],
  ['when', 'if when whenever while'],
  ['before', 'before'],
  ['after', 'after once'],
] as const;
const JOINTS = new Map(JOINING.flatMap(([joint, words]) => words.split(' ').map((word) => [word, joint] as const)));

/** "So that …", "so I can …" gives a reason; "so big" doesn't. */
const REASON_STARTS = 'that i we nobody noone no people they it you everyone customers clients'.split(' ');

/** Verbs that one may say once for several things. */
const SHARED_VERBS = 'add change convert extract forbid keep make not redact remove replace rotate skip take turn want'
  .split(' ')
  .map(meaningOf);
const OTHER_VERBS =
  `archive black cover create explain flatten lock merge move name optimize print run save search shrink
  split tidy unlock sort use do`
    .split(/\s+/)
    .map(meaningOf);

const VERBS = [...SHARED_VERBS, ...OTHER_VERBS];

/** "The second step isn't needed", "it was the merging I didn't want". */
const UNNEEDED =
  /\b(?:not|isn['’]?t|aren['’]?t|no longer) (?:really )?(?:necessary|needed|required|wanted)\b|\bunnecessary\b|\bneither$|\b(?:can|may|should|must|has to) go$|\bwas a mistake$|\bwanted gone$|\bchanged my mind about\b|\b(?:did|do)(?:n['’]?t| not) (?:want|need|mean)$/;

export function clausesOf(text: string): Clause[] {
  const clauses: Clause[] = [];
  let words: Word[] = [];
  let joint: Joint = 'next';
  let opensSentence = true;
  const close = (next: Joint, isStop = false, isPause = false): void => {
    // "Shouldn't the merging come first?" and "no, the other way" deny nothing.
    if (/^(?:no|(?:should|would)n['’]?t) (?:the|it|this|that|we|they)$/i.test(`${words[0]?.text} ${words[1]?.text}`)) {
      words = words.slice(1);
    }
    const [first, last] = [words[0], words.at(-1)];
    if (first && last) {
      const before = clauses.at(-1);
      const carried = carriedInto(words, joint, before);
      const sentence = clauses.slice(clauses.findLastIndex((clause) => clause.opensSentence));
      const meant = isAboutLast(words)
        ? sentence.filter(saysMuch).flatMap(ownWordsOf)
        : before && ANOTHER_ONE.test(textOf(words))
          ? ownWordsOf(before)
              .filter(({ light }) => !light)
              .slice(-1)
          : [];
      const all = [...carried, ...words, ...meant];
      const text = textOf(all);
      const [start, end, isUnneeded] = [first.start, last.end, UNNEEDED.test(text)];
      clauses.push({ joint, opensSentence, words: all, carried: carried.length, text, isUnneeded, start, end });
      opensSentence = false;
    }
    // "And then, after that": the last joint says most, and a comma nothing.
    if (first || !isPause) joint = next;
    opensSentence ||= isStop;
    words = [];
  };

  const all = wordsOf(text);
  all.forEach((word, index) => {
    const next = all[index + 1]?.meaning ?? '';
    const plain = word.text.toLowerCase();
    const joining = JOINTS.get(plain);
    const isList = isNumber(all[index - 1]) && isNumber(all[index + 1]);
    if (isList && word.meaning !== STOP) words.push({ ...word, light: true });
    else if (word.meaning === STOP) close('next', true);
    else if (word.text === ':' && KEYS.includes(words.at(-1)?.meaning ?? '')) words.push({ ...word, meaning: ':' });
    else if (word.meaning === PAUSE) close('and', false, true);
    else if (plain === 'so' && REASON_STARTS.includes(next)) close('so');
    else if ((plain === 'instead' && next === 'of') || (plain === 'rather' && next === 'than')) close('instead');
    else if (plain === 'after' && ['that', 'this', 'make'].includes(next)) close('next');
    else if (beginsUnheard(words, joint, word, next)) {
      close('next');
      words.push(word);
    } else if (plain === 'but' && (next === 'page' || sparesSome(words, next))) words.push(word);
    else if (joining) {
      close(joining);
      if (plain === 'whenever') words.push(word);
    } else words.push(word);
  });
  close('next', true);
  return clauses;
}

/** After these a wish may be complete: "make them searchable merge them". */
const OBJECT =
  /^(?:them|it|these|those|everything|all|\d+|(?:file|doc|document|pdf|page|scan|image|photo|name|number|form)s?|searchable|smaller|together|off|out|left|right|down|upright|password)$/i;

/** Hurried people set no comma: "I have jpgs need one pdf", "don't compress just merge", "before merging remove page 1". */
function beginsUnheard(words: readonly Word[], joint: Joint, { text, meaning }: Word, next: string): boolean {
  const said = words.filter(({ light }) => !light);
  if (said.length === 0) return false;
  if (/^(?:just|only)$/i.test(text)) return said[0]?.meaning === 'not' && !/^(?:the|my|on|in|for|page)$/.test(next);
  const isDone = OBJECT.test(words.at(-1)?.text ?? '') && said.some((word) => VERBS.includes(word.meaning));
  if (
    isDone &&
    VERBS.includes(meaning) &&
    /^(?:the|them|it|my|all|a|an|our|everything|these|document|page)$/.test(next)
  )
    return true;
  if (['when', 'before', 'after', 'instead'].includes(joint))
    return (
      VERBS.includes(meaning) &&
      !/(?:ing|ed)$/i.test(text) &&
      !/^(?:to|i|we|you|they|it|and)$/i.test(words.at(-1)?.text ?? '')
    );
  return meaning === 'want' && /^(?:i|we|there|these|they|got|have)\b/i.test(textOf(words)) && said.length > 1;
}

/** "Everything but …", "take everything out but the logo". */
function sparesSome(words: readonly Word[], next: string): boolean {
  const isAll = ({ text }: Word): boolean => /^(?:everything|anything|all)$/i.test(text);
  const isGone = words.some(({ meaning }) => ['remove', 'take', 'throw', 'go'].includes(meaning));
  return (
    words.slice(-1).some((word) => isAll(word) || word.meaning === 'nobody') ||
    (next === 'the' && isGone && words.some(isAll))
  );
}

const ownWordsOf = ({ words, start, end }: Clause): Word[] =>
  words.filter((word) => word.start >= start && word.end <= end);

/** More than "no, wait". */
const saysMuch = ({ words }: Clause): boolean => words.some(({ light, meaning }) => !light && meaning !== 'not');

/** "Name: Letters" is one thing, and so are "pages 3, 4 and 6". */
const KEYS = ['name', 'title', 'author', 'subject', 'description', 'keyword'];
const isNumber = (word: Word | undefined): boolean => /^\d+$/.test(word?.text ?? '');

/** "Take the password off and add a new one." */
const ANOTHER_ONE = /\b(?:new|different|another|other|second) one$/;
const textOf = (words: readonly Word[]): string => words.map(({ text }) => text.toLowerCase()).join(' ');

/** "The first page is an advert. Throw it away": only the words before tell what goes. */
function isAboutLast(words: readonly Word[]): boolean {
  const said = words.filter(({ light }) => !light);
  const isGone = ({ meaning, text }: Word): boolean => GOING.includes(meaning) || GOING.includes(text.toLowerCase());
  return (
    said.length > 0 &&
    said.every(isGone) &&
    words.some(({ text }) => /^(?:it|them|they|th(?:at|is|ose|ese))$/i.test(text))
  );
}
const GOING = 'remove skip redact take want make cover mark throw gone go leave kick cut away out'.split(' ');

/** "No, page 3" is an answer, and "nothing" denies its own clause. */
const ANSWERS = /^(?:not?$|nothing\b)/;
/** "No password, just compress" and "I need PDFs, they are in Word" begin anew. */
const BEGINNINGS =
  /^(?:only|just|instead|please|can|could|what|why|how|which|nobody|no-one|noone|people|every(?:one|body)|any(?:one|body)|(?:it|they|these|those|that|i|we|you)(?:['’]\w+)?)$/i;

/** "Glue the rest together": whatever stands right before such a word is done to it. */
const DOING =
  /^(?!the|all|both|each|every|of|in|on|to|for|from|with|at|by|as)[a-z]+ (?:the|them|it|these|those|all|everything|my|our|each|every)\b/i;

/** "A logo is enough", "the rest stays", "some are photos". */
const NEW_SUBJECT =
  /^the (?:rest|others?|remaining)\b|^(?:some|most|others) (?:are|have)\b|\b(?:is|are|will|would) (?:enough|fine|ok|okay|do|suffice|better)$|\binstead$/;

/** "Make them small and searchable": a clause without a verb of its own begins as the one before it. */
function carriedInto(words: readonly Word[], joint: Joint, before: Clause | undefined): readonly Word[] {
  const goesOn = ['and', 'or'].includes(joint) && ['next', 'and', 'or'].includes(before?.joint ?? '');
  if (!before || !goesOn || ANSWERS.test(before.text) || BEGINNINGS.test(words[0]?.text ?? '')) return [];
  if (NEW_SUBJECT.test(textOf(words))) return [];
  const opening = words.find(({ light }) => !light);
  // "Merging" and "the merging" are things.
  const isVerb = VERBS.includes(opening?.meaning ?? '') || /^(?:also )?password (?:protect|lock)/.test(textOf(words));
  const hasVerb = (isVerb && !opening?.text.endsWith('ing')) || DOING.test(textOf(words));
  // "Don't merge or split": the verb is new, the "don't" isn't.
  const isShared = ({ light, meaning }: Word): boolean =>
    light || (hasVerb ? joint === 'or' && meaning === 'not' : SHARED_VERBS.includes(meaning));
  const end = before.words.findIndex((word) => !isShared(word));
  const shared = before.words.slice(0, end === -1 ? before.words.length : end);
  return shared.some(({ light }) => !light) ? shared : [];
}

/** Who removes the watermark wants none. */
const DENIALS = ['not', 'without', 'except', 'remove', 'skip', 'forbid'];

/** Whether a clause says that it does not want what it names from `position` on. */
export function isDenied(clause: Clause, position: number, named: readonly number[] = []): boolean {
  const { words, joint } = clause;
  if (joint === 'instead' || clause.isUnneeded) return true;
  const denial = words.findLastIndex((word, index) => index < position && DENIALS.includes(word.meaning));
  if (denial === -1 || named.includes(denial)) return false;
  // "I always forget to merge them."
  if (/\b(?:i|we) (?:\w+ )?forget\b/.test(clause.text)) return false;
  // "They are not upright" complains, "don't forget to merge" and "not only merge" insist.
  const around = [denial - 1, denial, denial + 1].map((at) => words[at]?.meaning ?? '').join(' ');
  return !/^(?:is|are|why) |^not skip | only$/.test(around);
}
