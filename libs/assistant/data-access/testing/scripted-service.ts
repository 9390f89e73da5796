/*
 * Stands in for the language model in tests by answering the two channels through which a turn is
 * requested and cancelled. A request is recorded and checked for unmatched tool calls, then takes
 * the next scripted reply, which races against a cancellation. The content of the winning answer
 * is pushed as stream events before the answer itself is returned.
 */
import type { LlmContentBlock, LlmMessage, LlmStreamRequest, LlmStreamResult } from '@orvend/bridge-contract';
import type { MainProcess } from '../../../bridge/data-access/testing/main-process';

type Answer = LlmStreamResult | Error;
/**
 * A function can look at the request or answer later; an Error makes the call itself fail, unlike
 * a result whose ok is false.
 */
export type Reply = Answer | ((request: LlmStreamRequest) => Answer | Promise<Answer>);

export type Call = readonly [name: string, input?: Readonly<Record<string, unknown>>];

export const says = (text: string): LlmStreamResult => ({
  ok: true,
  content: [{ type: 'text', text }],
  stopReason: 'end_turn',
});

/**
 * The ids are random, so that the results sent back can be matched to their calls even when one
 * tool is called twice.
 */
export const calls = (...tools: readonly Call[]): LlmStreamResult => ({
  ok: true,
  content: tools.map(([name, input = {}]) => ({ type: 'tool_use', id: crypto.randomUUID(), name, input })),
  stopReason: 'tool_use',
});

export const fails = (type: string, message = 'Sorry'): LlmStreamResult => ({ ok: false, error: { type, message } });

/** The assistant's service behind the main process: it says what the test wants, and refuses what the real one would. */
export class ScriptedService {
  readonly requests: LlmStreamRequest[] = [];
  /** The answer when no other one is left. */
  otherwise: Reply = says('Done.');
  private readonly replies: Reply[] = [];
  private readonly stops = new Map<string, () => void>();

  constructor(private readonly main: MainProcess) {
    main.answer('llm:stream', (request) => this.take(request));
    main.answer('llm:cancel', (requestId) => this.stops.get(requestId)?.());
  }

  /** Sets the next answers, in this order. */
  will(...replies: readonly Reply[]): this {
    this.replies.push(...replies);
    return this;
  }

  /** Begins to answer, and then says nothing more until it is stopped. */
  readonly hangs = (request: LlmStreamRequest): Promise<LlmStreamResult> => {
    this.main.push('llm:stream-event', { requestId: request.requestId, type: 'text_delta', text: 'Well' });
    // Never settles, so only a cancellation ends the race in take.
    return new Promise(() => {});
  };

  private async take(request: LlmStreamRequest): Promise<LlmStreamResult> {
    // A copy keeps the messages as they were sent, even if the caller goes on changing its list.
    this.requests.push(structuredClone(request));
    // Checked before a reply is taken, so a refused request uses none up.
    const looseEnd = looseEndOf(request.messages);
    if (looseEnd) return fails('InvalidRequestError', looseEnd);
    const reply = this.replies.shift() ?? this.otherwise;
    // The stop is registered before a reply function runs, so a request can be cancelled while its
    // reply is pending.
    const stopped = new Promise<Answer>((resolve) =>
      this.stops.set(request.requestId, () => resolve(fails('cancelled'))),
    );
    const answer = await Promise.race([typeof reply === 'function' ? reply(request) : reply, stopped]);
    if (answer instanceof Error) throw answer;
    // A failed or cancelled answer without content announces nothing.
    this.announce(request.requestId, answer.content ?? []);
    return answer;
  }

  private announce(requestId: string, content: readonly LlmContentBlock[]): void {
    for (const block of content) {
      if (block.type === 'text') {
        this.main.push('llm:stream-event', {
          requestId,
          type: 'text_delta',
          text: 'text' in block ? String(block.text) : '',
        });
      } else {
        const toolName = 'name' in block ? String(block.name) : '';
        this.main.push('llm:stream-event', { requestId, type: 'block_start', blockType: block.type, toolName });
      }
    }
  }
}

/** What the service refuses: a tool call without its result in the next message, or a result without its call. */
export function looseEndOf(messages: readonly LlmMessage[]): string | undefined {
  const idsOf = (message: LlmMessage | undefined, type: string, key: string) =>
    typeof message?.content === 'object'
      ? message.content.filter((block) => block.type === type).map((block) => (block as Record<string, unknown>)[key])
      : [];
  for (const [index, message] of messages.entries()) {
    const called = idsOf(message, 'tool_use', 'id');
    // After the last message there is nothing to look in, so a call in it counts as unanswered.
    const answered = idsOf(messages[index + 1], 'tool_result', 'tool_use_id');
    if (called.some((id) => !answered.includes(id))) return `Message ${index} holds a call without a result`;
    // If message 0 calls a and message 1 answers a and b, b is the loose end, and message 1 is
    // named.
    if (answered.some((id) => !called.includes(id))) return `Message ${index + 1} holds a result without a call`;
  }
  return undefined;
}
