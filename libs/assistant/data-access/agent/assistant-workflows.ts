import { Injectable, inject } from '@angular/core';
import { OffscreenWorkflowApi } from '@orvend/assistant-utils';
import type { WorkflowDocument } from '@orvend/core-utils';
import { findPasswords, passwordRemover, UNTITLED_WORKFLOW } from '@orvend/core-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { editedNow, WorkflowManagerService, WorkflowRunStatusService } from '@orvend/shared-utils';
import { FolderWatches, StructureReports, WorkflowRunService, WorkflowStore } from '@orvend/workflow-data-access';
import type { OpenedStep } from '@orvend/workflow-utils';
import { buildWorkflowDocument, isKnownStep } from '@orvend/workflow-utils';
import { AssistantStore } from '../assistant-store';

interface Content {
  readonly name: string;
  readonly description: string;
  readonly steps: readonly OpenedStep[];
}

export interface WorkflowFolders {
  /** "" when none is chosen, like `destFolder`. */
  readonly sourceFolder: string;
  readonly destFolder: string;
}

/**
 * Reads and changes a workflow by its id, wherever it is: in the builder, on its way there, or only in the list. Nothing
 * here waits, so that no change of the person's can come between reading a workflow and writing it.
 */
@Injectable({ providedIn: 'root' })
export class AssistantWorkflows {
  private readonly manager = inject(WorkflowManagerService);
  private readonly builder = inject(WorkflowStore);
  private readonly runs = inject(WorkflowRunService);
  private readonly badges = inject(WorkflowRunStatusService);
  private readonly assistant = inject(AssistantStore);
  private readonly structures = inject(StructureReports);
  private readonly watches = inject(FolderWatches);

  /** The canvas holds the steps of this workflow, also while another page is on the screen. */
  isOnCanvas(id: string): boolean {
    return this.manager.id() === id && this.manager.isInBuilder();
  }

  /** Whether the workflow is open or listed. Otherwise the chat has no workflow yet, or its workflow was deleted. */
  exists(id: string): boolean {
    return this.manager.id() === id || this.entryOf(id) !== undefined;
  }

  /** An entry of an older version, whose steps are in a file that only the builder reads. */
  isUnread(id: string): boolean {
    const entry = this.entryOf(id);
    return !this.isOnCanvas(id) && !!entry?.filePath && !entry.document;
  }

  isRunning(id: string): boolean {
    return this.runs.isLive(id);
  }

  /** The workflow as it is now, to be read, or changed and handed to `write`. */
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

  /** Takes over what was changed in the copy since its steps were `before`. */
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
    // Without a wait between the new id and the new steps, or one of the two workflows gets those of the other.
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

  /** Lets the person see a workflow that was changed, unless they are busy with another one in the builder. */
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
    // The main process keeps results out of watched folders by what the watch says.
    void this.watches.follow(id);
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
    // Steps that nobody has changed stay as they were stored.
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
  // The service may repeat in its description what the person has told it.
  const clean = passwordRemover(findPasswords(steps.filter(isKnownStep).map((step) => step.parameterValues)));
  return { name: builder.name(), description: clean(builder.description()), steps };
}
