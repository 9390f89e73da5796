/*
 * Drives the assistant's store through its public methods and checks its signals after them,
 * without a service or a bridge. The chats come from loadConversations or newConversation, and a
 * turn is played by hand in the order in which a real one calls the store: begin, stream, tools,
 * question, complete. Most expectations turn on two ids that may differ, the chat on screen and
 * the chat that the running turn writes into.
 */
import { TestBed } from '@angular/core/testing';
import type { AssistantFixOffer, AssistantQuestion } from '@orvend/assistant-utils';
import { beforeEach, describe, expect, it } from 'vitest';
import { AssistantStore } from './assistant-store';
import { startConversation } from './conversation-changes';

/**
 * The fixed id replaces the random one, so that expectations can name the chat.
 */
const chatOf = (id: string, workflowId: string) => ({ ...startConversation(workflowId), id });
const QUESTION: AssistantQuestion = { id: 'q', text: 'Which?', multiple: false, options: [] };
const FIX: AssistantFixOffer = { id: 'f', heading: '', title: '', blockName: 'OCR', workflowId: 'wf1' };

describe('AssistantStore', () => {
  let store: AssistantStore;
  const ids = () => store.workflowConversations().map(({ id }) => id);
  const lastMessage = () => store.activeConversation()?.messages.at(-1);

  beforeEach(() => {
    store = TestBed.inject(AssistantStore);
  });

  it('shows the newest chat of the workflow that is open, and lists only its chats', () => {
    // "Newest" means first in the list, as no dates are compared: of a and c, both in wf1, a is
    // opened.
    store.loadConversations([chatOf('a', 'wf1'), chatOf('b', 'wf2'), chatOf('c', 'wf1')]);
    expect(store.activeConversationId()).toBeNull();
    store.setActiveWorkflow('wf1');
    expect([store.activeConversationId(), ids()]).toEqual(['a', ['a', 'c']]);
    store.setActiveWorkflow('wf3');
    expect([store.activeConversationId(), ids()]).toEqual([null, []]);
    expect(['wf1', 'wf2', 'wf3', ''].map((id) => store.conversationCountFor(id))).toEqual([2, 1, 0, 0]);

    store.setActiveWorkflow('wf2');
    // An empty id matches no workflow, so all three chats come back and none is deleted.
    expect(store.deleteConversationsForWorkflow('')).toHaveLength(3);
    expect(store.deleteConversationsForWorkflow('wf1').map(({ id }) => id)).toEqual(['b']);
    expect(store.activeConversationId()).toBe('b');
    store.deleteConversationsForWorkflow('wf2');
    expect(store.activeConversationId()).toBeNull();
  });

  it('writes a turn into its own chat, whichever is on screen', () => {
    store.setActiveWorkflow('wf1');
    const { id, title, workflowId } = store.newConversation();
    expect([title, workflowId]).toEqual(['New chat', 'wf1']);
    store.appendUserMessage(id, 'x'.repeat(70));
    store.beginAssistantMessage(id);
    store.appendStreamText(id, 'Hello');
    // Joins the text part that "Hello" began, so the two pieces count as one part below.
    store.appendStreamText(id, ' world');
    store.setRunningTool('add_step');
    expect([store.status(), store.activeToolLabel()]).toEqual(['running-tool', 'add_step']);
    store.appendToolPart(id, { type: 'tool', name: 'add_step', label: 'Added step: OCR', ok: true });
    store.setRunningTool(null);
    store.askQuestion(QUESTION);
    expect([store.isAsking(), store.isWorkingOnActive()]).toEqual([true, true]);
    // The new chat belongs to wf1 too and takes the screen, while the turn stays with the first
    // one.
    store.newConversation();
    expect([store.isWorking(), store.isWorkingOnActive()]).toEqual([true, false]);

    // The tool part is now the last one, so this begins a third part instead of continuing "Hello
    // world".
    store.appendStreamText(id, 'Done');
    // Completing also drops the open question, though nobody has answered it.
    store.completeAssistantMessage(id, 'Too busy', 'unavailable');
    store.setActiveConversation(id);
    expect([store.status(), store.workingConversationId(), store.pendingQuestion()]).toEqual(['idle', null, null]);
    expect(store.activeConversation()?.title).toBe('x'.repeat(60));
    expect(lastMessage()).toMatchObject({
      role: 'assistant',
      parts: [{ text: 'Hello world' }, { type: 'tool' }, { text: 'Done' }],
      error: 'Too busy',
      errorKind: 'unavailable',
    });
  });

  it('leads back to the chat in which the assistant is at work', () => {
    store.loadConversations([chatOf('a', 'wf1'), chatOf('b', 'wf2'), chatOf('c', 'wf1')]);
    // Without the running turn, a would be opened on the return to wf1, because it stands before
    // c.
    store.beginAssistantMessage('c');
    store.setActiveWorkflow('wf2');
    store.setActiveWorkflow('wf1');
    expect([store.activeConversationId(), store.isWorkingOnActive()]).toEqual(['c', true]);
  });

  it('is free again when the chat of the running turn was deleted', () => {
    const { id } = store.newConversation();
    store.beginAssistantMessage(id);
    // The turn's chat is gone, so completing finds nothing to change, yet it must still set the
    // status back to idle.
    store.loadConversations([]);
    store.completeAssistantMessage(id);
    expect(store.isWorking()).toBe(false);
  });

  it('puts the chat away when the person leaves the builder, but not during a turn', () => {
    store.loadConversations([chatOf('a', 'wf1')]);
    const enter = () => {
      store.setBuilderOpen(true);
      store.setActiveWorkflow('wf1');
    };
    enter();
    store.setBuilderOpen(false);
    expect([store.activeWorkflowId(), store.activeConversationId()]).toEqual([null, null]);

    enter();
    store.beginAssistantMessage('a');
    // The turn is running, so the store only remembers that the person has left.
    store.setBuilderOpen(false);
    store.completeAssistantMessage('a');
    expect(store.activeConversationId()).toBe('a');
    // Completing doesn't put the chat away by itself. The next navigation does, even though the
    // builder was closed already.
    store.setBuilderOpen(false);
    expect(store.activeConversationId()).toBeNull();

    // A chat that was opened on another page stays open when the person navigates on.
    store.setActiveWorkflow('wf1');
    // The builder wasn't open before this call and no leaving is pending, so nothing is put away.
    store.setBuilderOpen(false);
    expect(store.activeConversationId()).toBe('a');
  });

  it('keeps an offered fix for the chat that it opens, and withdraws it in another', () => {
    store.offerFix(FIX);
    const { id } = store.newConversation();
    expect(store.pendingFix()).toBe(FIX);
    // The chat is on screen already. Choosing it explicitly is what withdraws the fix, whereas
    // beginning it left the fix alone.
    store.setActiveConversation(id);
    expect(store.pendingFix()).toBeNull();
  });

  it('moves a chat to the workflow that the assistant began', () => {
    // No workflow is active, so the chat begins with an empty workflow id.
    const { id } = store.newConversation();
    store.moveConversationToWorkflow(id, 'wf9');
    expect([store.activeWorkflowId(), store.activeConversation()?.workflowId]).toEqual(['wf9', 'wf9']);
  });
});
