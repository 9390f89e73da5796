import { Injectable, inject } from '@angular/core';
import { withoutPasswords } from '@orvend/assistant-utils';
import type { AssistantConversation } from '@orvend/assistant-utils';
import { BridgeService } from '@orvend/bridge-data-access';
import { findPasswords } from '@orvend/core-utils';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { AssistantStore } from './assistant-store';
import { readStoredConversations } from './stored-conversations';

/** How many chats are stored; older ones are dropped. */
export const MAX_CONVERSATIONS = 20;

/** Reads the stored chats once and writes them whole. Nothing is written before they were read: it would replace them. */
@Injectable({ providedIn: 'root' })
export class AssistantHistoryService {
  private readonly bridge = inject(BridgeService);
  private readonly store = inject(AssistantStore);
  private readonly workflows = inject(WorkflowManagerService);

  private reading: Promise<void> | undefined;
  private isRead = false;
  /** Ids of deleted workflows, whose chats must not be loaded again. */
  private readonly deletedWorkflows = new Set<string>();
  /** All passwords that were ever found, since a chat may still contain one that was changed in the workflow. */
  private readonly passwords = new Set<string>();
  /** The chats without passwords. A changed chat is a new object, so that only this one is searched again. */
  private storable = new WeakMap<AssistantConversation, object>();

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
    this.learnPasswords(kept);
    await this.bridge.invoke('settings:set', { assistantConversations: kept.map((chat) => this.storableOf(chat)) });
  }

  private learnPasswords(conversations: readonly AssistantConversation[]): void {
    const known = this.passwords.size;
    const steps = this.workflows.savedWorkflows().map(({ document }) => document?.steps);
    const changed = conversations.filter((chat) => !this.storable.has(chat));
    findPasswords([steps, changed]).forEach((password) => this.passwords.add(password));
    if (this.passwords.size > known) this.storable = new WeakMap();
  }

  private storableOf(conversation: AssistantConversation): object {
    const storable = this.storable.get(conversation) ?? withoutPasswords(conversation, this.passwords);
    this.storable.set(conversation, storable);
    return storable;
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
  }
}
