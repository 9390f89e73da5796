import { randomUUID } from 'node:crypto';
import { toolResultsOf, toolUsesOf } from './assistant-request';
import type { AssistantRequest, ToolUse } from './assistant-request';
import { lastWish, lastWishAt, parseRecord, textOf } from './conversation';
import { Draft } from './draft';
import type { Call } from './draft';
import { LOCKED_EARLY } from './notes';
import { FIX_LOCKED, FIX_LOCKED_EARLY, RESULTS_WHERE } from './questions';
import type { QuestionRow } from './questions';
import { planAfter } from './reply-plan';
import { plain, withAnswer } from './replies';
import type { Answered } from './replies';
import { explainRun } from './run-problems';
import { summaryOf } from './summary';
import { textOn } from './topics';
import type { Plan } from './telling';
import type { Outcome } from './summary';

export interface Answer {
  readonly stopReason: 'end_turn' | 'tool_use';
  readonly content: readonly ({ type: 'text'; text: string } | ToolUse)[];
}

/** Far more than anybody types; a longer text is a document, and no request stands out in it. */
const MAX_WISH_LENGTH = 2_000;

/** How the application asks about a run from its history; the problems it lists are no wishes. */
const HANDED_OVER = /^My workflow ".*" had files that didn't go through:\n/;

/** The next answer in a conversation: tool calls for a wish, then what came of them. */
export function thinkOf(request: AssistantRequest): Answer {
  const { messages } = request;
  if (toolResultsOf(messages.at(-1)).length === 0) return answerWish(plain(textOf(messages.at(-1))), request);

  const outcomes = outcomesOf(messages.slice(-2));
  if (outcomes.some(isAnswered)) return answerWish(wishOf(request), request);
  const log = outcomes.find(({ tool }) => tool === 'get_run_log');
  if (log) return answerLog(log, outcomes, request);
  return answerRun(outcomes, request) ?? say(summaryOf(outcomes, request));
}

const isLookBack = ({ name }: Call): boolean => name === 'get_run_log';
const isAnswered = ({ tool, value }: Outcome): boolean => tool === 'ask_question' && Array.isArray(value.chosen);

function outcomesOf(messages: AssistantRequest['messages']): Outcome[] {
  const calls = messages.flatMap(toolUsesOf);
  return messages.flatMap(toolResultsOf).map(({ toolUseId, content }) => {
    const call = calls.find(({ id }) => id === toolUseId);
    return { tool: call?.name ?? '', input: call?.input ?? {}, value: parseRecord(content) };
  });
}

/** What the person wants by now: what the last question was about, with its answer. */
function wishOf(request: AssistantRequest): Answered {
  const answered = outcomesOf(request.messages.slice(lastWishAt(request) + 1)).findLast(isAnswered);
  return answered ? withAnswer(answered.input, [answered.value.chosen].flat().map(String)) : plain(lastWish(request));
}

function answerWish(asked: Answered, request: AssistantRequest): Answer {
  if (HANDED_OVER.test(asked.text)) return use([{ name: 'get_run_log', input: {} }], '');
  if (asked.text.length > MAX_WISH_LENGTH)
    return say('That is too long for me: say in a few sentences what should happen.');
  const plan = planAfter(asked, request);
  if (!plan) return say(textOn('never-mind'));
  // What a run's log tells may be all that there is to say.
  if (plan.calls.some(isLookBack)) return use(plan.calls, '');
  const text = textIn(plan);
  if (plan.question) return ask(plan.question, request, text, plan);
  return plan.calls.length > 0 ? use(plan.calls, text) : say(text);
}

const paragraphs = (...all: readonly (string | undefined)[]): string => all.filter(Boolean).join('\n\n');
const textIn = ({ notes, offer }: Plan): string => paragraphs(...notes, offer);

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
  const { text, fix, isFine } = explainRun(asked, log.value);
  if (HANDED_OVER.test(asked)) return say(text);
  // Beside a run in its history, the application offers the fix itself.
  const draft = new Draft(request);
  const isLockedEarly = draft.ids.slice(0, -1).includes('protect-pdf');
  if (fix === FIX_LOCKED && isLockedEarly) return ask(FIX_LOCKED_EARLY, request, LOCKED_EARLY);
  if (fix && draft.length > 0 && (fix !== FIX_LOCKED || draft.indexOf('unprotect-pdf') === -1))
    return ask(fix, request, text);
  if (!isFine) return say(text);
  const plan = planAfter(wishOf(request), request);
  const others = outcomes.filter((outcome) => outcome !== log);
  const all = paragraphs((plan && textIn(plan)) || text, others.length > 0 ? summaryOf(others, request) : '');
  return plan?.question ? ask(plan.question, request, all, plan) : say(all);
}

function ask(
  row: QuestionRow,
  { blocks }: AssistantRequest,
  reason = '',
  // A way out of a problem is asked for beside the wish that led there.
  { asked = plain(''), offer }: Partial<Plan> = {},
): Answer {
  const options = row.options.map((option) => {
    const steps = option.means.map((each) => each.replace(/^\w+ /, ''));
    const names = blocks.flatMap(({ id, name }) => (steps.includes(id) && !option.label.includes(name) ? name : []));
    return names.length > 0 ? { ...option, detail: names.join(', ') } : option;
  });
  // The application shows the answers alone, below this text.
  const input = { ...row, options, asked, offer };
  return use([{ name: 'ask_question', input }], paragraphs(reason, row.question));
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
  return { stopReason: 'end_turn', content: text ? [{ type: 'text', text }] : [] };
}
