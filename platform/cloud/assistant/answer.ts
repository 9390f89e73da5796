import { recordsIn, toolResultsOf, toolUsesOf } from './assistant-request';
import type { AssistantMessage, AssistantRequest, ToolUse } from './assistant-request';
import { planFor, planForBlocks, questionFor } from './plan';
import type { Call } from './plan';
import { summaryOf } from './summary';
import type { Outcome } from './summary';

export interface Answer {
  stopReason: 'end_turn' | 'tool_use';
  content: ({ type: 'text'; text: string } | ToolUse)[];
}

const GREETING = /^\W*(hi|hello|hey|good (morning|evening|afternoon)|thanks|thank you)\b.{0,20}$/i;
const INTRODUCTION =
  'Tell me what should happen to your documents, for example “rotate everything and merge it” or “make scans searchable”, and I build the workflow.';

/** The next answer in a conversation: tool calls for a wish, a summary for their results. */
export function thinkOf(request: AssistantRequest): Answer {
  const last = request.messages.at(-1);
  const results = toolResultsOf(last);
  if (results.length === 0) return answerWish(textOf(last), request);

  const calls = toolUsesOf(request.messages.at(-2));
  const outcomes = results.map((result): Outcome => {
    const call = calls.find(({ id }) => id === result.toolUseId);
    return { tool: call?.name ?? '', input: call?.input ?? {}, value: parseRecord(result.content) };
  });
  const question = outcomes.find(({ tool, value }) => tool === 'ask_question' && Array.isArray(value.chosen));
  return question ? answerChoice(question, request) : say(summaryOf(outcomes));
}

function answerWish(wish: string, request: AssistantRequest): Answer {
  if (GREETING.test(wish)) return say(INTRODUCTION);
  const calls = planFor(wish, request);
  const question = calls.length === 0 ? questionFor(wish, request) : undefined;
  if (question) calls.push(question);
  return calls.length > 0 ? use(calls, request) : say(INTRODUCTION);
}

/** The options carry the names of their steps; words that the person typed instead are a wish like any other. */
function answerChoice({ input, value }: Outcome, request: AssistantRequest): Answer {
  const chosen = Array.isArray(value.chosen) ? value.chosen.map(String) : [];
  const names = recordsIn(input.options)
    .filter(({ label }) => chosen.includes(String(label)))
    .map(({ detail }) => String(detail));
  const calls = planForBlocks(names, request);
  return calls.length > 0 ? use(calls, request) : answerWish(chosen.join('\n'), request);
}

function use(calls: Call[], { messages }: AssistantRequest): Answer {
  const content = calls.map((call, index) => ({
    type: 'tool_use' as const,
    id: `call-${messages.length}-${index}`,
    ...call,
  }));
  return { stopReason: 'tool_use', content };
}

function say(text: string): Answer {
  return { stopReason: 'end_turn', content: [{ type: 'text', text }] };
}

function textOf(message: AssistantMessage | undefined): string {
  const content = message?.content ?? '';
  return typeof content === 'string'
    ? content
    : content.map((block) => (block.type === 'text' ? block.text : '')).join('\n');
}

function parseRecord(text: string): Record<string, unknown> {
  try {
    const value = JSON.parse(text) as unknown;
    return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};
  } catch {
    return {};
  }
}
