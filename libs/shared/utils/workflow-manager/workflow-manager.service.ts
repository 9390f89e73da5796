import { Injectable, computed, inject, signal } from '@angular/core';
import { UNTITLED_WORKFLOW, WORKFLOW_LIST_SAVE_FAILED } from '@orvend/core-utils';
import type { RunFixAction, WatchStopReason, WorkflowDocument } from '@orvend/core-utils';
import { APP_NOTIFIER } from '../notifier';
import { withLatePasswords, workflowModeOf } from './saved-workflow';
import type { SavedWorkflowChanges, SavedWorkflowEntry } from './saved-workflow';
import { readSavedWorkflows } from './stored-workflows';
import { WORKFLOW_STORAGE } from './workflow-tokens';

interface DefaultFolders {
  readonly sourceFolder?: string;
  readonly destFolder?: string;
}

/** Details about a new workflow, for analytics. */
export interface NewWorkflowResult {
  readonly workflowId: string;
  readonly librarySizeAfter: number;
  /** Whether a default folder was filled in. */
  readonly inheritedFolders: boolean;
}

/**
 * Knows all workflows, and which one is open. Other services may set the signals; after changing `savedWorkflows`
 * directly they call `markDirty`, which stores the list.
 */
@Injectable({ providedIn: 'root' })
export class WorkflowManagerService {
  private readonly storage = inject(WORKFLOW_STORAGE);
  private readonly notifier = inject(APP_NOTIFIER, { optional: true });

  /** Whether a workflow was created, opened or saved in this window. Only then does the builder save by itself. */
  readonly isActive = signal(false);
  readonly id = signal<string>(crypto.randomUUID());
  readonly name = signal(UNTITLED_WORKFLOW);
  readonly filePath = signal<string | null>(null);
  readonly sourceFolder = signal('');
  readonly destFolder = signal('');

  readonly savedWorkflows = signal<readonly SavedWorkflowEntry[]>([]);
  /** The current name of each listed workflow, by its id. The map is replaced only when a name changes. */
  readonly names = computed<ReadonlyMap<string, string>>(
    () => new Map(this.savedWorkflows().map(({ id, name }) => [id, name])),
    { equal: (before, now) => before.size === now.size && [...before].every(([id, name]) => now.get(id) === name) },
  );
  private readonly indexLoaded = signal(false);
  /** Whether the list was read. Before that, a workflow that isn't in the list may still exist. */
  readonly isIndexLoaded = this.indexLoaded.asReadonly();

  // What the builder has to do when it opens next. It resets each signal afterwards.
  readonly shouldClearBuilder = signal(false);
  readonly pendingLoadPath = signal<string | null>(null);
  readonly pendingLoadDocument = signal<WorkflowDocument | null>(null);
  readonly pendingAssistantPrompt = signal<string | null>(null);
  readonly pendingFixAction = signal<RunFixAction | null>(null);

  /** True even if no list was stored. `isIndexLoaded` then stays false, since watches may exist without their list. */
  private indexRead = false;

  /** Whether the builder holds the steps of the open workflow, not those of the previous one. */
  readonly isInBuilder = computed(
    () => !this.shouldClearBuilder() && this.pendingLoadDocument() === null && this.pendingLoadPath() === null,
  );

  createNew({ sourceFolder = '', destFolder = '' }: DefaultFolders = {}): void {
    this.startUntitled({ sourceFolder, destFolder });
    this.isActive.set(true);
    this.shouldClearBuilder.set(true);
    this.pendingLoadPath.set(null);
    this.pendingLoadDocument.set(null);
    this.pendingAssistantPrompt.set(null);
  }

  /** Creates a workflow and adds it to the list. The list is stored with the builder's first automatic save. */
  createBlank(folders: DefaultFolders = {}): NewWorkflowResult {
    this.createNew(folders);
    this.listFirst(this.entryOfOpenWorkflow(0));
    return this.describeNew(this.id(), !!folders.sourceFolder || !!folders.destFolder);
  }

  /**
   * Called when the assistant begins a workflow. The open workflow is used for it, unless it is listed and has steps.
   * Returns the id of the workflow that is then open.
   */
  registerAssistantWorkflow(name: string | undefined, hasContent: boolean): string {
    if (hasContent && this.find(this.id())) {
      this.startUntitled();
    }
    this.ensureEntry(0);
    const wanted = name?.trim();
    if (wanted && wanted !== this.find(this.id())?.name) {
      this.renameInIndex(this.id(), wanted);
    }
    this.isActive.set(true);
    return this.id();
  }

  /** Adds a new workflow with these steps to the list without opening it. Returns its id. */
  listDocument(document: WorkflowDocument): string {
    const entry = entryOfCopy(document, document.name);
    this.listFirst(entry);
    this.store();
    return entry.id;
  }

  createFromTemplate(template: WorkflowDocument): NewWorkflowResult {
    const entry = entryOfCopy(template, template.name);
    this.listFirst(entry);
    this.loadFromIndex(entry);
    this.store();
    return this.describeNew(entry.id, false);
  }

  /** Renames a listed workflow; a blank name is ignored. */
  renameInIndex(id: string, newName: string): void {
    const name = newName.trim();
    if (!name) return;
    this.change(id, (entry) => ({
      ...entry,
      name,
      ...(entry.document && { document: { ...entry.document, name } }),
    }));
    if (id === this.id()) {
      this.rename(name);
    }
    this.store();
  }

  /** Renames the open workflow without changing its entry. */
  rename(name: string): void {
    this.name.update((current) => name.trim() || current);
  }

  setSourceFolder(path: string): void {
    this.sourceFolder.set(path);
  }

  setDestFolder(path: string): void {
    this.destFolder.set(path);
  }

  /** Changes an entry, whether its workflow is open or not. An entry that was deleted in the meantime stays deleted. */
  changeEntry(id: string, changes: SavedWorkflowChanges): void {
    if (!this.find(id)) return;
    this.change(id, (entry) => ({ ...entry, ...changes }));
    this.store();
  }

  /** Stores the list after another service has changed it. */
  markDirty(): void {
    this.isActive.set(true);
    this.store();
  }

  /** Opens a workflow without adding it to the list. */
  activateDocument({ id, name }: WorkflowDocument, filePath: string | null = null): void {
    this.id.set(id);
    this.name.set(name);
    this.filePath.set(filePath);
    this.isActive.set(true);
  }

  /** Stores steps and folders of the open workflow. Its mode and watching stay as they were. */
  markSaved(document: WorkflowDocument, stepCount: number, filePath: string | null = null): void {
    this.activateDocument(document, filePath);
    const saved = { ...this.entryOfOpenWorkflow(stepCount), document };
    if (this.find(document.id)) {
      this.change(document.id, (entry) => ({ ...runSettingsOf(entry), ...saved, mode: workflowModeOf(entry) }));
    } else {
      this.listFirst(saved);
    }
    this.store();
  }

  /** Adds the open workflow to the list, unless it is there already. */
  ensureEntry(stepCount: number): void {
    if (this.find(this.id())) return;
    this.listFirst(this.entryOfOpenWorkflow(stepCount));
    this.markDirty();
  }

  /** Opens a listed workflow; the builder loads its steps. */
  loadFromIndex(entry: SavedWorkflowEntry): void {
    const hasSteps = !!entry.document || !!entry.filePath;
    // Without steps to load, the builder is cleared, or it would store those of the previous workflow in this entry.
    this.shouldClearBuilder.update((due) => !hasSteps && (due || entry.id !== this.id()));
    this.id.set(entry.id);
    this.name.set(entry.name);
    this.filePath.set(entry.filePath ?? null);
    this.sourceFolder.set(entry.sourceFolder ?? '');
    this.destFolder.set(entry.destFolder ?? '');
    this.isActive.set(true);
    this.pendingAssistantPrompt.set(null);
    this.pendingFixAction.set(null);
    // Set even if there is nothing to load, since a pending document may belong to another workflow.
    this.pendingLoadDocument.set(entry.document ?? null);
    this.pendingLoadPath.set(entry.document ? null : (entry.filePath ?? null));
  }

  /** Adds a copy, which isn't automatic, after the original. Returns null if the original has no stored steps. */
  duplicateFromIndex(id: string): string | null {
    const source = this.find(id);
    if (!source?.document) return null;
    const copy: SavedWorkflowEntry = {
      ...entryOfCopy(source.document, `Copy of ${source.name}`),
      stepCount: source.stepCount,
      sourceFolder: source.sourceFolder ?? '',
      destFolder: source.destFolder ?? '',
    };
    this.savedWorkflows.update((entries) => entries.flatMap((entry) => (entry === source ? [entry, copy] : [entry])));
    this.store();
    return copy.id;
  }

  /** Deletes a workflow. If it was open, none is open afterwards. The caller ends the folder watch. */
  deleteFromIndex(id: string): void {
    this.savedWorkflows.update((entries) => entries.filter((entry) => entry.id !== id));
    if (id === this.id()) {
      this.createNew();
      this.isActive.set(false);
    }
    this.store();
  }

  setWatchStopped(id: string, reason: WatchStopReason | null): void {
    const entry = this.find(id);
    if (!entry) return;
    const { watchStopped = null, ...rest } = entry;
    if (watchStopped === reason) return;
    this.change(id, () => (reason ? { ...rest, watchStopped: reason } : rest));
    this.store();
  }

  async loadIndex(): Promise<void> {
    try {
      await this.readIndex();
    } catch {
      // The list stays empty. The next change tries to read it again before storing anything.
    }
  }

  /** Reads the stored list. Workflows that were created in the meantime stay in front of it. */
  private async readIndex(): Promise<void> {
    const stored = await this.storage.load();
    if (this.indexRead) return;
    this.indexRead = true;
    if (!stored) return;
    const read = readSavedWorkflows(stored);
    const known = new Set(read.map(({ id }) => id));
    this.savedWorkflows.update((entries) => [...entries.filter(({ id }) => !known.has(id)), ...read]);
    this.indexLoaded.set(true);
    void this.takeUpLatePasswords();
  }

  /** Adds passwords that were locked at the start, but not to the open workflow: the builder would overwrite them. */
  private async takeUpLatePasswords(): Promise<void> {
    try {
      const stored = readSavedWorkflows((await this.storage.loadLatePasswords()) ?? []);
      if (stored.length === 0) return;
      const complete = new Map(stored.map((entry) => [entry.id, entry]));
      const openId = this.isActive() ? this.id() : null;
      this.savedWorkflows.update((entries) =>
        entries.map((entry) => (entry.id === openId ? entry : withLatePasswords(entry, complete.get(entry.id)))),
      );
    } catch {
      // The passwords are still stored, and will be read at the next start.
    }
  }

  /** Nobody waits for this: the change is in memory already, and if storing fails, the next change stores it too. */
  private store(): void {
    this.writeIndex().catch(() => this.notifier?.notify('error', WORKFLOW_LIST_SAVE_FAILED));
  }

  private async writeIndex(): Promise<void> {
    if (!this.indexRead) {
      // Without reading the list first, the few workflows in memory would replace the stored ones.
      await this.readIndex();
    }
    await this.storage.save(this.savedWorkflows());
  }

  private startUntitled({ sourceFolder = '', destFolder = '' }: DefaultFolders = {}): void {
    this.id.set(crypto.randomUUID());
    this.name.set(UNTITLED_WORKFLOW);
    this.filePath.set(null);
    this.sourceFolder.set(sourceFolder);
    this.destFolder.set(destFolder);
    this.pendingFixAction.set(null);
  }

  private entryOfOpenWorkflow(stepCount: number): SavedWorkflowEntry {
    return {
      id: this.id(),
      name: this.name(),
      stepCount,
      lastSavedAt: new Date().toISOString(),
      filePath: this.filePath(),
      sourceFolder: this.sourceFolder(),
      destFolder: this.destFolder(),
      mode: 'manual',
    };
  }

  private describeNew(workflowId: string, inheritedFolders: boolean): NewWorkflowResult {
    return { workflowId, librarySizeAfter: this.savedWorkflows().length, inheritedFolders };
  }

  private find(id: string): SavedWorkflowEntry | undefined {
    return this.savedWorkflows().find((entry) => entry.id === id);
  }

  private listFirst(entry: SavedWorkflowEntry): void {
    this.savedWorkflows.update((entries) => [entry, ...entries]);
  }

  private change(id: string, changed: (entry: SavedWorkflowEntry) => SavedWorkflowEntry): void {
    this.savedWorkflows.update((entries) => entries.map((entry) => (entry.id === id ? changed(entry) : entry)));
  }
}

function runSettingsOf({ watchEnabled, manualRunFolders, watchStopped }: SavedWorkflowEntry) {
  return {
    ...(watchEnabled !== undefined && { watchEnabled }),
    ...(manualRunFolders && { manualRunFolders }),
    ...(watchStopped && { watchStopped }),
  };
}

/** A new workflow with a copy of the document's steps. */
function entryOfCopy(source: WorkflowDocument, name: string): SavedWorkflowEntry {
  const id = crypto.randomUUID();
  const now = new Date().toISOString();
  const document = { ...structuredClone(source), id, name, createdAt: now, updatedAt: now };
  return {
    id,
    name,
    stepCount: document.steps.length,
    lastSavedAt: now,
    filePath: null,
    sourceFolder: '',
    destFolder: '',
    document,
    mode: 'manual',
  };
}
