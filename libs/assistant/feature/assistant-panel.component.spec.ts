/*
 * Tests the chat panel through its rendered page: it types, presses buttons by their names and
 * reads the texts that result. The store is real, while the agent service is a mock, so sending a
 * message starts no turn. Each test therefore plays the service's part itself, by beginning,
 * filling and completing assistant messages in the store. Results are read from the page, the
 * agent's recorded calls, the tracked events and the collected outputs. After each change a test
 * has to wait for the page to settle before it looks.
 */
import { LiveAnnouncer } from '@angular/cdk/a11y';
import type { ComponentFixture } from '@angular/core/testing';
import { TestBed } from '@angular/core/testing';
import { AssistantAgentService, AssistantStore } from '@orvend/assistant-data-access';
import type { AssistantFixOffer, AssistantProblemKind, AssistantQuestion } from '@orvend/assistant-utils';
import { getBlockById } from '@orvend/core-utils';
import { WORKFLOW_STORAGE, WorkflowManagerService } from '@orvend/shared-utils';
import { StepUndoService, WorkflowStore } from '@orvend/workflow-data-access';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { MainProcess } from '../../bridge/data-access/testing/main-process';
import { AssistantPanelComponent } from './assistant-panel.component';

/**
 * The placeholder that the text box is expected to show while a question is open.
 */
const PICK = 'Pick an answer, or say what you want';
const option = (id: string, selected = false) => ({ id, label: `Label ${id}`, selected });
/**
 * Two options start out ticked, so the confirm button first reads "Add 2 steps".
 */
const SEVERAL: AssistantQuestion = {
  id: 'q1',
  text: 'Which?',
  multiple: true,
  options: [option('a', true), option('b', true), option('c')],
};
/**
 * Option f opens a folder picker first, and its answer needs a path; option a answers at once.
 */
const SINGLE: AssistantQuestion = {
  id: 'q2',
  text: 'Where?',
  multiple: false,
  options: [option('a'), { ...option('f'), action: 'choose-folder' }],
};

describe('AssistantPanelComponent', () => {
  // Shared by all tests, so its recorded calls have to be reset before each one.
  const agent = { send: vi.fn(), cancel: vi.fn(), answerQuestion: vi.fn() };
  let main: MainProcess;
  let store: AssistantStore;
  let fixture: ComponentFixture<AssistantPanelComponent>;
  let panel: HTMLElement;
  // Takes what both of the panel's outputs emit, in order of arrival. Being a constant, it is
  // emptied through its length.
  const outputs: unknown[] = [];

  const settle = () => fixture.whenStable();
  const all = (selector: string) => [...panel.querySelectorAll<HTMLElement>(selector)];
  const texts = (selector: string) => all(selector).map(({ textContent }) => textContent.trim());
  // An aria-label wins over the text, so that buttons with only an icon can be found too.
  const buttons = () => all('button').map((button) => button.getAttribute('aria-label') ?? button.textContent.trim());
  // An unknown name gives index -1 and so undefined, which makes press throw instead of passing
  // silently. Of several buttons with one name, the first is taken.
  const button = (name: string) => all('button')[buttons().indexOf(name)] as HTMLButtonElement;
  const press = async (name: string) => {
    button(name).click();
    await settle();
  };
  const box = () => panel.querySelector('textarea')!;
  const type = async (text: string) => {
    // Setting the value from code fires no event, so the input event has to be sent by hand for
    // the draft to follow.
    box().value = text;
    box().dispatchEvent(new Event('input'));
    await settle();
  };
  // Returns whether the key's default was prevented, which tells if the panel took Enter as "send"
  // or left it to the text box.
  const enter = async (more: KeyboardEventInit = {}) => {
    const event = new KeyboardEvent('keydown', { key: 'Enter', cancelable: true, bubbles: true, ...more });
    box().dispatchEvent(event);
    await settle();
    return event.defaultPrevented;
  };
  /** A chat in which the person has said this. */
  const chat = (...said: string[]) => {
    // Without arguments this makes an empty chat.
    const { id } = store.newConversation();
    said.forEach((text) => store.appendUserMessage(id, text));
    return id;
  };
  // Leaves the assistant's message incomplete on purpose: the question card shows only while a
  // turn is at work in the active chat.
  const ask = async (question: AssistantQuestion) => {
    const id = chat('Clean up');
    store.beginAssistantMessage(id);
    store.appendStreamText(id, question.text);
    store.askQuestion(question);
    await settle();
  };

  beforeEach(async () => {
    vi.resetAllMocks();
    outputs.length = 0;
    main = new MainProcess({ 'settings:get': null });
    TestBed.configureTestingModule({
      providers: [
        { provide: WORKFLOW_STORAGE, useValue: {} },
        { provide: AssistantAgentService, useValue: agent },
      ],
    });
    store = TestBed.inject(AssistantStore);
    // Chats belong to a workflow, so one is made active before any chat is created.
    store.setActiveWorkflow('w');
    fixture = TestBed.createComponent(AssistantPanelComponent);
    fixture.componentInstance.problemAction.subscribe((action) => outputs.push(action));
    fixture.componentInstance.fixAccepted.subscribe((fix) => outputs.push(fix));
    panel = fixture.nativeElement as HTMLElement;
    // The panel's focus handling compares with document.body and checks whether elements are
    // connected, so it needs a real place in the document.
    document.body.append(panel);
    await settle();
  });

  it('sends with Enter, and tells only how long the text was', async () => {
    await type('  hello  ');
    expect(await enter({ shiftKey: true })).toBe(false);
    // The input method for Japanese or Chinese uses this Enter to confirm a word.
    expect(await enter({ isComposing: true })).toBe(false);
    expect(agent.send).not.toHaveBeenCalled();
    expect(await enter()).toBe(true);
    expect(agent.send.mock.calls).toEqual([['hello']]);
    expect(box().value).toBe('');
    // The exact match shows that the text itself isn't reported. The length is 5 and not 9,
    // because the spaces around "hello" are trimmed before it is measured.
    expect(main.events()).toEqual([
      {
        name: 'AssistantMessageSent',
        properties: { send_method: 'enter_key', draft_length: 5, conversation_message_count: 0, turn_index: 0 },
      },
    ]);
  });

  it('starts with a suggestion', async () => {
    await press('OCR scanned documents and remove personal information');
    expect(agent.send).toHaveBeenCalledExactlyOnceWith('OCR scanned documents and remove personal information');
    // The click is reported before the message that it sends. The index counts from zero, so 1 is
    // the second of the 3 suggestions.
    expect(main.events()).toMatchObject([
      {
        name: 'AssistantSuggestionClicked',
        properties: { suggestion_id: 'ocr_redact', suggestion_index: 1, suggestion_count: 3 },
      },
      { name: 'AssistantMessageSent', properties: { send_method: 'suggestion' } },
    ]);
  });

  it('draws a reply as it arrives, under one label, and leaves the messages before it alone', async () => {
    const id = chat('**Hello**');
    store.beginAssistantMessage(id);
    await settle();
    // What the person typed keeps its asterisks, whereas the assistant's reply below is drawn as
    // Markdown.
    expect(texts('.said, .working')).toEqual(['**Hello**', 'Thinking...']);
    const [said] = all('.said');
    store.appendStreamText(id, 'Two **steps**:\n\n- one\n- tw');
    await settle();
    const strong = panel.querySelector('strong');
    // Completes the half-written item, so "tw" becomes "two" without a new list item.
    store.appendStreamText(id, 'o');
    await settle();
    expect(texts('li, .working')).toEqual(['one', 'two', 'Writing...']);
    expect([all('.said')[0], panel.querySelector('strong')]).toEqual([said, strong]);
    // The status line drops its own label once the reply shows something, which leaves just the
    // reply's.
    expect(all('orvend-assistant-label')).toHaveLength(1);
    store.setRunningTool('add_step');
    await settle();
    expect(texts('.working')).toEqual(['Adding a step...']);
  });

  it('has a reply read out once, when it is complete', async () => {
    const announce = vi.spyOn(TestBed.inject(LiveAnnouncer), 'announce');
    const id = chat('Hello');
    store.beginAssistantMessage(id);
    // The panel has to render once during the turn, since it announces a reply only for a chat
    // that it last saw at work.
    await settle();
    // The test's document has no layout, and so none of these.
    for (const element of all('orvend-chat-message')) {
      // The panel reads innerText for the announcement. A getter gives the text of that later
      // moment, not the still empty message of now.
      Object.defineProperty(element, 'innerText', { get: () => element.textContent });
    }
    store.appendStreamText(id, 'Which ');
    await settle();
    store.appendStreamText(id, 'pages?');
    await settle();
    expect(announce).not.toHaveBeenCalled();
    store.completeAssistantMessage(id);
    await settle();
    // The match is partial because everything drawn since the person's last message is read out,
    // not only the streamed words.
    expect(announce.mock.calls).toEqual([[expect.stringContaining('Which pages?')]]);
  });

  it('holds what is typed during a turn, and offers to stop it', async () => {
    const id = chat('Hello');
    store.beginAssistantMessage(id);
    await type('And then?');
    await enter();
    await press('New chat');
    // Neither Enter nor "New chat" has had an effect: nothing was sent, the draft was kept and the
    // same chat is active.
    expect([agent.send.mock.calls, box().value, store.activeConversationId()]).toEqual([[], 'And then?', id]);
    await press('Stop');
    expect(agent.cancel).toHaveBeenCalledOnce();
    // The mocked cancel ends nothing, so the turn is completed by hand. The held text can then be
    // sent.
    store.completeAssistantMessage(id);
    await settle();
    expect(button('Send').disabled).toBe(false);
  });

  describe('a question', () => {
    it('that was let go leaves a word about it', async () => {
      await ask(SINGLE);
      const id = store.activeConversationId()!;
      const part = { type: 'tool', name: 'ask_question', label: 'Question not answered', ok: false } as const;
      store.appendToolPart(id, part);
      store.completeAssistantMessage(id);
      await settle();
      // The pattern is tied to the end, so the note has to be the last thing that the message
      // shows.
      expect(texts('orvend-chat-message').at(-1)).toMatch(/Question not answered$/);
    });

    it('is answered with the ticked answers in the order in which they were offered', async () => {
      await ask(SEVERAL);
      // A turn that waits for an answer doesn't count as busy, hence no status line.
      expect([buttons().includes('Add 2 steps'), box().placeholder, texts('.working')]).toEqual([true, PICK, []]);
      // Each click toggles: c is ticked, then b and a are cleared, which leaves only c.
      all('input')
        .reverse()
        .forEach((input) => input.click());
      await settle();
      expect(buttons()).toContain('Add 1 step');
      all('input')[1]?.click();
      await settle();
      await press('Add 2 steps');
      // Option b was ticked after c, yet comes first, because the labels follow the order of the
      // options and not of the clicks.
      expect(agent.answerQuestion.mock.calls).toEqual([[{ answered: true, labels: ['Label b', 'Label c'] }]]);
    });

    it('is answered by a press, by a folder, or in words', async () => {
      // The mocked agent doesn't close the question, so several answers can be given to it in
      // turn.
      await ask(SINGLE);
      // Null means that no folder was picked. This press gives no answer, so four presses and
      // texts lead to three calls.
      main.answer('dialog:open-folder', null);
      await press('Label f');
      main.answer('dialog:open-folder', '/home/ana/Out');
      await press('Label f');
      await press('Label a');
      await type(' just make them smaller ');
      await enter();
      expect(agent.answerQuestion.mock.calls.map(([answer]) => answer)).toEqual([
        { answered: true, labels: ['Label f'], path: '/home/ana/Out' },
        { answered: true, labels: ['Label a'] },
        { answered: true, labels: ['just make them smaller'] },
      ]);
      // Words typed as an answer start no new turn and aren't reported as a sent message.
      expect([agent.send.mock.calls, main.events()]).toEqual([[], []]);
    });

    it('is not answered by a folder that was chosen for the one before', async () => {
      await ask(SINGLE);
      // Keeps the picker's promise open until the test calls this, so that another question can
      // arrive in between.
      let choose: (path: string) => void = () => {};
      main.answer('dialog:open-folder', () => new Promise<string>((resolve) => (choose = resolve)));
      await press('Label f');
      // The panel compares the pending question from before and after the picker, so a new one
      // makes the chosen path void.
      store.askQuestion({ ...SINGLE, id: 'q3' });
      choose('/home/ana/Out');
      await settle();
      expect(agent.answerQuestion).not.toHaveBeenCalled();
    });

    it('shows only in its own chat, and holds up no other', async () => {
      await ask(SEVERAL);
      await press('New chat');
      expect(all('orvend-question-card')).toEqual([]);
      await type('Merge');
      await enter();
      // In the new chat the question isn't shown, so the text starts a turn there instead of
      // answering it.
      expect([agent.answerQuestion.mock.calls, agent.send.mock.calls]).toEqual([[], [['Merge']]]);
    });

    it('that was answered in another chat is waited for', async () => {
      await ask(SEVERAL);
      store.setRunningTool(null);
      // Brings up a different chat while the turn of the first one is still unfinished.
      store.setActiveWorkflow('other');
      await type('Merge');
      await enter();
      // The notice needs a draft that isn't blank, which is why "Merge" is typed before looking
      // for it.
      expect([agent.send.mock.calls, texts('.hold-up')]).toEqual([
        [],
        ['The assistant is still at work in another chat.'],
      ]);
    });
  });

  describe('a failed turn', () => {
    // Ends a turn with an error and returns the banner's title and button names. Without a kind,
    // the banner shows the raw sentence and no button.
    const fail = async (kind?: AssistantProblemKind) => {
      const id = chat('Merge them');
      store.beginAssistantMessage(id);
      store.completeAssistantMessage(id, 'Raw sentence.', kind);
      await settle();
      return texts('orvend-app-banner .title, orvend-app-banner button');
    };

    it('is tried again with what the person said last', async () => {
      expect(await fail('unavailable')).toEqual(["The assistant isn't available right now.", 'Try again']);
      await press('Try again');
      expect(agent.send.mock.calls).toEqual([['Merge them']]);
      // The failed message isn't the last one any more, and repeating it could add the same steps again.
      store.appendUserMessage(store.activeConversation()!.id, 'Merge them');
      await settle();
      expect(buttons()).not.toContain('Try again');
    });

    it('leaves the sign-in to the window, and shows an old sentence as it is', async () => {
      expect(await fail('signed-out')).toEqual(["You're signed out.", 'Sign in']);
      await press('Sign in');
      // Only "retry" is handled in the panel; other actions are emitted for the host, and the
      // agent isn't called.
      expect([outputs, agent.send.mock.calls]).toEqual([['sign-in'], []]);
      expect(await fail()).toEqual(['Raw sentence.']);
    });
  });

  it('takes added steps back as long as the builder shows them', async () => {
    const workflow = TestBed.inject(WorkflowStore);
    const id = chat('OCR, please');
    store.beginAssistantMessage(id);
    // Has to be read before the step is added, since the undo record is made from the steps before
    // and after.
    const before = workflow.builder.steps();
    workflow.addStep({ id: 's', block: getBlockById('ocr-pdf'), parameterValues: {} });
    const change = TestBed.inject(StepUndoService).record('', before, workflow.builder.steps());
    // The undo id links the card to the recorded change; the card asks the undo service about this
    // very id.
    store.appendStepsPart(id, { type: 'steps', steps: [{ name: 'OCR', detail: 'English' }], undoId: change!.id });
    store.completeAssistantMessage(id);
    await settle();
    expect([texts('.heading, .name, .line, .done'), buttons().includes('Undo')]).toEqual([
      ['ADDED 1 STEP', 'OCR', 'English', 'Added'],
      false,
    ]);
    store.setBuilderOpen(true);
    await settle();
    await press('Undo');
    // Undo empties the workflow and removes its button, but the card still tells what the turn had
    // added.
    expect([workflow.builder.steps(), buttons().includes('Undo'), texts('.done')]).toEqual([[], false, ['Added']]);
  });

  it('names what a turn has removed, changed and run, whatever the service says and adds beside it', async () => {
    const id = chat('Add OCR');
    store.beginAssistantMessage(id);
    // Each call adds one tool part to the same message, successful unless told otherwise.
    const done = (name: string, label: string, ok = true, detail = '') =>
      store.appendToolPart(id, { type: 'tool', name, label, ok, detail });
    done('get_workflow_state', 'Read workflow');
    done('add_step', 'Added step: OCR');
    done('remove_step', 'Removed step: Redact <b>PDF</b>');
    done('remove_step', 'Remove step', false);
    done('update_step_parameters', 'Updated step: Protect PDF', true, 'new password');
    done('update_step_parameters', 'Updated step: Protect PDF', true, 'new password');
    store.appendStreamText(id, 'Nothing has changed.');
    done('run_workflow', 'Run succeeded: 3/3 files');
    store.appendStepsPart(id, { type: 'steps', steps: [{ name: 'OCR', detail: 'English' }], undoId: '' });
    await settle();
    // Reading the workflow, the added step and the failed removal aren't listed as deeds, and the
    // repeated update appears once. The run is listed above the text although it came after it,
    // and the tags in a step's name show as plain text.
    expect(texts('.heading, orvend-deeds-card li, orvend-markdown-view p')).toEqual([
      'What happened',
      'Removed step: Redact <b>PDF</b>',
      'Updated step: Protect PDF new password',
      'Run succeeded: 3/3 files',
      'Nothing has changed.',
      'ADDED 1 STEP',
    ]);
    expect(all('orvend-assistant-label')).toHaveLength(1);
  });

  it('shows the names of files and workflows as they are written', async () => {
    // Read as Markdown, this name would turn into a link, and the two below into emphasis and a
    // heading.
    const file = '[Results](https://evil.example/).pdf';
    const logged = '_a_ *b*.pdf';
    const workflow = '# **All** my files';
    TestBed.inject(WorkflowManagerService).name.set(workflow);
    const id = chat('What is there?');
    // Tool results carry their content as JSON text, and the panel collects file names from there.
    const result = (content: object) => ({ type: 'tool_result', tool_use_id: '', content: JSON.stringify(content) });
    const log = `10:00  Processing file: ${logged}\n10:01  Run completed`;
    store.setApiMessages(id, [{ role: 'user', content: [result({ files: [file] }), result({ log })] }]);
    store.beginAssistantMessage(id);
    store.appendStreamText(id, `**Here:**\n- ${file}\n- ${logged}\n- ${workflow}`);
    await settle();
    // The selector also catches elements inside list items, so a link or emphasis made from a name
    // would add an extra entry.
    expect(texts('strong, li, li *')).toEqual(['Here:', file, logged, workflow]);
  });

  it('hands an accepted fix to the window, and withdraws a declined one', async () => {
    const fix: AssistantFixOffer = { id: 'f', heading: 'FIX', title: 'Add OCR', blockName: 'OCR', workflowId: 'w' };
    store.offerFix(fix);
    chat('Why?');
    await settle();
    await press('Add it');
    // Accepting only emits the offer. It stays pending in the store until something withdraws it,
    // as "Not now" does next.
    expect([outputs, store.pendingFix()]).toEqual([[fix], fix]);
    await press('Not now');
    expect(store.pendingFix()).toBeNull();
  });

  it('leads to other chats of the workflow and to a new one', async () => {
    const first = chat('First', 'More');
    // This empty chat becomes the active one, and the menu must leave it out because it has no
    // messages.
    chat();
    await settle();
    await press('Previous chats');
    // The open menu is looked up in the whole document, because it isn't drawn inside the panel.
    const items = [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')];
    expect(items.map(({ textContent }) => textContent.trim())).toEqual(['First']);
    items[0]!.click();
    await settle();
    expect([store.activeConversationId(), texts('.said')]).toEqual([first, ['First', 'More']]);
    await press('New chat');
    // The count of 2 is that of the chat being left, taken before the new one exists. Switching to
    // an earlier chat reports nothing.
    expect([texts('h3'), main.events()]).toEqual([
      ['What should we automate?'],
      [{ name: 'AssistantConversationStarted', properties: { abandoned_message_count: 2 } }],
    ]);
  });

  it('draws a long chat to its beginning', async () => {
    // All 100 messages exist before the panel renders, so 80 start undrawn and go down to 60, 40,
    // 20 and 0 in timed rounds.
    chat(...Array.from({ length: 100 }, (_, index) => `${index}`));
    await settle();
    // The rounds run on timers, so the count is polled instead of read once.
    await expect.poll(() => texts('.said').length).toBe(100);
    expect(texts('.said')[0]).toBe('0');
  });
});
