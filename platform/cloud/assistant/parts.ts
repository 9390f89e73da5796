import { COMMANDS } from './commands';
import type { Command } from './commands';
import { QUESTIONS } from './questions';
import type { QuestionRow } from './questions';
import { clausesOf, textOf } from './reading/clauses';
import type { Clause, Word } from './reading/clauses';
import { formatsIn } from './reading/formats';
import { PhraseBook } from './reading/phrases';
import { STEP_ROWS } from './steps';
import type { StepRow } from './steps';
import { ANSWERS, BESIDE, HINTS, IMPOSSIBLE, UNLESS, WHERE } from './topics';

/** What can be done to a step that somebody speaks of. */
const EDITS = {
  drop: `
    remove; skip; forbid; mistake; without; not; no; cannot|not want|necessary; take|throw|kick|leave * out|off|away;
    can|must|should|may go|out|away; no longer; away$; gone$`,
  keep: 'keep; leave; alone; not touch; @data|@words|@name|@pages ok|okay|fine|allowed|visible|readable|yes; @data|@words|@name be need; be allowed',
  apart: 'single; each|every|people own document; own document; separate; not all together',
  first: 'first; must|should be first thing|step; to|at start; front',
  last: 'last; must|should be last thing|step; to|at last',
  swap: 'swap; other way round|around',
  replace: 'replace',
} as const;
export type Edit = keyof typeof EDITS;

type Owner =
  | { readonly kind: 'step'; readonly row: StepRow; readonly isName?: true }
  | { readonly kind: 'edit'; readonly edit: Edit }
  | { readonly kind: 'command'; readonly command: Command }
  | { readonly kind: 'question'; readonly question: QuestionRow }
  | { readonly kind: 'answer' | 'hint' | 'refusal'; readonly text: string };

const rows = <K extends string>(table: Readonly<Record<K, string>>): [K, string][] =>
  Object.entries(table) as [K, string][];
const BOOK = new PhraseBook<Owner>([
  ...STEP_ROWS.map((row) => [{ kind: 'step', row }, row.says] as const),
  ...STEP_ROWS.map((row) => [{ kind: 'step', row, isName: true }, row.named] as const),
  ...rows(EDITS).map(([edit, says]) => [{ kind: 'edit', edit }, says] as const),
  ...rows(COMMANDS).map(([command, says]) => [{ kind: 'command', command }, says] as const),
  ...QUESTIONS.map((question) => [{ kind: 'question', question }, question.says] as const),
  ...rows(ANSWERS).map(([text, says]) => [{ kind: 'answer', text }, says] as const),
  ...rows(HINTS).map(([text, says]) => [{ kind: 'hint', text }, says] as const),
  ...rows({ ...BESIDE, ...IMPOSSIBLE }).map(([text, says]) => [{ kind: 'refusal', text }, says] as const),
]);

interface Mention {
  /** The words that named it, by their position in the clause. */
  readonly at: readonly number[];
}

/** A clause with what was found in it. */
export interface Part {
  readonly clause: Clause;
  readonly steps: readonly (Mention & { readonly row: StepRow })[];
  readonly edits: readonly (Mention & { readonly edit: Edit })[];
  readonly commands: readonly Command[];
  readonly questions: readonly QuestionRow[];
  /** Answers to what it asks, and what can't be done. */
  readonly told: readonly string[];
  /** The words that all this rests on, but for values, which a step has to take. */
  readonly understood: readonly Word[];
  /** Nothing is left in it that could be about steps. */
  readonly isClosed: boolean;
  /** It asks for what no step does; whatever else it says belongs to that. */
  readonly isRefused: boolean;
  /** So much so that no step helps with it. */
  readonly isImpossible: boolean;
}

/** Commands that only tell something, and those that aren't even that. */
const TELLING: readonly Command[] = ['log', 'explain', 'list-files', 'help'];
export const COURTESIES: readonly Command[] = ['greet', 'help', 'thank', 'never-mind'];
const isHarmless = (command: Command): boolean => [...TELLING, ...COURTESIES].includes(command);

/** "I merged these yesterday", "they are already searchable", "he says that merging is bad": tells something, and asks for nothing. */
const TOLD =
  /^(?:(?:it|there)['’]?s|(?:it|there) is|i have|i['’]ve got|we have|we['’]ve got) (?:only |just )?(?:one|a|1) (?:big |large |single |long |huge )?(?:pdf|file|document)|\balready\b|\bdid(?:n['’]?t| not)\b|\b(?:says?|said|told)\b.*(?:ing|better|bad)\b|^(?:i|we|he|she|they|someone|(?:my|our|the)(?: \w+){1,3})(?: \w+)? (?<!\b(?:an?|the|us|these|those) )(?:merged|compressed|split|converted|rotated|locked|protected|encrypted|deleted|removed|redacted|shrunk)\b|\b(?:gave|sent|got|received)\b.*\bas one\b/;
/** "I translate the claims", "my client wants to sign": others do that. "I forgot it" and "I need a list" ask for something. */
const OTHERS =
  /(?:^|\b(?:before|until|when|so|because|that) )(?:(?:i|we|he|she|they)(?:['’]?ll| will| can(?:['’]?t|not)?| cannot)?|(?!i |we )(?:(?:my|our|the) )?\w+ (?:wants?|has|needs?) to)$/;
const OWN = /^(?:forgot|forgotten|lost|need|want|have|dont|don['’]t|cannot|can['’]?t)$/i;
const NEGATED = /\b(?:dont|don['’]t|do not|not|never|without)\b/;
const WISHED = /\b(?:please|should|must|want|need|can you|could you)\b/;

function partOf(clause: Clause, standing: readonly string[], kinds: readonly string[] = []): Part {
  const { asks, text, words } = clause;
  const isGone = (owner: Owner): boolean =>
    (owner.kind === 'step' && owner.isName === true && !standing.includes(owner.row.id)) ||
    ('text' in owner &&
      (UNLESS[owner.text]?.some((name) => [...standing, ...kinds].includes(name)) === true ||
        WHERE[owner.text]?.every((id) => standing.includes(id)) === false));
  const found = BOOK.find(words, (owner) => mayMean(owner, clause) && !isGone(owner)).filter(
    ({ owner, at, score }) =>
      // Outside a question, a single word asks for no log.
      (owner.kind !== 'command' || owner.command !== 'log' || asks || score > 1) &&
      (owner.kind !== 'refusal' ||
        OWN.test(words[at[0] ?? 0]?.text ?? '') ||
        !OTHERS.test(textOf(words.slice(0, at[0])))),
  );
  const isTold = TOLD.test(text) && !WISHED.test(text);
  // "The bank locks them with Elm#4", "it wants a password. Elm#4"
  const isTheirs =
    words.some(({ term }) => term?.kind === 'key') ||
    (kinds.includes('key') && !kinds.includes('secret') && !/\b(?:lock|protect|encrypt)\b/.test(text));
  const steps = found.flatMap(({ owner, at }) =>
    owner.kind === 'step' && (isTheirs ? owner.row.id !== 'protect-pdf' : !isTold) ? { row: owner.row, at } : [],
  );
  const commands = found.flatMap(({ owner, at }): Command[] => {
    if (owner.kind !== 'command') return [];
    const before = textOf(words.slice(0, at[0]));
    if (owner.command === 'log' && found.some((other) => other.owner.kind === 'answer')) return [];
    // "Run it on the other folder too"
    if (owner.command === 'run' && found.some((other) => other.owner.kind === 'hint')) return [];
    // "Don't run it yet", "I'll run it tomorrow", "the run was great"
    const isOther =
      NEGATED.test(before) || OTHERS.test(before) || (owner.command === 'run' && /\b(?:the|one)$/.test(before));
    const isMeant = isHarmless(owner.command) || !isOther;
    return [isMeant ? owner.command : 'never-mind'];
  });
  const isAnswered =
    found.some(({ owner }) => 'text' in owner) || commands.some((command) => TELLING.includes(command));
  return {
    clause,
    steps,
    commands,
    edits: found.flatMap(({ owner, at }) => (owner.kind === 'edit' ? { edit: owner.edit, at } : [])),
    questions: found.flatMap(({ owner }) => (owner.kind === 'question' ? owner.question : [])),
    told: found.flatMap(({ owner }) => ('text' in owner ? owner.text : [])),
    understood: found.flatMap(({ owner, at }) =>
      at
        .flatMap((position) => words[position] ?? [])
        .filter(({ term }) => !term || 'text' in owner || owner.kind === 'command'),
    ),
    isClosed: asks ? isAnswered : steps.length === 0 && found.some(({ owner }) => owner.kind === 'hint'),
    isRefused: found.some(({ owner }) => owner.kind === 'refusal'),
    isImpossible: found.some(({ owner }) => owner.kind === 'refusal' && owner.text in IMPOSSIBLE),
  };
}

/** "Before I send them" and "if it fails" ask for nothing. */
function mayMean(owner: Owner, { joint, asks }: Clause): boolean {
  const isMain = ['next', 'and', 'but', 'or'].includes(joint);
  switch (owner.kind) {
    case 'step':
      return joint !== 'if';
    case 'answer':
      return asks;
    case 'command':
      return isMain && (!asks || isHarmless(owner.command));
    case 'question':
      return isMain && !asks;
    case 'hint':
      return isMain || joint === 'if';
    default:
      return isMain;
  }
}

/** What a text says, clause by clause. */
export function partsOf(text: string, standing: readonly string[] = []): readonly Part[] {
  const all: Part[] = [];
  const hasPassword = standing.includes('protect-pdf') || standing.includes('unprotect-pdf');
  const clauses = clausesOf(text, hasPassword);
  const kinds = clauses.flatMap(({ words }) => words.flatMap(({ term }) => term?.kind ?? []));
  for (const part of clauses.map((clause) => partOf(clause, standing, kinds))) {
    const before = all.at(-1);
    const joined = before && joinedTo(before, part, standing);
    if (joined) all.splice(-1, 1, joined);
    else all.push(part);
  }
  const regret = REGRET.exec(text)?.index;
  const meant = regret === undefined ? all : withoutRegretted(all, regret);
  return meant.map((part, index) => ({
    ...part,
    // "Berg is the lawyer, she can stay"
    edits: staysAfter(part, meant[index + 1]) ? [...part.edits, { edit: 'keep' as const, at: [] }] : part.edits,
    isRefused: isSo(part, meant, (each) => each.isRefused),
    isImpossible: isSo(part, meant, (each) => each.isImpossible),
  }));
}

const staysAfter = ({ steps }: Part, next?: Part): boolean =>
  steps.length === 0 &&
  next?.clause.opens === false &&
  next.steps.length === 0 &&
  ((next.edits.some(({ edit }) => edit === 'keep') &&
    /^(?:that|it|they|she|he|this|those|these|who)\b/.test(next.clause.text)) ||
    /^(?:i|we|they) (?:still )?need (?:that|it|this|them)$/.test(next.clause.text));

/** "Pull the amounts out and make me a list" is refused as a whole. */
function isSo(part: Part, parts: readonly Part[], is: (part: Part) => boolean): boolean {
  const at = parts.indexOf(part);
  const start = parts.findLastIndex(({ clause }, index) => index <= at && clause.opens);
  const end = parts.findIndex(({ clause }, index) => index > at && clause.opens);
  const sentence = parts.slice(start, end === -1 ? undefined : end);
  return is(part) || (part.steps.length === 0 && sentence.some(is));
}

/** "Page 5 is an advert, throw it away": the words before tell what "it" is. */
function joinedTo(before: Part, { clause, steps }: Part, standing: readonly string[]): Part | undefined {
  const refers =
    clause.joint !== 'so' &&
    (/\b(?:it|them|that|this|these|those|they)\b/.test(clause.text) || clause.words.length < 4);
  if (!refers || before.steps.length > 0 || before.clause.asks) return undefined;
  const words = [...before.clause.words, ...clause.words];
  const joined = partOf({ ...before.clause, words, text: `${before.clause.text} ${clause.text}` }, standing);
  // "Take pages 2 and 4 and put them into a new file" wants no merging.
  const border = before.clause.words.length;
  const isOne = joined.steps.some(({ at }) => (at[0] ?? 0) < border && (at.at(-1) ?? 0) >= border);
  const isTold = words.some(({ term }) => term) || formatsIn([before.clause]).length > 0;
  const isRefused = joined.isRefused && (isTold || before.commands.length === 0);
  const isRest = steps.length === 0 && (isRefused || (isTold && joined.steps.length > 0));
  return isRest || (isOne && (isTold || !clause.opens)) ? joined : undefined;
}

/** Somebody changes their mind while they write. */
const REGRET =
  /(?<=\S.*)\b(?:no,? wait|(?<!\bor )no,? (?:leave|keep|only|just|don['’]?t|(?=\d|pages? \d))|wait,? no|oops|sorry,? (?:i mean|no)|no,? sorry|i meant?|scratch that|forget (?:that|it|all that)|on second thoughts?|actually,? (?:no|make that))\b/i;

/** "Merge, no wait, split them" wants the latter; "page 2, sorry, page 3" has one value too many. */
function withoutRegretted(parts: readonly Part[], place: number): readonly Part[] {
  const isLater = ({ clause }: Part): boolean => (clause.words[0]?.start ?? 0) >= place;
  const later = parts.filter(isLater);
  const newer = formatsIn(later.map(({ clause }) => clause)).map(({ kind }) => kind);
  const isOld = ({ clause, edits, steps }: Part): boolean =>
    steps.length + edits.length > 0 || formatsIn([clause]).some(({ kind }) => newer.includes(kind));
  if (later.some(({ steps }) => steps.length > 0)) return parts.filter((part) => isLater(part) || !isOld(part));
  const kinds = later.flatMap(({ clause }) => clause.words.flatMap(({ term }) => term?.kind ?? []));
  return parts.map((part) => {
    const formats = formatsIn([part.clause]).flatMap(({ kind, word }) => (newer.includes(kind) ? word : []));
    const words = part.clause.words.filter(
      (word) => isLater(part) || !(formats.includes(word) || (word.term && kinds.includes(word.term.kind))),
    );
    return { ...part, clause: { ...part.clause, words } };
  });
}
