import { Injectable, computed, effect, inject, signal, untracked } from '@angular/core';
import type { AssistantConversation, AssistantRunContext } from '@orvend/assistant-utils';
import { AssistantAgentService } from './agent/assistant-agent.service';
import { AssistantWorkflows } from './agent/assistant-workflows';
import { AssistantHistoryService } from './assistant-history.service';
import { AssistantStore } from './assistant-store';

interface HandedText {
  readonly workflowId: string;
  readonly text: string;
  /** The run that the text is about, kept because the person may leave its page before the turn begins. */
  readonly run: AssistantRunContext | null;
}

/**
 * Takes what was said to the assistant on another page. While it is at work, the text waits with its own workflow, and
 * then begins a turn there, wherever the person is by then.
 */
@Injectable({ providedIn: 'root' })
export class AssistantHandOffService {
  private readonly store = inject(AssistantStore);
  private readonly agent = inject(AssistantAgentService);
  private readonly history = inject(AssistantHistoryService);
  private readonly workflows = inject(AssistantWorkflows);

  /** Waiting messages, oldest first. */
  private readonly waiting = signal<readonly HandedText[]>([]);
  /** Whether the stored chats are loaded; before that, the right chat for a message is unknown. */
  private readonly isHistoryRead = signal(false);

  /** The waiting messages for the workflow whose chats are shown. */
  readonly waitingHere = computed(() =>
    this.waiting()
      .filter(({ workflowId }) => workflowId === this.store.activeWorkflowId())
      .map(({ text }) => text),
  );

  constructor() {
    effect(() => {
      const [next] = this.waiting();
      if (!next || !this.isHistoryRead()) return;
      // A question that nobody answers would hold up the text for ever.
      if (this.store.isAsking()) untracked(() => this.agent.cancel());
      else if (!this.store.isWorking()) untracked(() => this.begin(next));
    });
  }

  /** Hands over a message. The same message is ignored while it is still waiting or being answered. */
  async say(workflowId: string, text: string): Promise<void> {
    const isKnown = this.waiting().some((other) => other.workflowId === workflowId && other.text === text);
    if (isKnown || this.isAnswering(workflowId, text)) return;
    const run = this.store.runContext();
    this.waiting.update((texts) => [...texts, { workflowId, text, run }]);
    await this.history.ensureLoaded();
    this.isHistoryRead.set(true);
  }

  private begin({ workflowId, text, run }: HandedText): void {
    this.waiting.update(([, ...others]) => others);
    // Unless the workflow was deleted meanwhile.
    if (this.workflows.exists(workflowId)) void this.agent.send(text, this.chatAbout(workflowId), run);
  }

  private chatAbout(workflowId: string): AssistantConversation {
    const shown = this.store.activeConversation();
    if (shown?.workflowId === workflowId) return shown;
    const newest = this.store.conversations().find((chat) => chat.workflowId === workflowId);
    return newest ?? this.store.newConversation(workflowId);
  }

  private isAnswering(workflowId: string, text: string): boolean {
    const working = this.store.conversations().find(({ id }) => id === this.store.workingConversationId());
    const asked = working?.messages.findLast(({ role }) => role === 'user')?.parts[0];
    return working?.workflowId === workflowId && asked?.type === 'text' && asked.text === text;
  }
}
