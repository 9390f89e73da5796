import { randomUUID } from 'node:crypto';
import { toolResultsOf, toolUsesOf } from './assistant-request';
import type { AssistantRequest, ToolUse } from './assistant-request';
import { lastWish, leftQuestionOpen, parseRecord, textOf, wishBefore } from './conversation';
import type { Call } from './draft';
import { planFor } from './plan';
import type { Plan } from './plan';
import { NOT_NOW, RESULTS_WHERE, meaningOfAnswer } from './questions';
import type { QuestionRow } from './questions';
import { QUOTED } from './reading/quotes';
import { explainRun } from './run-problems';
import { summaryOf } from './summary';
import type { Outcome } from './summary';

export interface Answer {
  readonly stopReason: 'end_turn' | 'tool_use';
  readonly content: readonly ({ type: 'text'; text: string } | ToolUse)[];
}

/** Far more than anybody types; a longer text is a document, and no request stands out in it. */
const MAX_WISH_LENGTH = 3_000;

/** How the application asks about a run from its history; the problems it lists are no wishes. */
const HANDED_OVER = /^My workflow ".*" had files that didn't go through:\n/;

const TOO_LONG = 'That is too long for me: say in a few sentences what should happen to your documents.';
const NOT_UNDERSTOOD =
  'I didn’t understand that: tell me what should happen to your documents, for example “make my scans searchable and merge them”.';

/** The next answer in a conversation: tool calls for a wish, then what came of them. */
export function thinkOf(request: AssistantRequest): Answer {
  const { messages } = request;
  const results = toolResultsOf(messages.at(-1));
  if (results.length === 0) return answerWish(textOf(messages.at(-1)), request);

  const calls = toolUsesOf(messages.at(-2));
  const outcomes = results.map((result): Outcome => {
    const call = calls.find(({ id }) => id === result.toolUseId);
    return { tool: call?.name ?? '', input: call?.input ?? {}, value: parseRecord(result.content) };
  });
  const answered = outcomes.find(({ tool, value }) => tool === 'ask_question' && Array.isArray(value.chosen));
  if (answered) return answerChoice(answered, request);
  const log = outcomes.find(({ tool, value }) => tool === 'get_run_log' && value.error === undefined);
  if (log) return answerLog(log, outcomes, request);
  return answerRun(outcomes, request) ?? say(summaryOf(outcomes, request));
}

function answerWish(wish: string, request: AssistantRequest, mayAsk = true): Answer {
  if (HANDED_OVER.test(wish)) return use([{ name: 'get_run_log', input: {} }], '');
  if (wish.length > MAX_WISH_LENGTH) return say(TOO_LONG);
  const { open, calls, notes } = planFor(wish, request, mayAsk);
  if (open) return ask(open.question, request);
  // An answer to a question stands for itself: a run that was asked for before isn't asked for again.
  if (calls.length === 0 && notes.length === 0 && mayAsk) {
    const whole = planWithLast(wish, request);
    if (whole && whole.calls.length > 0) return use(whole.calls, whole.notes.join('\n\n'));
  }
  const text = notes.join('\n\n');
  return calls.length > 0 ? use(calls, text) : say(text || NOT_UNDERSTOOD);
}

/** "2 and 4" and "Heather-3" go on with the wish before, and so does an answer to a question that was left open. */
function planWithLast(wish: string, request: AssistantRequest): Plan | undefined {
  const earlier = wishBefore(request);
  const isValue = (word: string): boolean => /^$|\d|^\p{Lu}|^(?:and|or|to|please)\b/u.test(word);
  const namesValues = wish
    .replace(QUOTED, ' 1 ')
    .split(/[\s,]+/)
    .every(isValue);
  return earlier !== undefined && (namesValues || leftQuestionOpen(request))
    ? planFor(`${earlier}${namesValues ? ' ' : '. '}${wish}`, request)
    : undefined;
}

/** What was picked or typed takes the place of the words that left the question open. */
function answerChoice({ input, value }: Outcome, request: AssistantRequest): Answer {
  const chosen = Array.isArray(value.chosen) ? value.chosen.map(String) : [];
  const meant = chosen.map((answer) => meaningOfAnswer(input.question, answer)).join(', ');
  const wish = lastWish(request);
  const { open } = planFor(wish, request);
  const isAnswered = open?.question.question === input.question;
  const whole = open && isAnswered && meant !== NOT_NOW.means ? `${open.before} ${meant}, ${open.after}` : meant;
  return answerWish(whole, request, false);
}

/** A run that lacks a folder, or that left documents out, isn't the end of the matter. */
function answerRun(outcomes: readonly Outcome[], request: AssistantRequest): Answer | undefined {
  const run = outcomes.find(({ tool }) => tool === 'run_workflow')?.value;
  if (String(run?.error).startsWith('No destination folder')) return ask(RESULTS_WHERE, request);
  const hasProblems = ['completed_with_errors', 'completed_with_skipped_files', 'no_output_produced'].includes(
    String(run?.status),
  );
  return hasProblems
    ? use([{ name: 'get_run_log', input: { maxEvents: 200 } }], summaryOf(outcomes, request))
    : undefined;
}

function answerLog(log: Outcome, outcomes: readonly Outcome[], request: AssistantRequest): Answer {
  const asked = lastWish(request);
  const { text, fix } = explainRun(asked, log.value);
  const others = outcomes.filter((outcome) => outcome !== log && outcome.tool !== 'get_workflow_state');
  const said = [...(others.length > 0 ? [summaryOf(others, request)] : []), text].join('\n\n');
  // Beside a run in its history, the application offers the fix itself.
  const mayFix = request.currentWorkflow.steps.length > 0 && !HANDED_OVER.test(asked);
  return fix && mayFix ? ask(fix, request, said) : say(said);
}

function ask({ question, multiple, options }: QuestionRow, { blocks }: AssistantRequest, reason = ''): Answer {
  const input = {
    question,
    ...(multiple && { multiple }),
    options: options.map(({ label, steps = [] }) => {
      const detail = steps.flatMap((id) => blocks.find((block) => block.id === id)?.name ?? []).join(', ');
      return { label, ...(detail && { detail }) };
    }),
  };
  // The application shows the answers alone, below this text.
  return use([{ name: 'ask_question', input }], [reason, question].filter(Boolean).join('\n\n'));
}

function use(calls: readonly Call[], text: string): Answer {
  const uses = calls.map(({ name, input }) => ({
    type: 'tool_use' as const,
    id: `call-${randomUUID()}`,
    name,
    input: { ...input },
  }));
  return { stopReason: 'tool_use', content: [...(text ? [{ type: 'text' as const, text }] : []), ...uses] };
}

function say(text: string): Answer {
  return { stopReason: 'end_turn', content: [{ type: 'text', text }] };
}
