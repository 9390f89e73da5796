import { COMMANDS } from './commands';
import type { Command } from './commands';
import { IMPOSSIBLE } from './impossible';
import { FROM_WHAT, QUESTIONS } from './questions';
import type { QuestionRow } from './questions';
import { clausesOf, isDenied } from './reading/clauses';
import type { Clause } from './reading/clauses';
import { conversionsIn } from './reading/conversions';
import { PhraseBook } from './reading/phrases';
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
  /** Of its first word in the clause. */
  readonly position: number;
  /** It is named as something that shall not be. */
  readonly denied: boolean;
  /** Only the step's name stands there, without a wish. */
  readonly isName?: boolean | undefined;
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
  /** In the order of the words. */
  readonly intents: readonly Intent[];
}

type Entry = readonly [
  meaning: Meaning & { readonly isComplaint?: boolean; readonly isName?: boolean },
  says: readonly string[],
];

const BOOK = new PhraseBook([
  ...STEP_ROWS.flatMap((row): Entry[] => [
    [{ kind: 'step', row }, row.says],
    [{ kind: 'step', row, isName: true }, row.mentions ?? row.called],
    [{ kind: 'step', row, isComplaint: true }, row.complaints ?? []],
  ]),
  ...COMMANDS.map(([command, says]): Entry => [{ kind: 'command', command }, says]),
  ...QUESTIONS.map((question): Entry => [{ kind: 'question', question }, question.says]),
  ...IMPOSSIBLE.map(([deed, says]): Entry => [{ kind: 'impossible', deed }, says]),
]);

const NAMING: readonly Command[] = ['name', 'describe', 'results-folder'];

export function readWish(text: string): Wish {
  const clauses = clausesOf(text);
  const said = withoutDoubts(withoutAdjectives(withoutReasons(clauses.map(mentionsIn)).flat()));
  const mentions = withoutEchoes([...said, ...conversionMentions(clauses, said)]);
  mentions.sort((a, b) => a.clause.start - b.clause.start || a.position - b.position);
  return { clauses, intents: shareOut(mentions, text) };
}

function mentionsIn(clause: Clause): Mention[] {
  const mentions = BOOK.find(clause.words)
    .filter(({ at }) => at.some((position) => position >= clause.carried))
    // "I'm sending them to a customer" tells something, and asks for nothing.
    .filter(({ owner, at }) => owner.kind !== 'impossible' || !/ing$/i.test(clause.words[at[0] ?? 0]?.text ?? ''))
    .map(({ owner: { isComplaint, ...meaning }, at }) => {
      const position = at[0] ?? 0;
      return { ...meaning, clause, position, denied: !isComplaint && isDenied(clause, position, at) };
    });
  // "Why did the compression fail?" asks about a step instead of for it.
  const isQuestion = /^(?:why|what|whats|which|how)$/i.test(clause.words[0]?.text ?? '');
  const isAnswerable = mentions.some(({ kind }) => kind === 'command');
  if (isQuestion && isAnswerable) return mentions.filter(({ kind }) => kind === 'command');
  const start = clause.words
    .slice(0, 2)
    .map(({ text }) => text.toLowerCase())
    .join(' ');
  if (/^what(?:’s|'s|s| is| are| does| do)\b/.test(start)) {
    return mentions.map((mention) => (mention.kind === 'step' ? { ...mention, kind: 'definition' } : mention));
  }
  // What follows "call it" is a name, whatever its words mean.
  const naming = mentions.findIndex((mention) => mention.kind === 'command' && NAMING.includes(mention.command));
  return naming === -1 ? mentions : mentions.slice(0, naming + 1);
}

/** "Compress them so I can mail them": the reason repeats the wish, in words that could mean another one. */
function withoutReasons(mentions: readonly Mention[][]): Mention[][] {
  return mentions.map((own, index) => {
    const isReason = own[0]?.clause.joint === 'so';
    return isReason && mentions[index - 1]?.some(({ kind }) => kind === 'step') ? [] : own;
  });
}

/** "Unlock them, the password is …" names the password of that wish, not another step. */
function withoutEchoes(mentions: readonly Mention[]): Mention[] {
  const topicOf = (mention: Mention): string | undefined => (mention.kind === 'step' ? mention.row.topic : undefined);
  return mentions.filter((mention) => {
    const topic = topicOf(mention);
    if (!mention.isName || !topic) return true;
    return mention.clause.joint !== 'so' && !mentions.some((other) => !other.isName && topicOf(other) === topic);
  });
}

/** "Lock the merged document" tells which one, and wants no merging beside the locking. */
function withoutAdjectives(mentions: readonly Mention[]): readonly Mention[] {
  const isAdjective = ({ clause: { words }, position }: Mention): boolean =>
    /ed$/i.test(words[position]?.text ?? '') &&
    /^(?:the|this|that|my|our|these)$/i.test(words[position - 1]?.text ?? '') &&
    words[position + 1]?.meaning === 'document';
  const others = mentions.filter((mention) => mention.kind !== 'step' || !isAdjective(mention));
  return others.some(({ kind }) => kind === 'step') ? others : mentions;
}

/** Words that could mean much mean nothing more beside a clear wish. */
function withoutDoubts(mentions: readonly Mention[]): readonly Mention[] {
  const isClear = mentions.some(({ kind, denied }) => kind === 'step' && !denied);
  return mentions.filter(({ kind, clause }) => {
    // "Before sending them" asks for no sending.
    if (kind === 'impossible') return clause.joint === 'next' || clause.joint === 'and';
    return kind !== 'question' || !isClear;
  });
}

function conversionMentions(clauses: readonly Clause[], said: readonly Mention[]): Mention[] {
  const wishes = said.filter(({ kind }) => kind === 'step');
  return conversionsIn(clauses).flatMap(({ id, clause, position, to, implied }): Mention[] => {
    const place = { clause, position, denied: isDenied(clause, position), ...(to && { values: { to } }) };
    const isConverted = clause.words.some(({ meaning }) => meaning === 'convert');
    const row = id === undefined ? undefined : rowOf(id);
    if (row) return !implied || isConverted || wishes.length > 0 ? [{ kind: 'step', row, ...place }] : [];
    // "Merge them into one PDF" is no conversion.
    return isConverted || wishes.length === 0 ? [{ kind: 'question', question: FROM_WHAT, ...place }] : [];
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
    return { ...mention, text: text.slice(start, end), start, end };
  });
}
