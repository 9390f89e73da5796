import { Injectable, computed, inject, signal } from '@angular/core';
import { UNTITLED_WORKFLOW, WORKFLOW_LIST_SAVE_FAILED, withOpenedPasswords } from '@orvend/core-utils';
import type { RunFixAction, WatchStopReason, WorkflowDocument } from '@orvend/core-utils';
import { APP_NOTIFIER } from '../notifier';
import { workflowModeOf } from './saved-workflow';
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
 * Which workflows exist, and which one is open. Others may set every value here; who changes `savedWorkflows` directly
 * calls `markDirty` afterwards, which stores the list.
 */
@Injectable({ providedIn: 'root' })
export class WorkflowManagerService {
  private readonly storage = inject(WORKFLOW_STORAGE);
  private readonly notifier = inject(APP_NOTIFIER, { optional: true });

  /** A workflow was created, opened or saved in this window; the builder saves by itself only then. */
  readonly isActive = signal(false);
  readonly id = signal<string>(crypto.randomUUID());
  readonly name = signal(UNTITLED_WORKFLOW);
  readonly filePath = signal<string | null>(null);
  readonly sourceFolder = signal('');
  readonly destFolder = signal('');

  readonly savedWorkflows = signal<readonly SavedWorkflowEntry[]>([]);
  /** What each listed workflow is called now, by its id. Another map only when that has changed. */
  readonly names = computed<ReadonlyMap<string, string>>(
    () => new Map(this.savedWorkflows().map(({ id, name }) => [id, name])),
    { equal: (before, now) => before.size === now.size && [...before].every(([id, name]) => now.get(id) === name) },
  );
  private readonly indexLoaded = signal(false);
  /** Whether the list was read. Before that, a workflow that isn't in the list may still exist. */
  readonly isIndexLoaded = this.indexLoaded.asReadonly();

  // What the builder has to do when it is shown next; it clears each once done.
  readonly shouldClearBuilder = signal(false);
  readonly pendingLoadPath = signal<string | null>(null);
  readonly pendingLoadDocument = signal<WorkflowDocument | null>(null);
  readonly pendingAssistantPrompt = signal<string | null>(null);
  readonly pendingFixAction = signal<RunFixAction | null>(null);

  /** What was locked when the list was read, and since opened; the builder has steps of its own. */
  readonly openedPasswords = signal<ReadonlyMap<string, string>>(new Map());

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

  /** Lists the new workflow at once; the builder's first automatic save stores the list. */
  createBlank(folders: DefaultFolders = {}): NewWorkflowResult {
    this.createNew(folders);
    this.listFirst(this.entryOfOpenWorkflow(0));
    return this.describeNew(this.id(), !!folders.sourceFolder || !!folders.destFolder);
  }

  /**
   * For the assistant, which starts a new workflow: the open one is reused unless it is listed and has steps. Returns
   * the id of the workflow that is open then.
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

  /** Lists a new workflow with these steps without opening it. Returns its id. */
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

  /** A blank name changes nothing. */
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

  /** Names the open workflow, not its entry. */
  rename(name: string): void {
    this.name.update((current) => name.trim() || current);
  }

  setSourceFolder(path: string): void {
    this.sourceFolder.set(path);
  }

  setDestFolder(path: string): void {
    this.destFolder.set(path);
  }

  /** Changes a listed workflow, open or not. One that was deleted meanwhile stays deleted. */
  changeEntry(id: string, changes: SavedWorkflowChanges): void {
    if (!this.find(id)) return;
    this.change(id, (entry) => ({ ...entry, ...changes }));
    this.store();
  }

  /** Stores the list after others changed it. */
  markDirty(): void {
    this.isActive.set(true);
    this.store();
  }

  /** Makes a document the open workflow without listing it. */
  activateDocument({ id, name }: WorkflowDocument, filePath: string | null = null): void {
    this.id.set(id);
    this.name.set(name);
    this.filePath.set(filePath);
    this.isActive.set(true);
  }

  /** An explicit save. It stores steps and folders; how the workflow runs stays as it was. */
  markSaved(document: WorkflowDocument, stepCount: number, filePath: string | null = null): void {
    this.activateDocument(document, filePath);
    const saved = { ...this.entryOfOpenWorkflow(stepCount), document };
    if (this.find(document.id)) {
      this.change(document.id, (entry) => ({ ...entry, ...saved, mode: workflowModeOf(entry) }));
    } else {
      this.listFirst(saved);
    }
    this.store();
  }

  /** Lists the open workflow unless it is listed already. */
  ensureEntry(stepCount: number): void {
    if (this.find(this.id())) return;
    this.listFirst(this.entryOfOpenWorkflow(stepCount));
    this.markDirty();
  }

  /** Opens a listed workflow; the builder loads its steps. */
  loadFromIndex(entry: SavedWorkflowEntry): void {
    const hasSteps = !!entry.document || !!entry.filePath;
    // The builder stores what it shows: an entry without steps must not take over those of the workflow before it.
    this.shouldClearBuilder.update((due) => !hasSteps && (due || entry.id !== this.id()));
    this.id.set(entry.id);
    this.name.set(entry.name);
    this.filePath.set(entry.filePath ?? null);
    this.sourceFolder.set(entry.sourceFolder ?? '');
    this.destFolder.set(entry.destFolder ?? '');
    this.isActive.set(true);
    this.pendingAssistantPrompt.set(null);
    this.pendingFixAction.set(null);
    // Also when there is nothing to load: what was to be loaded before belongs to another workflow.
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

  /** Nothing is open after the open workflow went. The caller ends the workflow's folder watch. */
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
    const { watchStopped = null, watchStopClosed, ...rest } = entry;
    // A new stop is news, also where the banner of an earlier one was closed.
    if (watchStopped === reason && !watchStopClosed) return;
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

  /** Workflows that were created while the list was on its way stay in front of it. */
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

  private async takeUpLatePasswords(): Promise<void> {
    try {
      const opened = await this.storage.loadLatePasswords();
      this.openedPasswords.set(opened);
      this.savedWorkflows.update((entries) =>
        entries.map((entry) => {
          const { document } = entry;
          return document
            ? { ...entry, document: { ...document, steps: withOpenedPasswords(document.steps, opened) } }
            : entry;
        }),
      );
    } catch {
      // The passwords are still stored, and will be read at the next start.
    }
  }

  /** The change is in memory already and nobody waits for the disk; the next change writes the whole list again. */
  private store(): void {
    this.writeIndex().catch(() => this.notifier?.notify('error', WORKFLOW_LIST_SAVE_FAILED));
  }

  private async writeIndex(): Promise<void> {
    if (!this.indexRead) {
      // A list that was never read would replace the stored workflows with the few in memory.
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

/** A new workflow with a document's steps; nothing is shared with the source, which may be edited later. */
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
