/*
 * Drives the assistant's turn loop from outside: a test queues the service's answers on a desk,
 * sends a text, and then checks what was requested, what the chat shows, what is on the canvas and
 * what was reported. An answer with tool calls leads to a further request that carries their
 * results, so a single text can use up several queued answers. The desk is shared by all tests but
 * rebuilt before each one, with a blank workflow open. Answers must be queued before the text is
 * sent, because they are consumed in order while the turn runs.
 */
import { TestBed } from '@angular/core/testing';
import type { AssistantProblemKind } from '@orvend/assistant-utils';
import type { LlmStreamResult } from '@orvend/bridge-contract';
import { StepUndoService } from '@orvend/workflow-data-access';
import { beforeEach, describe, expect, it } from 'vitest';
import { AssistantDesk } from '../testing/assistant-desk';
import type { Call } from '../testing/scripted-service';
import { calls, fails, looseEndOf, says } from '../testing/scripted-service';

const ADD_OPTIMIZE: Call = ['add_step', { blockId: 'optimize-pdf' }];
const ADD_OCR: Call = ['add_step', { blockId: 'ocr-pdf' }];
const ASK: Call = ['ask_question', { question: 'Which?', options: [{ label: 'Small' }, { label: 'Searchable' }] }];

let desk: AssistantDesk;
/**
 * The history that is replayed to the service, as opposed to what the person sees in `shown`. The
 * two differ because tool results are stored in the history under the role `user`.
 */
const rolesInHistory = () => desk.chat.apiMessages.map(({ role }) => role);
/**
 * Flattens a message to its role, followed by the words of its text parts and the bare type of
 * other parts, so a tool card reads as 'tool'.
 */
const shown = () =>
  desk.chat.messages.map(({ role, parts }) => [
    role,
    ...parts.map((part) => (part.type === 'text' ? part.text : part.type)),
  ]);

beforeEach(() => {
  desk = new AssistantDesk();
  desk.manager.createBlank();
  desk.enter();
  return desk.settle();
});

describe('a turn', () => {
  it('builds what the person asked for, tells the service about it, and leaves a card to take it back', async () => {
    desk.service.will(calls(ADD_OPTIMIZE, ADD_OCR), says('There you are.'));
    await desk.say('Make my scans small');
    const [first, second] = desk.service.requests;
    expect(first).toMatchObject({
      executionMode: 'hybrid',
      currentWorkflow: { steps: [] },
      messages: [{ role: 'user', content: [{ type: 'text', text: 'Make my scans small' }] }],
    });
    // The workflow is read anew for every request, so the second one already contains the steps
    // that the first answer added.
    expect(second?.currentWorkflow).toMatchObject({ steps: [{ blockId: 'optimize-pdf' }, { blockId: 'ocr-pdf' }] });
    // Four entries for two visible messages: the text, the tool calls, their results and the
    // closing reply.
    expect(rolesInHistory()).toEqual(['user', 'assistant', 'user', 'assistant']);
    expect(shown()).toEqual([
      ['user', 'Make my scans small'],
      ['assistant', 'tool', 'tool', 'There you are.', 'steps'],
    ]);
    expect(desk.assistant.status()).toBe('idle');
    expect(desk.main.sent('settings:set')).toMatchObject([{ assistantConversations: [{ id: desk.chat.id }] }]);

    const card = desk.chat.messages.at(-1)?.parts.find((part) => part.type === 'steps');
    expect(card?.steps.map(({ name }) => name)).toEqual(['Optimize PDF', 'OCR']);
    // Both steps were added in one turn and share one undo id, so a single undo empties the canvas
    // and the stored copy.
    expect(TestBed.inject(StepUndoService).undo(card?.undoId ?? '')).toBe('undone');
    await desk.settle();
    expect([desk.stepsOnCanvas, desk.stepsOf(desk.manager.id())]).toEqual([[], []]);
  });

  it('lets the service mend a call that failed, and changes nothing by it', async () => {
    desk.service.will(calls(['add_step', { blockId: 'teleport' }]));
    await desk.say('Teleport them');
    expect(desk.service.requests[1]?.messages.at(-1)?.content).toMatchObject([{ type: 'tool_result', is_error: true }]);
    expect(desk.stepsOnCanvas).toEqual([]);
    expect(desk.reported('AssistantToolInvoked')).toMatchObject([
      { tool_name: 'add_step', ok: false, is_async: false },
    ]);
  });

  it('ends after 25 requests', async () => {
    // More answers than the limit allows, so the loop ends while the service still wants tools.
    // With one call per answer, 25 requests also make 25 tool calls.
    desk.service.will(...Array.from({ length: 30 }, () => calls(['get_workflow_state'])));
    await desk.say('Look');
    expect(desk.service.requests).toHaveLength(25);
    expect(desk.reported('AssistantLoopExhausted')).toEqual([{ iteration_count: 25, tool_call_count: 25 }]);
    expect([desk.assistant.status(), desk.chat.messages.at(-1)?.error]).toEqual(['idle', undefined]);
  });

  it('keeps a text that comes meanwhile out of the conversation', async () => {
    // Not awaited, so that the second text arrives while the first turn holds the lock; `send`
    // then returns without queueing it.
    const turn = desk.say('First');
    await desk.agent.send('Second');
    await turn;
    expect(desk.service.requests).toHaveLength(1);
    expect(shown()).toEqual([
      ['user', 'First'],
      ['assistant', 'Done.'],
    ]);
  });
});

it('Stop ends an answer that is arriving, once, and keeps what could be read of it out of the history', async () => {
  // No turn has run yet, so this returns early and adds nothing to the cancel requests counted
  // below.
  desk.agent.cancel();
  desk.service.will(calls(ADD_OCR), desk.service.hangs);
  // The main process never answers the cancel request.
  desk.main.answer('llm:cancel', () => new Promise(() => {}));
  const turn = desk.say('Make them searchable');
  // Waiting for the turn itself would block here, since its second request never finishes.
  await desk.settle();
  desk.agent.cancel();
  desk.agent.cancel();
  // The second request is the one in flight; the id of the first was cleared when its answer came.
  const [, requestId = ''] = desk.service.requests.map((request) => request.requestId);
  expect(desk.main.sent('llm:cancel')).toEqual([requestId]);
  // Text that arrives after the stop is dropped, which is why the chat shows 'Well' and not 'Well
  // then'.
  desk.main.push('llm:stream-event', { requestId, type: 'text_delta', text: ' then' });
  expect(desk.reported('AssistantStopped')).toMatchObject([{ had_partial_output: true, tool_call_count: 1 }]);
  // Resolves although neither the request nor its cancellation is answered, because the request is
  // raced against the stop of the turn.
  await turn;
  expect(shown().at(-1)).toEqual(['assistant', 'tool', 'Well', 'steps']);
  // The history ends with the tool results: a stopped turn returns before the partial reply is
  // added to it.
  expect([desk.chat.messages.at(-1)?.error, rolesInHistory()]).toEqual([undefined, ['user', 'assistant', 'user']]);
  expect(desk.reported('AssistantResponseCompleted')).toEqual([]);
});

describe('a failure of the service', () => {
  // A tool call whose stop reason isn't 'tool_use' is not carried out, so it would stay in the
  // history without a result unless it is removed when the turn ends.
  const cutOff = { ...calls(ADD_OPTIMIZE), stopReason: 'max_tokens' };
  const nonsense: LlmStreamResult = { ok: true, content: [{ type: 'tool_use', tool: 7 }], stopReason: 'tool_use' };
  const refusal: LlmStreamResult = { ...says(''), stopReason: 'refusal' };

  it.each<[string, LlmStreamResult | Error, AssistantProblemKind | undefined]>([
    ['a missing sign-in', fails('NotAuthorized'), 'signed-out'],
    ['a version that is too old', fails('UpgradeRequiredError'), 'app-too-old'],
    ['too many requests', fails('APIError'), 'unavailable'],
    ['a service that is down', fails('ServiceUnavailableError'), 'unavailable'],
    ['silence', fails('timeout'), 'stalled'],
    ['an error of its own', fails('OverloadedError'), 'generic'],
    ['a main process that fails', new Error('EPIPE'), 'generic'],
    ['nonsense', nonsense, 'generic'],
    ['nothing at all', { ok: true }, 'generic'],
    ['a refusal', refusal, 'declined'],
    ['an answer that was cut off', cutOff, undefined],
  ])('ends in its card and locks nothing: %s', async (_, failure, kind) => {
    // The request fails only after a tool call has succeeded.
    desk.service.will(calls(ADD_OCR), failure);
    await desk.say('Make them searchable');
    expect([desk.chat.messages.at(-1)?.errorKind, desk.assistant.isWorking()]).toEqual([kind, false]);
    // A tool call without its result must not remain in the history, whichever way the turn ended.
    expect(looseEndOf(desk.chat.apiMessages)).toBeUndefined();
    desk.service.will(says('Hello.'));
    await desk.say('Hello?');
    expect([shown().at(-1), desk.chat.messages.at(-1)?.error]).toEqual([['assistant', 'Hello.'], undefined]);
  });

  it('is tried again from where it happened, however often', async () => {
    // The first text uses two answers and the second text one; the third gets the desk's default
    // reply. That makes four requests, of which the last three must carry identical messages.
    desk.service.will(calls(ADD_OCR), fails('ServiceUnavailableError'), fails('timeout'));
    for (let attempt = 0; attempt < 3; attempt++) await desk.say('Make them searchable');
    const [, ...retried] = desk.service.requests.map(({ messages }) => messages);
    expect(retried).toEqual([retried[0], retried[0], retried[0]]);
    // One step despite three attempts: the retries resume after the successful tool call and don't
    // repeat it.
    expect(desk.stepsOnCanvas).toEqual(['ocr-pdf']);
  });
});

describe('a question', () => {
  let turn: Promise<void>;

  beforeEach(async () => {
    desk.service.will(calls(ASK, ADD_OCR), says('Good.'));
    // The turn stays pending until the question is settled, so its promise is kept for the tests
    // to await.
    turn = desk.agent.send('Clean up my scans');
    await desk.settle();
  });

  it('keeps the turn open until it is answered, and the reply goes below the answer', async () => {
    expect([desk.agent.isAwaitingAnswer(), desk.assistant.isAsking()]).toEqual([true, true]);
    desk.agent.answerQuestion({ answered: true, labels: ['Small', 'Searchable'] });
    await turn;
    expect(shown()).toEqual([
      ['user', 'Clean up my scans'],
      ['assistant'],
      ['user', 'Small, Searchable'],
      ['assistant', 'tool', 'tool', 'Good.', 'steps'],
    ]);
  });

  it('ends when the person says something in another chat, and its own says so', async () => {
    // Taken before the new conversation becomes the active one, to find the way back to the chat
    // with the question.
    const { id } = desk.chat;
    desk.assistant.newConversation();
    // Sending withdraws the open question and waits for the old turn to end before starting its
    // own. That turn makes no second request, so the queued 'Good.' goes to the new chat.
    await desk.say('Hello?');
    await turn;
    expect([shown(), desk.assistant.isWorking()]).toEqual([
      [
        ['user', 'Hello?'],
        ['assistant', 'Good.'],
      ],
      false,
    ]);
    expect(desk.assistant.conversations().map(({ apiMessages }) => looseEndOf(apiMessages))).toEqual([
      undefined,
      undefined,
    ]);
    desk.assistant.setActiveConversation(id);
    expect(desk.chat.messages.at(-1)?.parts[0]).toMatchObject({ label: 'Question not answered' });
  });

  it.each<[string, () => void]>([
    ['Stop is pressed', () => desk.agent.cancel()],
    ['its conversation is deleted', () => desk.assistant.deleteConversationsForWorkflow(desk.manager.id())],
  ])('ends when %s', async (_, end) => {
    end();
    // Deleting the conversation reaches `cancel` through an effect, which has to run before the
    // turn can end.
    await desk.settle();
    await turn;
    expect([desk.agent.isAwaitingAnswer(), desk.assistant.isWorking()]).toEqual([false, false]);
    expect(desk.service.requests).toHaveLength(1);
  });
});
