import { Injectable, inject } from '@angular/core';
import { OffscreenWorkflowApi } from '@orvend/assistant-utils';
import type { WorkflowDocument } from '@orvend/core-utils';
import { findPasswords, passwordRemover, UNTITLED_WORKFLOW } from '@orvend/core-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { editedNow, WorkflowManagerService, WorkflowRunStatusService } from '@orvend/shared-utils';
import { StructureReports, WorkflowRunService, WorkflowStore } from '@orvend/workflow-data-access';
import type { OpenedStep } from '@orvend/workflow-utils';
import { buildWorkflowDocument, isKnownStep } from '@orvend/workflow-utils';
import { AssistantStore } from '../assistant-store';

interface Content {
  readonly name: string;
  readonly description: string;
  readonly steps: readonly OpenedStep[];
}

export interface WorkflowFolders {
  /** "" if no folder is chosen, like `destFolder`. */
  readonly sourceFolder: string;
  readonly destFolder: string;
}

/**
 * Reads and changes workflows by their id, whether they are in the builder, still being loaded there, or only in the
 * list. All methods are synchronous, so that the person can't change a workflow between reading and writing it.
 */
@Injectable({ providedIn: 'root' })
export class AssistantWorkflows {
  private readonly manager = inject(WorkflowManagerService);
  private readonly builder = inject(WorkflowStore);
  private readonly runs = inject(WorkflowRunService);
  private readonly badges = inject(WorkflowRunStatusService);
  private readonly assistant = inject(AssistantStore);
  private readonly structures = inject(StructureReports);

  /** Whether the builder holds the steps of this workflow, even while another page is shown. */
  isOnCanvas(id: string): boolean {
    return this.manager.id() === id && this.manager.isInBuilder();
  }

  /** Whether the workflow is open or listed. Otherwise the chat has no workflow yet, or its workflow was deleted. */
  exists(id: string): boolean {
    return this.manager.id() === id || this.entryOf(id) !== undefined;
  }

  /** Whether the steps are still in a file of an older version, which only the builder can read. */
  isUnread(id: string): boolean {
    const entry = this.entryOf(id);
    return !this.isOnCanvas(id) && !!entry?.filePath && !entry.document;
  }

  isRunning(id: string): boolean {
    return this.runs.isLive(id);
  }

  /** A copy of the current workflow. To store changes, pass it to `write`. */
  copyOf(id: string): OffscreenWorkflowApi {
    const name = this.nameOf(id);
    if (this.isOnCanvas(id)) {
      const { steps, description } = this.builder.builder;
      return new OffscreenWorkflowApi(steps(), name, description());
    }
    const document = (this.manager.id() === id && this.manager.pendingLoadDocument()) || this.entryOf(id)?.document;
    return document ? OffscreenWorkflowApi.fromDocument({ ...document, name }) : new OffscreenWorkflowApi([], name, '');
  }

  emptyCopy(): OffscreenWorkflowApi {
    return new OffscreenWorkflowApi([], UNTITLED_WORKFLOW, '');
  }

  /** Stores the changes in a copy; `before` are the steps that the copy had at first. */
  write(id: string, copy: OffscreenWorkflowApi, before: readonly OpenedStep[]): void {
    const { name, description, steps } = contentOf(copy);
    const hasNewSteps = steps !== before;
    this.bringToCanvas(id, before);
    if (name !== this.nameOf(id)) this.manager.renameInIndex(id, name);
    if (this.isOnCanvas(id)) {
      if (hasNewSteps) {
        this.builder.replaceSteps(steps, 'edit');
        this.forgetFinishedRun(id);
        this.manager.ensureEntry(steps.length);
      }
      this.builder.setWorkflowMeta({ name: this.manager.name(), description });
    }
    this.store(id, { description, ...(hasNewSteps && { steps }) });
  }

  /**
   * Creates a workflow from the copy and returns its id. It is opened in the builder if that shows the workflow `from`,
   * or if the person isn't using the builder. The workflow that was open there stays stored.
   */
  create(copy: OffscreenWorkflowApi, from: string): string {
    const { name, description, steps } = contentOf(copy);
    const isTheirs = this.assistant.builderOpen() && this.isOnCanvas(from);
    if (!isTheirs && this.isBlank(from)) {
      // An empty workflow, for example from Home, is used in place of a new one, to keep its chosen folders.
      if (name === UNTITLED_WORKFLOW) copy.setWorkflowMeta({ name: this.nameOf(from) });
      this.write(from, copy, steps);
      return from;
    }
    if (!isTheirs && !this.isCanvasFree()) {
      const listedId = this.manager.listDocument(buildWorkflowDocument({ id: '', name, description, steps }));
      if (steps.length > 0) this.structures.report(listedId, steps);
      return listedId;
    }
    // No `await` between the new id and the new steps, or one workflow could be stored with the steps of the other.
    const id = this.manager.registerAssistantWorkflow(
      name === UNTITLED_WORKFLOW ? undefined : name,
      !isTheirs || this.builder.hasSteps(),
    );
    this.builder.clearWorkflow();
    this.manager.shouldClearBuilder.set(false);
    this.builder.setWorkflowMeta({ name: this.manager.name(), description });
    if (steps.length > 0) this.builder.replaceSteps(steps, 'edit');
    this.store(id, { description, steps });
    return id;
  }

  /** Opens a changed workflow in the builder, unless the person is working on another one there. */
  show(id: string): void {
    const entry = this.entryOf(id);
    if (this.manager.id() !== id && this.isCanvasFree() && entry) this.manager.loadFromIndex(entry);
    if (this.manager.id() === id) this.assistant.requestBuilder();
  }

  nameOf(id: string): string {
    return this.manager.id() === id ? this.manager.name() : (this.entryOf(id)?.name ?? '');
  }

  foldersOf(id: string): WorkflowFolders {
    if (this.manager.id() === id) {
      return { sourceFolder: this.manager.sourceFolder(), destFolder: this.manager.destFolder() };
    }
    const { sourceFolder = '', destFolder = '' } = this.entryOf(id) ?? {};
    return { sourceFolder, destFolder };
  }

  setDestFolder(id: string, destFolder: string): void {
    if (this.manager.id() === id) this.manager.setDestFolder(destFolder);
    this.manager.changeEntry(id, { destFolder, ...editedNow() });
  }

  ensureListed(id: string, stepCount: number): void {
    if (this.manager.id() === id) this.manager.ensureEntry(stepCount);
  }

  /** Saves the workflow like an explicit save by the person. */
  save(id: string, steps: readonly OpenedStep[], name: string, description: string): void {
    if (this.manager.id() === id) {
      this.manager.markSaved(this.documentOf(id, { name, description, steps }), steps.length);
      return;
    }
    this.manager.renameInIndex(id, name);
    this.store(id, { description, steps });
    this.manager.changeEntry(id, editedNow());
  }

  /** Loads the workflow into the builder before a change, unless that is in use: Undo works only there. */
  private bringToCanvas(id: string, steps: readonly OpenedStep[]): void {
    const entry = this.entryOf(id);
    if (this.isOnCanvas(id) || !entry || !this.isCanvasFree()) return;
    this.manager.loadFromIndex(entry);
    this.builder.replaceSteps(steps, 'load');
    this.manager.shouldClearBuilder.set(false);
    this.manager.pendingLoadDocument.set(null);
  }

  private store(id: string, changes: Partial<Content>): void {
    const entry = this.entryOf(id);
    if (!entry) return;
    const changed = this.documentOf(id, { name: entry.name, ...changes });
    // Unchanged steps are kept as stored, including what this version can't read.
    const document = changes.steps ? changed : { ...changed, steps: entry.document?.steps ?? [] };
    const isOnItsWay = this.manager.id() === id && !this.isOnCanvas(id);
    this.manager.changeEntry(id, {
      document,
      stepCount: document.steps.length,
      ...(changes.steps && editedNow()),
    });
    if (isOnItsWay) this.manager.pendingLoadDocument.set(document);
    if (changes.steps && !this.isOnCanvas(id)) this.structures.report(id, changes.steps);
  }

  private documentOf(id: string, content: Partial<Content> & Pick<Content, 'name'>): WorkflowDocument {
    const updatedAt = new Date().toISOString();
    return buildWorkflowDocument({ ...this.entryOf(id)?.document, id, steps: [], ...content, updatedAt });
  }

  /** Removes the result of the last run, which no longer describes the changed workflow. */
  private forgetFinishedRun(id: string): void {
    if (this.runs.isLive(id)) return;
    this.builder.resetRun(id);
    this.badges.clear(id);
  }

  private isCanvasFree(): boolean {
    const { manager } = this;
    const isAwaited =
      !this.isOnCanvas(manager.id()) ||
      manager.pendingAssistantPrompt() !== null ||
      manager.pendingFixAction() !== null;
    // After the open workflow was deleted, the builder still has to be cleared, but is free to use.
    return !this.assistant.builderOpen() && (!manager.isActive() || !isAwaited);
  }

  private isBlank(id: string): boolean {
    return this.entryOf(id) !== undefined && !this.isUnread(id) && this.copyOf(id).builder.steps().length === 0;
  }

  private entryOf(id: string): SavedWorkflowEntry | undefined {
    return this.manager.savedWorkflows().find((entry) => entry.id === id);
  }
}

function contentOf({ builder }: OffscreenWorkflowApi): Content {
  const steps = builder.steps();
  // The description may repeat a password that the person has told the assistant.
  const clean = passwordRemover(findPasswords(steps.filter(isKnownStep).map((step) => step.parameterValues)));
  return { name: builder.name(), description: clean(builder.description()), steps };
}
