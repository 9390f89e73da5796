import { Injectable, computed, effect, inject, signal, untracked } from '@angular/core';
import type { AssistantConversation, AssistantRunContext } from '@orvend/assistant-utils';
import { AssistantAgentService } from './agent/assistant-agent.service';
import { AssistantWorkflows } from './agent/assistant-workflows';
import { AssistantHistoryService } from './assistant-history.service';
import { AssistantStore } from './assistant-store';

interface HandedText {
  readonly workflowId: string;
  readonly text: string;
  /** The run that it is about; by its turn the person may have left that. */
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

  /** In the order in which they came. */
  private readonly waiting = signal<readonly HandedText[]>([]);
  /** Before that, nobody knows which chat a text belongs to. */
  private readonly isHistoryRead = signal(false);

  /** Those about the workflow whose chats are shown. */
  readonly waitingHere = computed(() =>
    this.waiting()
      .filter(({ workflowId }) => workflowId === this.store.activeWorkflowId())
      .map(({ text }) => text),
  );

  constructor() {
    effect(() => {
      const [next] = this.waiting();
      if (next && this.isHistoryRead() && !this.store.isWorking()) untracked(() => this.begin(next));
    });
  }

  /** Asked again before it is answered, a question counts once. */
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
