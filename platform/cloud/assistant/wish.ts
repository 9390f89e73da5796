import { isTakenOut, rowsCalledIn } from './called-steps';
import { COMMANDS } from './commands';
import type { Command } from './commands';
import { IMPOSSIBLE, ONE_BY_NAME } from './impossible';
import { FROM_WHAT, QUESTIONS } from './questions';
import type { QuestionRow } from './questions';
import { clausesOf, isDenied } from './reading/clauses';
import type { Clause } from './reading/clauses';
import { conversionsIn } from './reading/conversions';
import { formatsIn } from './reading/formats';
import { sparesPersonalData } from './reading/personal-data';
import { PhraseBook } from './reading/phrases';
import { meaningOf } from './reading/words';
import type { Word } from './reading/words';
import { isDone, isLeftAlone, isStatement, isTold } from './reading/telling';
import { STEP_ROWS, rowOf } from './steps';
import type { StepRow, Values } from './steps';

interface StepMeaning {
  readonly kind: 'step';
  readonly row: StepRow;
}

type Meaning =
  | StepMeaning
  | { readonly kind: 'command'; readonly command: Command }
  | { readonly kind: 'question'; readonly question: QuestionRow }
  | { readonly kind: 'impossible'; readonly deed: string }
  /** Somebody asks what a step does. */
  | { readonly kind: 'definition'; readonly row: StepRow };

interface Place {
  readonly clause: Clause;
  /** Position of the first word that names it in the clause. */
  readonly position: number;
  /** Where all the words stand that named it. */
  readonly at: readonly number[];
  /** Whether it is named as unwanted. */
  readonly denied: boolean;
  /** Only the step's name stands there, without a wish. */
  readonly isName?: boolean | undefined;
  /** Something is wrong that the step would mend. */
  readonly isComplaint?: boolean;
  /** Settings that are clear already. */
  readonly values?: Values;
}

type Mention = Meaning & Place;

interface Passage {
  /** All that the request says about it, settings included, and where that stands. */
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

/** One thing that a request asks for. */
export type Intent = Mention & Passage;
export type StepIntent = StepMeaning & Place & Passage;

export interface Wish {
  readonly clauses: readonly Clause[];
  /** "Don't delete page 3." */
  readonly spared: readonly Clause[];
  /** In the order of the words. */
  readonly intents: readonly Intent[];
}

type Entry = readonly [meaning: Meaning & Pick<Place, 'isComplaint' | 'isName'>, says: string | undefined];

const BOOK = new PhraseBook([
  ...STEP_ROWS.flatMap((row): Entry[] => [
    [{ kind: 'step', row }, row.says],
    [{ kind: 'step', row, isName: true }, row.mentions ?? row.called],
    [{ kind: 'step', row, isComplaint: true }, row.complaints],
  ]),
  ...Object.entries(IMPOSSIBLE).map(([deed, says]): Entry => [{ kind: 'impossible', deed }, says]),
  ...Object.entries(COMMANDS).map(([command, says]): Entry => [{ kind: 'command', command: command as Command }, says]),
  ...QUESTIONS.map((question): Entry => [{ kind: 'question', question }, question.says]),
]);

const NAMING: readonly Command[] = ['name', 'describe', 'results-folder'];

export function readWish(text: string): Wish {
  const all = clausesOf(text);
  const clauses = all.filter((clause) => !isLeftAlone(clause));
  const spared = all.filter((clause) => SPARING.test(clause.text));
  // A word that has named a wish can't deny another one, as "delete" in "delete page 2 and smaller".
  const claimed = new Set<number>();
  const mentionsOf = clauses.map((clause) => {
    const mentions = mentionsIn(clause, claimed);
    for (const { denied, at } of mentions)
      if (!denied) for (const position of at) claimed.add(clause.words[position]?.start ?? -1);
    return mentions;
  });
  const found = withQuestions(mentionsOf, text).flat();
  // "No" beside anything else says little; "nah, don't" says nothing else.
  const isWhole = clauses.length === 1 || clauses.every(({ words }) => words.every(({ meaning }) => meaning === 'not'));
  const said = withoutDoubts(withoutAdjectives(found), isWhole);
  const mentions = [...said, ...conversionMentions(clauses, said, claimed)].map((mention): Mention => {
    // "Take pages 1 to 3 out and make a new file from them" keeps them.
    const isKept = mention.kind === 'step' && mention.row.id === 'delete-pages' && INTO_A_FILE.test(text);
    return isKept ? { ...mention, row: rowOf('split-pdf') ?? mention.row } : mention;
  });
  const meant = mentions
    .filter((mention) => !isRetracted(mention, clauses))
    .sort((a, b) => a.clause.start - b.clause.start || a.position - b.position);
  return { clauses, spared, intents: joinEchoes(shareOut(meant, text)) };
}

/** Where a command is given and not refused. */
export const commandIn = (intents: readonly Intent[], command: Command): Intent | undefined =>
  intents.find((intent) => intent.kind === 'command' && intent.command === command && !intent.denied);

const INTO_A_FILE = /\b(?:take|pull|cut)\b.*\b(?:new|separate|own) (?:file|document|pdf)\b/i;

/** "Add a password … hmm, forget the password": the later word counts. */
const isRetracted = (mention: Mention, clauses: readonly Clause[]): boolean =>
  mention.kind === 'step' &&
  !mention.denied &&
  clauses.some(
    (later) => later.start > mention.clause.start && isTakenOut(later) && rowsCalledIn(later).includes(mention.row.id),
  );

/** What names something that shall stay as it is. */
export const SPARING =
  /^(?:no )?(?:please )?(?:keep|leave|not|(?:do not|don['’]?t|never) \w+)\b(?! (?:only|just|out)\b)/;

/** Where the last wish begins that a text has for a step. */
export function lastWishIn(text: string): number | undefined {
  const { intents } = readWish(text);
  const last = intents.findLast(
    (intent) => intent.kind === 'step' && !intent.denied && !(intent.isName && intent.row.topic),
  );
  return intents.find(({ clause }) => clause === last?.clause)?.start;
}

/** Parts of a text that ask for something and that no wish was read from. */
export function unreadIn(text: string): Clause[] {
  const clauses = clausesOf(text);
  const { intents } = readWish(text);
  const isRead = (clause: Clause): boolean =>
    intents.some((intent) => intent.clause.start === clause.start) ||
    // "Password is the same for all", "and no password" belong to another wish.
    BOOK.find(clause.words).some(({ owner }) => owner.isName) ||
    (isTakenOut(clause) && rowsCalledIn(clause).length > 0);
  const saysLittle = ({ light, meaning }: Word): boolean => light || ['not', 'want', 'tidy', '#'].includes(meaning);
  // "They are blurry and too big" complains twice.
  const isComplaint = (clause: Clause, next?: Clause): boolean =>
    next?.joint === 'and' &&
    !isStatement(next) &&
    intents.some((intent) => intent.isComplaint && intent.clause.start === next.start);
  const isOpen = (clause: Clause, index: number): boolean =>
    ['next', 'and'].includes(clause.joint) &&
    // "Right before it makes the pictures": the "right" asks for nothing.
    !['before', 'after'].includes(clauses[index + 1]?.joint ?? '') &&
    !clause.words.slice(clause.carried).every(saysLittle) &&
    !/\b(?:care|matter|mind|wrong|hurry|urgent|asap|hope|luck|advance)\b/.test(clause.text) &&
    (isComplaint(clause, clauses[index + 1]) ||
      ![isTold, isLeftAlone, isStatement].some((asksNothing) => asksNothing(clause))) &&
    !sparesPersonalData(clause.text) &&
    !isRead(clause);
  return clauses.filter(isOpen).slice(0, 3);
}

/** "I'm sending them to a customer" and "they may fill in the form" tell something, and ask for nothing. */
const isAsked = ({ words, carried, text }: Clause, at: number): boolean =>
  at >= carried &&
  !/ing$/i.test(words[at]?.text ?? '') &&
  !/^(?:they(?! (?:are|have|look)\b)|people|everyone|anyone|clients|customers)\b/.test(text);

/** "Is it running?" asks for nothing to be done, "can you run it?" and "is there a way to run it?" do. */
export const ONLY_ASKS =
  /^(?:and |but |so )?(?:(?:is|are|was|were|did|does|has|will)\b(?! (?:there (?:a|any) way|it possible|you able))|(?:do|have) (?:i|you|we|they|my|the)\b(?! \w+ing\b)|what(?:['’]?s| is| are| does| do)\b)/;
const ASKS = /^(?:and |but |so )?(?:why|where|who|how|which|what|whats|can (?:it|this|they|i|we))\b/;
/** Commands that a question alone may call for. */
const INFORMING = 'explain explain-failure list-files privacy originals where-results help automatic'.split(' ');

/** "Only One.pdf", "but not the invoices"; "only the files" are all. */
const SOME_OF_THEM =
  /\.\w{3,4}\b|\b(?:only|just|except|but|not) (?:(?:for|on|in|with|from) )?(?:the|my|our) (?!(?:\w+ )?(?:files?|documents?|docs?|pdfs?|papers?|stuff|things?|scans?|rest)\b)|\b(?:first|last|second|third|\d+|(?<=(?:on|for) (?:only |just )?)one) (?:files?|documents?|docs?|pdfs?)\b|\b(?:only|just) (?:the )?(?:files?|documents?|docs?|pdfs?) (?:that|which|with|over|under|\w+er)\b/;

const claimedIn = ({ words }: Clause, claimed: ReadonlySet<number>): number[] =>
  words.flatMap(({ start }, position) => (claimed.has(start) ? position : []));

function mentionsIn(clause: Clause, claimed: ReadonlySet<number>): Mention[] {
  const { words, text } = clause;
  const onlyAsks = ONLY_ASKS.test(text);
  const asks = onlyAsks || ASKS.test(text);
  const mayMean = (owner: Entry[0]): boolean =>
    owner.kind === 'impossible'
      ? owner.deed !== ONE_BY_NAME || SOME_OF_THEM.test(text)
      : asks || owner.kind !== 'command' || owner.command !== 'privacy';
  const found = BOOK.find(words, mayMean).filter(
    ({ owner, at }) =>
      at.some((position) => position >= clause.carried) &&
      !at.some((position) => isOfFormat(clause, position)) &&
      isMeant(owner, clause, at[0] ?? 0),
  );
  // The "no" of "no copying" forbids nothing else.
  const named = [...claimedIn(clause, claimed), ...found.flatMap(({ at }) => at)];
  const mentions = found.map(({ owner, at }): Mention => {
    const position = at[0] ?? 0;
    return { ...owner, clause, position, at, denied: !owner.isComplaint && isDenied(clause, position, named) };
  });
  // "Why did the compression fail?" asks about a step instead of for it.
  const commands = mentions.filter(({ kind }) => kind === 'command');
  if (onlyAsks) return (commands.length > 0 ? commands : mentions).flatMap(inquiryOf);
  if (/^(?:why|what|which|how)\b/.test(text) && commands.length > 0) return commands;
  // What follows "call it" is a name, whatever its words mean.
  const naming = mentions.findIndex((mention) => mention.kind === 'command' && NAMING.includes(mention.command));
  return naming === -1 ? mentions : mentions.slice(0, naming + 1);
}

/** "Word files from these" wants no text from them, and "Excel sheets" no pages. */
const isOfFormat = (clause: Clause, at: number): boolean =>
  (clause.words[at]?.meaning === 'text' && formatsIn(clause, false).some(({ position }) => position === at)) ||
  (clause.words[at]?.meaning === 'page' && /^excel$/i.test(clause.words[at - 1]?.text ?? ''));

const isMeant = ({ kind, isComplaint }: Entry[0], clause: Clause, position: number): boolean =>
  kind === 'question' || (kind === 'impossible' ? isAsked(clause, position) : !(isComplaint ? isDone : isTold)(clause));

/** What a question wants to know about something that it names. */
function inquiryOf(mention: Mention): Mention[] {
  if (mention.kind === 'step' && !mention.isComplaint) return [{ ...mention, kind: 'definition' }];
  if (mention.kind !== 'command') return [mention];
  // "Is it running?"
  if (mention.command === 'run') return [{ ...mention, command: 'explain-failure' }];
  return INFORMING.includes(mention.command) ? [mention] : [];
}

/** "What do OCR and Optimize do?" asks about both. */
function withQuestions(mentions: readonly Mention[][], text: string): Mention[][] {
  return mentions.map((own, index) => {
    const clause = own[0]?.clause;
    const goesOn = clause?.joint === 'and' && /^\W*(?:\?|$)/.test(text.slice(clause.end));
    const isQuestion = goesOn && mentions[index - 1]?.some(({ kind }) => kind === 'definition');
    return isQuestion ? own.flatMap(inquiryOf) : own;
  });
}

const ON_PAGES = /\b(?:only|just) (?:on|for|in) (?:the )?(?:\w+ )?pages?\b/;

/** "Unlock them, the password is …" names the password of that wish, not another step. */
function joinEchoes(intents: readonly Intent[]): Intent[] {
  const topicOf = (intent: Intent): string | undefined => (intent.kind === 'step' ? intent.row.topic : undefined);
  const topics = new Set(intents.filter(({ isName }) => !isName).map(topicOf));
  const own: Intent[] = [];
  const echoes: Intent[] = [];
  for (const intent of intents) {
    const topic = intent.isName ? topicOf(intent) : undefined;
    // "Black out the names, but only on page 1."
    const last = own.at(-1);
    if (topic === 'pages' && last?.kind === 'step' && ON_PAGES.test(intent.clause.text)) {
      own.splice(-1, 1, { ...last, text: `${last.text} ${intent.text}`, end: intent.end });
    } else if (topic === undefined || (!topics.has(topic) && intent.clause.joint !== 'so')) own.push(intent);
    else echoes.push(intent);
  }
  for (const echo of echoes) {
    const isOwner = (intent: Intent): boolean => topicOf(intent) === topicOf(echo);
    const before = own.findLastIndex((intent) => isOwner(intent) && intent.start < echo.start);
    const owner = before === -1 ? own.findIndex(isOwner) : before;
    const intent = own[owner];
    if (intent) own.splice(owner, 1, { ...intent, text: `${intent.text} ${echo.text}` });
  }
  return own;
}

/** "Lock the merged document" tells which one, and wants no merging beside the locking. */
function withoutAdjectives(mentions: readonly Mention[]): readonly Mention[] {
  const isAdjective = ({ clause: { words }, position }: Mention): boolean =>
    /ed$/i.test(words[position]?.text ?? '') &&
    /^(?:the|this|that|my|our|these)$/i.test(words[position - 1]?.text ?? '') &&
    words[position + 1]?.meaning === 'document';
  const others = mentions.filter(
    (mention, index) => mention.kind !== 'step' || !(isAdjective(mention) || isOtherSize(mention, mentions[index - 1])),
  );
  return others.some(({ kind }) => kind === 'step') ? others : mentions;
}

/** What has a size of its own. */
const SIZED = 'watermark text font draft paid confidential'.split(' ').map(meaningOf);

/** "A tiny red stamp", "our logo, big and red", "the text is tiny": that is no size of documents. */
function isOtherSize({ clause, at }: Mention, before: Mention | undefined): boolean {
  const { words, carried, joint } = clause;
  const place = at.at(-1) ?? 0;
  const { meaning = '', text = '' } = words[place] ?? {};
  if (!['small', 'big'].includes(meaning)) return false;
  const isSized = (word: Word | undefined): boolean => SIZED.includes(word?.meaning ?? '');
  if (isSized(words.slice(place).find((word) => word.light || isSized(word)))) return true;
  const isOfMark = before?.kind === 'step' && before.row.id === 'watermark-pdf' && joint === 'and';
  const isBare = words.slice(carried).every(({ light }) => !light);
  return !text.endsWith('er') && (words.slice(0, place).some(isSized) || (isOfMark && isBare));
}

/** Words that could mean much mean nothing more beside a clear wish, and the "no" of "no, page 3" says nothing at all. */
function withoutDoubts(mentions: readonly Mention[], isWhole: boolean): readonly Mention[] {
  const isClear = mentions.some(({ kind, denied }) => kind === 'step' && !denied);
  return mentions.filter((mention) => {
    const { kind, clause } = mention;
    if (kind === 'command' && mention.command === 'never-mind') return isWhole || clause.words.length > 1;
    // "Compress them so I can mail them": the reason repeats the wish, in words that could mean another one.
    if (clause.joint === 'so' && mentions.some((other) => other.kind === 'step' && other.clause.end < clause.start))
      return false;
    // "Before sending them" asks for no sending.
    if (kind === 'impossible') return clause.joint === 'next' || clause.joint === 'and';
    return kind !== 'question' || !isClear || mention.question.isPressing === true;
  });
}

function conversionMentions(
  clauses: readonly Clause[],
  said: readonly Mention[],
  claimed: ReadonlySet<number>,
): Mention[] {
  const wishes = said.filter(({ kind }) => kind === 'step');
  return conversionsIn(clauses).flatMap(({ id, clause, position, to, implied }): Mention[] => {
    const denied = isDenied(clause, position, claimedIn(clause, claimed));
    const place = { clause, position, at: [position], denied, ...(to && { values: { to } }) };
    const isConverted = clause.words.some(({ meaning }) => meaning === 'convert');
    const row = id === undefined ? undefined : rowOf(id);
    // "Put my signature picture on the last page" and "they are only pictures" speak of something else.
    if (implied && said.some((other) => other.clause === clause && other.at.includes(position))) return [];
    if (row) return !implied || isConverted || wishes.length > 0 ? [{ kind: 'step', row, ...place }] : [];
    // "Merge them into one PDF" is no conversion.
    const isOwn = /^(?:everything|all|them|it) (?:in)?to (?:an? )?pdfs?\b/.test(clause.text);
    return isConverted || isOwn || wishes.length === 0 ? [{ kind: 'question', question: FROM_WHAT, ...place }] : [];
  });
}

/** What stands between two wishes belongs to the one before it. */
function shareOut(mentions: readonly Mention[], text: string): Intent[] {
  const starts = mentions.map(({ clause, position }, index) => {
    if (index === 0) return 0;
    const isFirstOfClause = mentions[index - 1]?.clause !== clause;
    return isFirstOfClause ? clause.start : Math.max(clause.start, clause.words[position]?.start ?? 0);
  });
  return mentions.map((mention, index) => {
    const [start, end] = [starts[index] ?? 0, starts[index + 1] ?? text.length];
    const own = text.slice(start, end);
    // A "before" or "after" at the end belongs to the next wish.
    return { ...mention, text: mentions[index + 1] ? own.replace(/\b(?:before|after)\s*$/i, '') : own, start, end };
  });
}
