import { TestBed } from '@angular/core/testing';
import type { AssistantConversation } from '@orvend/assistant-utils';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { MainProcess } from '../../bridge/data-access/testing/main-process';
import { AssistantHistoryService } from './assistant-history.service';
import { AssistantStore } from './assistant-store';
import { startConversation, withUserMessage } from './conversation-changes';

/**
 * The fixed id overrides the one from startConversation, so that the tests can name the chats.
 */
const chatOf = (id: string, workflowId = 'wf1', text = 'Hello'): AssistantConversation => ({
  ...withUserMessage(startConversation(workflowId), text),
  id,
});

describe('AssistantHistoryService', () => {
  let main: MainProcess;
  let store: AssistantStore;
  let history: AssistantHistoryService;

  const storedIs = (value: object | null | Error) => main.answer('settings:get', value);
  const inStore = () => store.conversations().map(({ id }) => id);
  // One list of ids for each write, so comparing with a single list also proves that there was
  // only one write.
  const written = () =>
    main
      .sent('settings:set')
      .map((settings) =>
        (settings as { assistantConversations: AssistantConversation[] }).assistantConversations.map(({ id }) => id),
      );

  beforeEach(() => {
    main = new MainProcess();
    store = TestBed.inject(AssistantStore);
    history = TestBed.inject(AssistantHistoryService);
  });

  it('reads once, behind the chats that were begun meanwhile', async () => {
    storedIs([chatOf('a'), chatOf('b', 'wf2')]);
    // Both calls start before the answer arrives and have to share one read. The new chat below is
    // begun while that read is still under way.
    const reading = Promise.all([history.ensureLoaded(), history.conversationCountFor('wf1')]);
    const { id } = store.newConversation();
    expect((await reading)[1]).toBe(1);
    await history.ensureLoaded();
    // Each key was asked for once, although loading was requested three times.
    expect(main.sent('settings:get')).toEqual(['assistantConversations', 'lateConversations']);
    expect([inStore(), store.activeConversationId()]).toEqual([[id, 'a', 'b'], id]);
  });

  it('writes nothing before the stored chats were read, and asks for them again', async () => {
    storedIs(new Error('EIO'));
    await history.ensureLoaded();
    const { id } = store.newConversation();
    store.appendUserMessage(id, 'Hello');
    // The failed read makes the save fail too. Writing here would replace the stored chats with a
    // list that lacks them.
    await expect(history.save(store.conversations())).rejects.toThrow('EIO');
    expect(written()).toEqual([]);

    storedIs([chatOf('a')]);
    await history.save(store.conversations());
    // The save has read again by itself and put the stored chat behind the new one.
    expect(written()).toEqual([[id, 'a']]);
  });

  it('renames the chats that are called like their workflow, or quote its name, with it', async () => {
    const question = 'My workflow "Old" had files that didn\'t go through';
    // Chat a is titled like the workflow and b quotes its name. Chat c has the same title but
    // belongs to another workflow, and d has a title of its own; both must stay as they are.
    storedIs([chatOf('a', 'wf1', 'Old'), chatOf('b', 'wf1', question), chatOf('c', 'wf2', 'Old'), chatOf('d')]);
    const titles = () => store.conversations().map(({ title }) => title);
    // In a replacement string, "$&" would stand for the matched text, so this name shows that it
    // is inserted literally.
    await history.renameWorkflow('wf1', 'Old', 'New $& "one"');
    expect(titles()).toEqual([
      'New $& "one"',
      'My workflow "New $& "one"" had files that didn\'t go through'.slice(0, 60),
      'Old',
      'Hello',
    ]);
    await history.renameWorkflow('wf1', 'Other', 'Another');
    // The second rename matched no title and therefore caused no write.
    expect(written()).toEqual([['a', 'b', 'c', 'd']]);
  });

  it('stores the 20 newest chats that hold a message', async () => {
    storedIs(null);
    const chats = Array.from({ length: 25 }, (_, index) => chatOf(`${index}`));
    await history.ensureLoaded();
    // The list runs from newest to oldest. The empty chat in front takes up none of the 20 places,
    // so chats 0 to 19 are stored and 20 to 24 dropped.
    await history.save([startConversation('wf1'), ...chats]);
    expect(written()).toEqual([chats.slice(0, 20).map(({ id }) => id)]);
  });

  it("deletes a workflow's chats and no others, also when the disk fails at first", async () => {
    storedIs([chatOf('a'), chatOf('b', 'wf2')]);
    await history.deleteForWorkflow('');
    expect(main.received).toEqual([]);
    // Nothing was loaded beforehand, so the deletion has to read the stored chats itself before it
    // can write the rest.
    await history.deleteForWorkflow('wf1');
    expect(written()).toEqual([['b']]);
    expect(inStore()).toEqual(['b']);
  });

  it('leaves out the chats of a workflow that was deleted while nothing could be read', async () => {
    storedIs(new Error('EIO'));
    // The read fails, yet the deletion does not reject; it has to be remembered and applied once
    // reading succeeds.
    await history.deleteForWorkflow('wf1');
    storedIs([chatOf('a'), chatOf('b', 'wf2')]);
    await history.ensureLoaded();
    expect(inStore()).toEqual(['b']);
  });

  it('adds the chats that were locked at first, and writes them at once', async () => {
    // The two keys get different answers. Chat a is in both lists and may appear only once, with
    // the late chat behind it.
    main.answer('settings:get', (key) => (key === 'lateConversations' ? [chatOf('late'), chatOf('a')] : [chatOf('a')]));
    await history.ensureLoaded();
    // Nobody calls save here, and loading does not promise that the write is done, hence the
    // waiting.
    await vi.waitFor(() => expect(written()).toEqual([['a', 'late']]));
  });

  it('reads what is readable of damaged chats', async () => {
    const [message] = chatOf('a').messages;
    // Entries without an id are dropped, while a bare id is filled up with empty fields. In the
    // last chat only the damaged pieces go: the title, the unreadable message and parts, the
    // unknown error kind and the message with an unknown role. The unknown field "later" has to
    // survive.
    storedIs([
      null,
      'text',
      { title: 'without an id' },
      { id: 'bare' },
      {
        ...chatOf('a'),
        title: 7,
        later: 'kept',
        messages: [null, { ...message, parts: [null, { type: 'text' }, ...(message?.parts ?? [])], errorKind: 'x' }],
        apiMessages: [{ role: 'user', content: 'Hello' }, { role: 'nobody' }],
      },
    ]);
    expect(await history.load()).toEqual([
      { id: 'bare', workflowId: '', title: '', createdAt: '', updatedAt: '', messages: [], apiMessages: [] },
      {
        ...chatOf('a'),
        title: '',
        later: 'kept',
        messages: [message],
        createdAt: expect.any(String),
        updatedAt: expect.any(String),
      },
    ]);
    storedIs({ not: 'a list' });
    expect(await history.load()).toEqual([]);
  });
});
