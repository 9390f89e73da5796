import { computed } from '@angular/core';
import { patchState, signalStore, withComputed, withMethods, withState } from '@ngrx/signals';
import type {
  AssistantConversation,
  AssistantFixOffer,
  AssistantProblemKind,
  AssistantQuestion,
  AssistantRunContext,
  AssistantStepsPart,
  AssistantToolPart,
} from '@orvend/assistant-utils';
import { titleAfterRename } from '@orvend/assistant-utils';
import type { LlmMessage } from '@orvend/bridge-data-access';
import {
  startConversation,
  withAssistantMessage,
  withError,
  withPart,
  withStreamedText,
  withUserMessage,
} from './conversation-changes';

/** "thinking": waiting for the service; "asking": waiting for the person's answer. */
export type AssistantStatus = 'idle' | 'thinking' | 'streaming' | 'running-tool' | 'asking';

export interface AssistantState {
  readonly isOpen: boolean;
  /** The workflow whose chats are listed, and to which a new chat belongs. */
  readonly activeWorkflowId: string | null;
  /** Of all workflows, the newest first. Only these are ever stored. */
  readonly conversations: readonly AssistantConversation[];
  /** The chat on screen. */
  readonly activeConversationId: string | null;
  readonly status: AssistantStatus;
  readonly activeToolLabel: string | null;
  /** The chat that the running turn writes into, whichever is on screen. */
  readonly workingConversationId: string | null;
  readonly pendingQuestion: AssistantQuestion | null;
  readonly pendingFix: AssistantFixOffer | null;
  readonly runContext: AssistantRunContext | null;
  /** Increased whenever the assistant has something to show in the builder, so that each time is noticed. */
  readonly builderRequests: number;
  /** Whether the builder's page is open. Otherwise the workflow in the builder isn't what the person is looking at. */
  readonly builderOpen: boolean;
  /** The person has left the builder during a turn, so its chat stays open until the turn ends. */
  readonly leavesAfterTurn: boolean;
}

const INITIAL_STATE: AssistantState = {
  isOpen: false,
  activeWorkflowId: null,
  conversations: [],
  activeConversationId: null,
  status: 'idle',
  activeToolLabel: null,
  workingConversationId: null,
  pendingQuestion: null,
  pendingFix: null,
  runContext: null,
  builderRequests: 0,
  builderOpen: false,
  leavesAfterTurn: false,
};

/** The state of the assistant: its chats, the running turn and the panel. */
export const AssistantStore = signalStore(
  { providedIn: 'root' },
  withState(INITIAL_STATE),
  withComputed((store) => ({
    activeConversation: computed(() => store.conversations().find(({ id }) => id === store.activeConversationId())),
    workflowConversations: computed(() => {
      const workflowId = store.activeWorkflowId();
      return workflowId ? store.conversations().filter((chat) => chat.workflowId === workflowId) : [];
    }),
    isWorking: computed(() => store.status() !== 'idle'),
    isWorkingOnActive: computed(
      () => store.status() !== 'idle' && store.workingConversationId() === store.activeConversationId(),
    ),
    isAsking: computed(() => store.status() === 'asking'),
  })),
  withMethods((store) => {
    const change = (id: string, changed: (chat: AssistantConversation) => AssistantConversation) => {
      const updatedAt = new Date().toISOString();
      patchState(store, ({ conversations }) => ({
        conversations: conversations.map((chat) => (chat.id === id ? { ...changed(chat), updatedAt } : chat)),
      }));
    };

    return {
      open: () => patchState(store, { isOpen: true }),
      close: () => patchState(store, { isOpen: false }),

      /** Shows the chats of a workflow, and opens the one with the running turn, or else the newest. */
      setActiveWorkflow: (activeWorkflowId: string) =>
        patchState(store, ({ conversations, workingConversationId }) => {
          const working = conversations.find(({ id }) => id === workingConversationId);
          return {
            activeWorkflowId,
            activeConversationId:
              working?.workflowId === activeWorkflowId ? working.id : newestOf(activeWorkflowId, conversations),
          };
        }),

      /** After every navigation. A chat belongs to its workflow: it is put away when the person leaves the builder. */
      setBuilderOpen(builderOpen: boolean): void {
        const leaves = !builderOpen && (store.builderOpen() || store.leavesAfterTurn());
        const leavesNow = leaves && !store.isWorking();
        patchState(store, {
          builderOpen,
          leavesAfterTurn: leaves && !leavesNow,
          ...(leavesNow && { activeWorkflowId: null, activeConversationId: null }),
        });
      },

      requestBuilder: () => patchState(store, ({ builderRequests }) => ({ builderRequests: builderRequests + 1 })),

      /** Assigns a chat to another workflow without changing what is on screen. */
      fileConversation: (id: string, workflowId: string) => change(id, (chat) => ({ ...chat, workflowId })),

      moveConversationToWorkflow(id: string, workflowId: string): void {
        change(id, (chat) => ({ ...chat, workflowId }));
        patchState(store, { activeWorkflowId: workflowId, activeConversationId: id });
      },

      /** Returns whether the title of a chat has changed with the name of its workflow. */
      renameWorkflow(workflowId: string, oldName: string, newName: string): boolean {
        const before = store.conversations();
        const conversations = before.map((chat) => {
          const title = chat.workflowId === workflowId ? titleAfterRename(chat.title, oldName, newName) : chat.title;
          return title === chat.title ? chat : { ...chat, title };
        });
        const hasChanged = conversations.some((chat, index) => chat !== before[index]);
        if (hasChanged) patchState(store, { conversations });
        return hasChanged;
      },

      /** Returns the remaining chats. */
      deleteConversationsForWorkflow(workflowId: string): readonly AssistantConversation[] {
        const all = store.conversations();
        const conversations = workflowId ? all.filter((chat) => chat.workflowId !== workflowId) : all;
        if (conversations.length < all.length) {
          const isActiveLeft = conversations.some(({ id }) => id === store.activeConversationId());
          patchState(store, { conversations, ...(!isActiveLeft && { activeConversationId: null }) });
        }
        return conversations;
      },

      conversationCountFor: (workflowId: string): number =>
        workflowId ? store.conversations().filter((chat) => chat.workflowId === workflowId).length : 0,

      /** The chat on screen stays there if it is among them: somebody may have begun it before the stored ones came. */
      loadConversations: (conversations: readonly AssistantConversation[]) =>
        patchState(store, ({ activeConversationId, activeWorkflowId }) => ({
          conversations,
          activeConversationId: conversations.some(({ id }) => id === activeConversationId)
            ? activeConversationId
            : newestOf(activeWorkflowId, conversations),
        })),

      /** Begins a chat. It is shown only if the panel lists the chats of its workflow. */
      newConversation(workflowId = store.activeWorkflowId() ?? ''): AssistantConversation {
        const chat = startConversation(workflowId);
        const isShown = workflowId === (store.activeWorkflowId() ?? '');
        patchState(store, ({ conversations }) => ({
          conversations: [chat, ...conversations],
          ...(isShown && { activeConversationId: chat.id }),
        }));
        return chat;
      },

      /** A fix that was offered about one chat doesn't follow the person into another. */
      setActiveConversation: (activeConversationId: string) =>
        patchState(store, { activeConversationId, pendingFix: null }),

      appendUserMessage: (id: string, text: string) => change(id, (chat) => withUserMessage(chat, text)),

      beginAssistantMessage(id: string): void {
        change(id, withAssistantMessage);
        patchState(store, { status: 'thinking', activeToolLabel: null, workingConversationId: id });
      },

      appendStreamText(id: string, text: string): void {
        change(id, (chat) => withStreamedText(chat, text));
        patchState(store, { status: 'streaming' });
      },

      appendToolPart: (id: string, part: AssistantToolPart) => change(id, (chat) => withPart(chat, part)),
      appendStepsPart: (id: string, part: AssistantStepsPart) => change(id, (chat) => withPart(chat, part)),

      /** Null after the last tool, while the service continues its answer. */
      setRunningTool: (activeToolLabel: string | null) =>
        patchState(store, { status: activeToolLabel === null ? 'thinking' : 'running-tool', activeToolLabel }),

      completeAssistantMessage(id: string, error?: string, errorKind?: AssistantProblemKind): void {
        change(id, (chat) => (error ? withError(chat, error, errorKind) : chat));
        patchState(store, {
          status: 'idle',
          activeToolLabel: null,
          workingConversationId: null,
          pendingQuestion: null,
        });
      },

      setApiMessages: (id: string, apiMessages: readonly LlmMessage[]) =>
        change(id, (chat) => ({ ...chat, apiMessages })),

      askQuestion: (pendingQuestion: AssistantQuestion) =>
        patchState(store, { pendingQuestion, status: 'asking', activeToolLabel: null }),
      clearQuestion: () => patchState(store, { pendingQuestion: null }),

      offerFix: (pendingFix: AssistantFixOffer | null) => patchState(store, { pendingFix }),
      setRunContext: (runContext: AssistantRunContext | null) => patchState(store, { runContext }),
    };
  }),
);

export type AssistantStore = InstanceType<typeof AssistantStore>;

function newestOf(workflowId: string | null, conversations: readonly AssistantConversation[]): string | null {
  return (workflowId && conversations.find((chat) => chat.workflowId === workflowId)?.id) || null;
}
