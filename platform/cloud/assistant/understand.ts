import type { AssistantRequest } from './assistant-request';
import type { Command } from './commands';
import { Draft } from './draft';
import { Editor } from './editor';
import { partsOf } from './parts';
import type { Part } from './parts';
import type { Asked, QuestionRow } from './questions';
import type { Word } from './reading/clauses';
import { VERB, doubtIn, isExcepting, says } from './reading/doubts';
import type { Doubt } from './reading/doubts';
import { rowOf } from './steps';
import { EVERY_DOCUMENT } from './topics';

export interface Understanding {
  readonly draft: Draft;
  readonly commands: readonly { readonly command: Command; readonly words: readonly Word[] }[];
  /** Answers to what was asked, and what can't be done. */
  readonly told: readonly string[];
  /** Parts that matter and that nothing was made of. */
  readonly doubts: readonly Doubt[];
  /** Steps that somebody excepts from what they want gone. */
  readonly keeps: readonly string[];
  /** It asks what I can't tell, and for nothing else. */
  readonly isUnanswered: boolean;
  /** Two readings are possible. */
  readonly question: QuestionRow | undefined;
  /** Somebody wants to know something rather than to have it done. */
  readonly isQuestion: boolean;
  /** The changes rest on a guess. */
  readonly isUnsure: boolean;
}

/** "How can I make it smaller" may want that; "do you keep the names" and "why is it merged" want an answer. */
const WONDERS =
  /^(?:\W*(?:and|so|ok|but|then|hi|hello|hey|also) )*(?:(?:how|what) (?:do|can|could|if|about)|can|could|may|is (?:it|this|there) (?:also )?(?:possible|a way|any way)|should (?:i|we)|shall)\b/;

/** Whoever says when, or on what condition, may want no run now. */
const LIMITS =
  /\b(?:if|unless|until|till|when|once|after|before|while|later|only|except|without|not|dont|wait|tomorrow|tonight|\w+day|at \d+)\b|n['’]t\b/i;

/** What a text asks for, and which of its words nothing was made of. */
export function understand(asked: Asked, request: AssistantRequest): Understanding {
  const draft = new Draft(request, asked.text);
  const parts = partsOf(asked.text, draft.ids);
  const used = new Set(parts.flatMap(({ understood }) => understood));
  const all = parts.flatMap((part) => part.commands.map((command) => ({ command, words: part.clause.words })));
  const isNew = all.some(({ command }) => command === 'start-new');
  // "Throw everything out and start again", "run it, but without receipt_17"
  const isPart = parts.some(({ told }) => told.includes(EVERY_DOCUMENT));
  const commands = all.filter(({ command }) => !(isNew && command === 'clear') && !(isPart && command === 'run'));
  if (isNew) draft.startNew();

  const editor = new Editor(
    draft,
    used,
    commands.some(({ command }) => command === 'log'),
  );
  const { changes } = editor;
  const open = parts.filter(({ isClosed }) => !isClosed);
  editor.carryOut(open.filter(({ clause }) => !clause.asks));
  const questions = open.filter(({ clause }) => clause.asks);
  const isQuestion = questions.length > 0 && draft.calls.length === 0;
  if (isQuestion) editor.carryOut(questions.filter(({ clause }) => WONDERS.test(clause.text)));

  const told = [...parts.flatMap((part) => part.told), ...changes.told];
  const isOpen = draft.calls.length + told.length + commands.length === 0;
  if (isOpen && isQuestion) told.push(...questions.flatMap((part) => definitionsIn(part, parts, draft, used)));
  else if (isOpen) told.push(...changes.unchanged);
  const vague = draft.calls.length === 0 && told.length === 0 ? parts.flatMap((part) => part.questions) : [];
  const doubts = open
    .filter(({ clause, isRefused }) => !isRefused && !(clause.asks && told.length > 0))
    .map((part) => ({ part, doubt: doubtIn(part, takesAway(part, parts), used, asked.text) }));
  return {
    draft,
    isUnanswered: isOpen && isQuestion && told.length === 0,
    commands,
    told: [...new Set(told)],
    doubts: doubts.flatMap(({ doubt }) => doubt ?? []),
    keeps: parts.flatMap(({ clause, steps }) => (clause.joint === 'except' ? steps.map(({ row }) => row.id) : [])),
    question: [changes.question ?? [], vague].flat().find(({ question }) => !asked.settled.includes(question)),
    isQuestion,
    isUnsure:
      changes.isUnsure ||
      commands.some(
        ({ command, words }) =>
          command === 'clear' ||
          (command === 'run' &&
            (LIMITS.test(asked.text) ||
              words.some((word) => word.weight !== 'none' && !used.has(word)) ||
              parts.some(({ clause }) => clause.words.some((word) => says(word) && !used.has(word))) ||
              // Beside other wishes, "start" and "go" may mean those.
              (draft.calls.length > 0 && !words.some(({ text }) => /^run$/i.test(text))))),
      ) ||
      doubts.some(({ part, doubt }) => doubt !== undefined && isExcepting(part)),
  };
}

/** "What is OCR?", "the second step, what does it do?" */
function definitionsIn(part: Part, parts: readonly Part[], draft: Draft, used: Set<Word>): string[] {
  const numbered = part.clause.words.filter(({ term }) => term?.kind === 'step');
  for (const word of numbered) used.add(word);
  const rows = [
    ...part.steps.map(({ row }) => row),
    ...numbered
      .flatMap(({ term }) => term?.value.split(',') ?? [])
      .flatMap((place) => rowOf(draft.ids.at(Number(place)) ?? '') ?? []),
  ];
  const before = /\b(?:it|that|this|they)\b/.test(part.clause.text) ? parts[parts.indexOf(part) - 1] : undefined;
  if (rows.length === 0 && before) return definitionsIn(before, parts, draft, used);
  return rows.map(({ id }) => draft.explain(id));
}

/** Whether a part names what has to go, as the second one in "hide the names and the salaries": there, every word counts. */
function takesAway(part: Part, parts: readonly Part[]): boolean {
  if (part.steps.length > 0) return part.steps.some(({ row }) => row.id === 'redact-pdf');
  const before = VERB.test(part.clause.text) ? undefined : parts[parts.indexOf(part) - 1];
  return ['and', 'or'].includes(part.clause.joint) && before !== undefined && takesAway(before, parts);
}
