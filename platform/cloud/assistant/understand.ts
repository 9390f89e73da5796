import type { AssistantRequest } from './assistant-request';
import type { Command } from './commands';
import { Draft } from './draft';
import { Editor } from './editor';
import { partsOf } from './parts';
import type { Part } from './parts';
import type { Asked, QuestionRow } from './questions';
import type { Clause, Word } from './reading/clauses';
import { VERB, doubtIn, isExcepting } from './reading/doubts';
import type { Doubt } from './reading/doubts';
import { rowOf } from './steps';
import type { StepRow } from './steps';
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
  /** Somebody wants to know something rather than to have it done, or the changes rest on a guess. */
  readonly isUnsure: boolean;
}

/** "How can I make it smaller" may want that; "do you keep the names" and "why is it merged" want an answer. */
const WONDERS =
  /^(?:\W*(?:and|so|ok|but|then|hi|hello|hey|also) )*(?:(?:how|what) (?:do|can|could|if|about)|can|could|may|is (?:it|this|there) (?:also )?(?:possible|a way|any way)|should (?:i|we)|shall)\b/;
const LOCKED =
  /\b(?:is|are|was|were|came|an?|the|got|sent) (?:\w+ )?(?:locked|protected|encrypted)\b|\b(?:can['’]?t|cannot) open\b(?!.*\bwithout\b)|\b(?:wants|asks for) (?:a |the )?(?:code|password|pin)\b/i;
const YES = /\b(?:go ahead|do it)$/;

/** What a text asks for, and which of its words nothing was made of. */
export function understand(asked: Asked, request: AssistantRequest): Understanding {
  const draft = new Draft(request, asked.text);
  const { parts, isRegretted } = partsOf(asked.text, draft.ids);
  const used = new Set(parts.flatMap(({ understood }) => understood));
  const commands = parts.flatMap((part, index) =>
    part.commands
      // "Go ahead and delete the merging"
      .filter((command) => command !== 'run' || !YES.test(part.clause.text) || parts[index + 1]?.clause.joint !== 'and')
      .map((command) => ({ command, words: part.clause.words })),
  );
  if (commands.some(({ command }) => command === 'start-new')) draft.startNew();

  const editor = new Editor(draft, used, LOCKED.test(asked.text));
  const open = parts.filter(({ isClosed }) => !isClosed);
  editor.carryOut(open.filter(({ clause }) => !clause.asks));
  const questions = open.filter(({ clause }) => clause.asks);
  const definitions = questions.flatMap((part) => definitionsIn(part, draft));
  const isQuestion = questions.length > 0 && definitions.length === 0 && draft.calls.length === 0;
  if (isQuestion) editor.carryOut(questions.filter(({ clause }) => WONDERS.test(clause.text)));

  const told = [...parts.flatMap((part) => part.told), ...definitions, ...editor.told];
  if (draft.calls.length + told.length + commands.length === 0 && !isQuestion) told.push(...editor.unchanged);
  const vague = draft.calls.length === 0 && told.length === 0 ? parts.flatMap((part) => part.questions) : [];
  const doubts = open
    .filter((part) => !part.isRefused && !(part.clause.asks && definitions.length > 0))
    .map((part) => ({ part, doubt: doubtIn(part, takesAway(part, parts), used, asked.text) }));
  const isUnanswered = questions.length > 0 && draft.calls.length + told.length + commands.length === 0;
  return {
    draft,
    isUnanswered,
    commands,
    told: [...new Set(told)],
    doubts: doubts.flatMap(({ doubt }) => doubt ?? []),
    keeps: parts.flatMap(({ clause, steps }) => (clause.joint === 'except' ? steps.map(({ row }) => row.id) : [])),
    question: [editor.question ?? [], vague].flat().find(({ question }) => !asked.settled.includes(question)),
    isUnsure:
      isQuestion ||
      isRegretted ||
      // "Only party.pdf is sideways"
      told.includes(EVERY_DOCUMENT) ||
      editor.isUnsure ||
      commands.some(
        ({ command, words }) =>
          command === 'clear' ||
          (command === 'run' &&
            (words.some((word) => word.weight !== 'none' && !used.has(word)) ||
              // "Start again" may mean from the beginning.
              /\bagain\b/i.test(
                words
                  .map(({ text }) => text)
                  .join(' ')
                  .replace(/\brun\b.*/i, ''),
              ) ||
              // Beside other wishes, "start" and "go" may mean those.
              (draft.calls.length > 0 && !words.some(({ text }) => /^run$/i.test(text))))),
      ) ||
      doubts.some(({ part, doubt }) => doubt !== undefined && isExcepting(part)),
  };
}

/** "What is OCR?" */
const definitionsIn = ({ clause, steps }: Part, draft: Draft): string[] =>
  /^(?:and |so )?(?:what|whats|why|which)\b/.test(clause.text)
    ? [...steps.map(({ row }) => row), ...numberedIn(clause, draft)].map(
        ({ id, does }) => `“${draft.nameOf(id)}” ${does}.`,
      )
    : [];

/** "What does the second step do?" */
const numberedIn = ({ words }: Clause, draft: Draft): StepRow[] =>
  words
    .flatMap(({ term }) => (term?.kind === 'step' ? term.value.split(',') : []))
    .flatMap((place) => rowOf(draft.ids.at(Number(place)) ?? '') ?? []);

/** Whether a part names what has to go, as the second one in "hide the names and the salaries": there, every word counts. */
function takesAway(part: Part, parts: readonly Part[]): boolean {
  if (part.steps.length > 0) return part.steps.some(({ row }) => ['redact-pdf', 'delete-pages'].includes(row.id));
  const before = VERB.test(part.clause.text) ? undefined : parts[parts.indexOf(part) - 1];
  return ['and', 'or'].includes(part.clause.joint) && before !== undefined && takesAway(before, parts);
}
