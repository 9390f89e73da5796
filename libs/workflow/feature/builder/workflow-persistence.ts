import { DestroyRef, Injectable, computed, effect, inject, untracked } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import type { PersistedStep } from '@orvend/core-utils';
import { getBlockByMethod, withOpenedPasswords } from '@orvend/core-utils';
import { WorkflowManagerService, editedNow } from '@orvend/shared-utils';
import { StepUndoService, WorkflowStore } from '@orvend/workflow-data-access';
import { buildWorkflowDocument, deserializeWorkflow, fromPersistedSteps } from '@orvend/workflow-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';

interface Shown {
  readonly steps: readonly PersistedStep[];
  readonly description?: string;
}

/**
 * Puts the workflow that was opened into the builder, and every change of it into the list of workflows. Until its
 * steps are there nothing is stored, so that they never replace those of another.
 */
@Injectable()
export class WorkflowPersistence {
  private readonly manager = inject(WorkflowManagerService);
  private readonly store = inject(WorkflowStore);
  private readonly undo = inject(StepUndoService);
  private readonly bridge = inject(BridgeService);
  private readonly notifications = inject(NotificationStore);
  private readonly workflow = inject(OpenWorkflow);

  /** Everything that is stored; a new object whenever a part of it changes. */
  private readonly content = computed(() => ({
    id: this.workflow.id(),
    name: this.workflow.name(),
    steps: this.workflow.steps(),
    sourceFolder: this.workflow.sourceFolder(),
    destFolder: this.workflow.destFolder(),
  }));
  private saved: unknown;
  /** The steps of the open workflow as they were put into the builder, or stored from there. */
  private storedSteps = this.workflow.steps();

  constructor() {
    effect(() => {
      const id = this.manager.id();
      const mustClear = this.manager.shouldClearBuilder();
      const document = this.manager.pendingLoadDocument();
      const filePath = this.manager.pendingLoadPath();
      untracked(() => {
        if (mustClear) this.clear();
        else if (document) this.load(document);
        else if (filePath !== null) void this.loadFile(filePath, id);
      });
    });
    effect(() => {
      const steps = this.workflow.steps();
      const opened = withOpenedPasswords(steps, this.manager.openedPasswords());
      if (opened !== steps) untracked(() => this.takeUp(opened));
    });
    effect(() => {
      this.content();
      if (this.workflow.isLoaded()) untracked(() => this.save());
    });
    inject(DestroyRef).onDestroy(() => this.save());
  }

  /** Whoever changes the workflow calls this at once: the page or the whole window may be gone a moment later. */
  save(): void {
    const content = this.content();
    if (content === this.saved || !this.workflow.isLoaded()) return;
    const { id, name, steps, sourceFolder, destFolder } = content;
    const isEdited = this.store.builder.stepsOrigin() === 'edit';
    // The assistant clears the builder before it registers its new workflow; the old one must not be stored as empty.
    if (!isEdited && steps !== this.storedSteps) return;
    if (isEdited) this.workflow.ensureListed();
    const entry = this.workflow.entry();
    if (!entry) return;
    this.saved = content;
    const document = buildWorkflowDocument({
      ...entry.document,
      id,
      name,
      steps,
      updatedAt: new Date().toISOString(),
    });
    const edited = steps === this.storedSteps ? {} : editedNow();
    this.storedSteps = steps;
    this.workflow.changeEntry({ stepCount: steps.length, document, sourceFolder, destFolder, ...edited });
  }

  /** A blank name changes nothing. */
  rename(name: string): void {
    if (!name.trim()) return;
    this.workflow.ensureListed();
    this.manager.renameInIndex(this.workflow.id(), name);
    this.store.setWorkflowMeta({ name: this.workflow.name() });
    this.save();
  }

  private clear(): void {
    this.show({ steps: [] });
    this.undo.clear();
    this.manager.shouldClearBuilder.set(false);
  }

  private load(document: Shown): void {
    this.show(document);
    this.manager.pendingLoadDocument.set(null);
  }

  /** The key store may open only after the workflow. */
  private takeUp(opened: readonly OpenedStep[]): void {
    if (this.workflow.steps() === this.storedSteps) this.storedSteps = opened;
    this.store.replaceSteps(opened, this.store.builder.stepsOrigin());
  }

  private async loadFile(filePath: string, workflowId: string): Promise<void> {
    const isAwaited = () => this.workflow.id() === workflowId && this.manager.pendingLoadPath() === filePath;
    this.show({ steps: [] });
    try {
      const text = await this.bridge.invoke('file:read-text', filePath);
      if (!isAwaited()) return;
      // Whatever id and name the file holds, it was opened as this workflow.
      this.show(deserializeWorkflow(text ?? ''));
      this.manager.pendingLoadPath.set(null);
    } catch {
      if (isAwaited()) this.tellFailure();
    }
  }

  private show({ steps, description = '' }: Shown): void {
    this.storedSteps = fromPersistedSteps(steps, getBlockByMethod);
    this.store.replaceSteps(this.storedSteps, 'load');
    this.store.setWorkflowMeta({ name: this.workflow.name(), description });
    this.store.clearValidation();
    this.workflow.markOpened();
  }

  /** The workflow stays locked and isn't stored. Opening it again repeats the attempt. */
  private tellFailure(): void {
    this.show({ steps: [] });
    const message = `"${this.workflow.name()}" couldn't be opened. Its steps are missing or damaged.`;
    this.notifications.notify('error', message, { sticky: true });
  }
}
