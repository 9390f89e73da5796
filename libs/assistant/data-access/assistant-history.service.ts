import { Injectable, inject } from '@angular/core';
import type { AssistantConversation } from '@orvend/assistant-utils';
import { BridgeService } from '@orvend/bridge-data-access';
import { AssistantStore } from './assistant-store';
import { readStoredConversations } from './stored-conversations';

/** How many chats are stored; older ones are dropped. */
export const MAX_CONVERSATIONS = 20;

/** Reads the stored chats once and writes them whole. Nothing is written before they were read: it would replace them. */
@Injectable({ providedIn: 'root' })
export class AssistantHistoryService {
  private readonly bridge = inject(BridgeService);
  private readonly store = inject(AssistantStore);

  private reading: Promise<void> | undefined;
  private isRead = false;
  /** Ids of deleted workflows, whose chats must not be loaded again. */
  private readonly deletedWorkflows = new Set<string>();

  /** Loads the stored chats. Never rejects; after a failure the next call tries again. */
  async ensureLoaded(): Promise<void> {
    try {
      await this.read();
    } catch {
      // The person can chat all the same; what was stored stays as it is.
    }
  }

  async load(): Promise<AssistantConversation[]> {
    return readStoredConversations(await this.bridge.invoke('settings:get', 'assistantConversations'));
  }

  async conversationCountFor(workflowId: string): Promise<number> {
    if (!workflowId) return 0;
    await this.ensureLoaded();
    return this.store.conversationCountFor(workflowId);
  }

  /** Never fails: until the next save, only the stored titles are old. */
  async renameWorkflow(workflowId: string, oldName: string, newName: string): Promise<void> {
    await this.ensureLoaded();
    if (!this.store.renameWorkflow(workflowId, oldName, newName)) return;
    await this.save(this.store.conversations()).catch(() => undefined);
  }

  /** Never fails: the workflow goes, whatever becomes of its chats. */
  async deleteForWorkflow(workflowId: string): Promise<void> {
    if (!workflowId) return;
    this.deletedWorkflows.add(workflowId);
    this.store.deleteConversationsForWorkflow(workflowId);
    try {
      await this.save(this.store.conversations());
    } catch {
      // The chats are removed from the disk with the next save.
    }
  }

  /** Fails when the list can't be written, or the stored one not be read before. */
  async save(conversations: readonly AssistantConversation[]): Promise<void> {
    let complete = conversations;
    if (!this.isRead) {
      await this.read();
      complete = this.store.conversations();
    }
    const kept = complete.filter(({ messages }) => messages.length > 0).slice(0, MAX_CONVERSATIONS);
    await this.bridge.invoke('settings:set', { assistantConversations: kept });
  }

  private read(): Promise<void> {
    this.reading ??= this.addStored().catch((error: unknown) => {
      this.reading = undefined;
      throw error;
    });
    return this.reading;
  }

  /** Chats that somebody has begun meanwhile stay, in front of the stored ones. */
  private async addStored(): Promise<void> {
    const stored = (await this.load()).filter(({ workflowId }) => !this.deletedWorkflows.has(workflowId));
    if (stored.length > 0) this.store.loadConversations([...this.store.conversations(), ...stored]);
    this.isRead = true;
    void this.addLate();
  }

  /** Adds what was locked until now. Writing it at once tells the main process that it has arrived. */
  private async addLate(): Promise<void> {
    const late = await this.bridge.invoke('settings:get', 'lateConversations').catch(() => null);
    const known = new Set(this.store.conversations().map(({ id }) => id));
    const missing = readStoredConversations(late).filter(
      ({ id, workflowId }) => !known.has(id) && !this.deletedWorkflows.has(workflowId),
    );
    if (missing.length === 0) return;
    this.store.loadConversations([...this.store.conversations(), ...missing]);
    await this.save(this.store.conversations()).catch(() => undefined);
  }
}
