/*
 * Checks that a message handed over from Home or History starts a turn in the chat of its own
 * workflow, wherever the person is by then. A scripted service answers from a queue filled in
 * advance, so the order of the queued answers has to match the order in which the turns begin.
 * Settling the desk lets the waiting turns follow one another before the chats, steps and requests
 * are compared.
 */
import { TestBed } from '@angular/core/testing';
import { beforeEach, describe, expect, it } from 'vitest';
import { readyEntry } from '../../workflow/feature/builder/testing/run-desk';
import { AssistantHandOffService } from './assistant-hand-off.service';
import { AssistantDesk } from './testing/assistant-desk';
import { calls, says } from './testing/scripted-service';

describe('what is said to the assistant on another page', () => {
  let desk: AssistantDesk;
  let handOffs: AssistantHandOffService;

  // Pairs each chat's workflow with its opening text, in the store's order. A first part that is
  // no text is passed on whole, so that a failure shows it.
  const askedAbout = () =>
    desk.assistant
      .conversations()
      .map(({ workflowId, messages }) => [workflowId, messages[0]?.parts[0]])
      .map(([id, part]) => [id, typeof part === 'object' && part.type === 'text' ? part.text : part]);
  // The prompt has to be set before the builder is entered, which is when it is picked up. Returns
  // the id of the new workflow.
  const beginOnHome = async (prompt: string) => {
    desk.leave();
    desk.manager.createBlank();
    desk.manager.pendingAssistantPrompt.set(prompt);
    desk.enter();
    await desk.settle();
    return desk.manager.id();
  };

  beforeEach(async () => {
    desk = new AssistantDesk();
    await desk.load(readyEntry('a'), readyEntry('b'));
    handOffs = TestBed.inject(AssistantHandOffService);
  });

  it('is the first message of the workflow that was begun with it on Home', async () => {
    desk.open('a');
    desk.service.will(calls(['add_step', { blockId: 'merge-pdfs' }]), says('Done.'));
    const id = await beginOnHome('Merge my invoices');
    await desk.settle();
    expect([desk.assistant.isOpen(), desk.manager.pendingAssistantPrompt()]).toEqual([true, null]);
    expect(askedAbout()).toEqual([[id, 'Merge my invoices']]);
    expect([desk.stepsOf(id), desk.stepsOf('a')]).toEqual([['Merge PDFs'], ['Optimize PDF']]);
    // The draft length is that of "Merge my invoices", 17 characters, and the count of 0 shows
    // that the message opened its chat.
    expect(desk.reported('AssistantMessageSent')).toEqual([
      { send_method: 'home_prompt', draft_length: 17, conversation_message_count: 0, turn_index: 0 },
    ]);
  });

  it('waits in sight with its own workflow while the assistant is at work, and is asked once', async () => {
    desk.open('a');
    let finish: (answer: ReturnType<typeof says>) => void = () => undefined;
    // Keeps the first request open until finish is called, so the assistant stays at work while
    // the other messages arrive.
    desk.service.will(() => new Promise((resolve) => (finish = resolve)));
    const turn = desk.agent.send('First');
    const id = await beginOnHome('Merge my invoices');
    expect(handOffs.waitingHere()).toEqual(['Merge my invoices']);
    const question = 'Why did b fail?';
    desk.assistant.setRunContext({ runId: 'run', workflowId: 'b', workflowName: 'b', logPath: '/run.log' });
    // The repeated question is dropped because the first call puts it on the waiting list before
    // it awaits anything. The text for "gone" does wait, but is discarded when its turn comes, as
    // no such workflow exists.
    await Promise.all([handOffs.say('b', question), handOffs.say('b', question), handOffs.say('gone', 'Why?')]);
    expect(handOffs.waitingHere()).toEqual(['Merge my invoices']);
    expect(desk.service.requests).toHaveLength(1);

    // The person leaves the run's page before the question is answered.
    desk.assistant.setRunContext(null);
    desk.open('a');
    desk.main.answer('file:read-text', 'b.pdf is locked');
    // The prompt from Home has waited longer and gets the first answer; the question about b gets
    // the second.
    desk.service.will(says('Done.'), calls(['get_run_log']));
    finish(says('Done.'));
    await turn;
    for (let i = 0; i < 5; i++) await desk.settle();
    // The log is read although the run context is null by now, since the run was kept with the
    // message. One single read also shows that the question was asked once.
    expect(desk.main.sent('file:read-text')).toEqual(['/run.log']);
    expect(JSON.stringify(desk.service.requests.at(-1)?.messages)).toContain('b.pdf is locked');
    expect(askedAbout()).toEqual([
      ['b', question],
      [id, 'Merge my invoices'],
      ['a', 'First'],
    ]);
    expect([desk.chat.workflowId, handOffs.waitingHere()]).toEqual(['a', []]);
  });

  it('ends a question that nobody has answered', async () => {
    desk.open('a');
    const ask = calls(['ask_question', { question: 'Shall I?', options: [{ label: 'Yes' }, { label: 'No' }] }]);
    // Answers in the order of the turns: "First" and "Something else" each get a question, the two
    // handed-over messages a text.
    desk.service.will(ask, says('Done.'), ask, says('Because of b.'));
    const turn = desk.agent.send('First');
    await desk.settle();
    const id = await beginOnHome('Merge my invoices');
    // This turn hangs on its question and ends only because the waiting prompt cancels it.
    await turn;
    await desk.settle();
    void desk.agent.send('Something else');
    await desk.settle();
    await handOffs.say('b', 'Why did b fail?');
    for (let i = 0; i < 3; i++) await desk.settle();
    expect(askedAbout()).toEqual([
      ['b', 'Why did b fail?'],
      [id, 'Merge my invoices'],
      ['a', 'First'],
    ]);
    // Four requests for four messages: the cancelled questions have caused no further ones.
    expect([desk.assistant.isWorking(), desk.service.requests.length]).toEqual([false, 4]);
  });
});
