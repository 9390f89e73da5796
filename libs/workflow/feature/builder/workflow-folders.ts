import { Injectable, computed, effect, inject, untracked } from '@angular/core';
import { AnalyticsService, BridgeService, DialogService, ShellService } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import { AnalyticsEventName, folderName, getFileName } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import { WatchFolderService } from '@orvend/settings-data-access';
import { FolderWatches, LiveRunNotice, WorkflowStore, hasOneFolder } from '@orvend/workflow-data-access';
import { stepFilesOf } from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';
import { RunAnswers } from './run-answers';
import { NOT_LOOKED, WorkflowFacts } from './workflow-facts';

/** The folder that a run reads from, or the one that it saves to. */
export type FolderRole = 'documents' | 'results';

/** Looks at the open workflow's two folders, and lets the person choose others. */
@Injectable()
export class WorkflowFolders {
  private readonly workflow = inject(OpenWorkflow);
  private readonly facts = inject(WorkflowFacts);
  private readonly answers = inject(RunAnswers);
  private readonly watches = inject(FolderWatches);
  private readonly watchFolders = inject(WatchFolderService);
  private readonly history = inject(HistoryStore);
  private readonly store = inject(WorkflowStore);
  private readonly notice = inject(LiveRunNotice);
  private readonly bridge = inject(BridgeService);
  private readonly dialogs = inject(DialogService);
  private readonly shell = inject(ShellService);
  private readonly notifications = inject(NotificationStore);
  private readonly analytics = inject(AnalyticsService);

  /** As one text, which stays the same while other settings of the steps change. */
  private readonly stepFiles = computed(() => stepFilesOf(this.workflow.steps()).join('\n'));
  /** The row of the last automatic run that didn't start, perhaps for a folder that has gone. */
  private readonly lastRefusal = computed(
    () => this.history.entries().find((row) => row.attempt && row.workflowId === this.workflow.id())?.id,
  );
  private lastLook = 0;

  constructor() {
    effect(() => {
      this.workflow.opening();
      this.workflow.sourceFolder();
      this.workflow.destFolder();
      untracked(() => {
        this.facts.folders.set(NOT_LOOKED);
        void this.look();
      });
    });
    effect(() => {
      if (this.stepFiles()) untracked(() => void this.look());
    });
    effect(() => {
      if (this.lastRefusal()) untracked(() => void this.look());
    });
    // Checks again when a run starts, so that files added while the window had the focus are counted, and when it ends,
    // since it may have failed for a folder that has gone.
    let wasRunning = false;
    effect(() => {
      const isRunning = this.workflow.isRunning();
      if (isRunning !== wasRunning) untracked(() => void this.look());
      wasRunning = isRunning;
    });
  }

  /** The last result stays until the new one arrives. A slow drive can answer late: only the newest check counts. */
  async look(): Promise<void> {
    const look = ++this.lastLook;
    const sourceFolder = this.workflow.sourceFolder();
    const destFolder = this.workflow.destFolder();
    const stepFiles = stepFilesOf(this.workflow.steps());
    if (!sourceFolder && !destFolder && stepFiles.length === 0) return;
    const places = { sourceFolder, destFolder, ...(stepFiles.length > 0 && { stepFiles }) };
    const watch = { id: this.workflow.id(), watchPath: sourceFolder, destPath: destFolder };
    const [found, wayBack] = await Promise.all([
      this.bridge.invoke('folder:check-run', places).catch(() => undefined),
      sourceFolder && destFolder ? this.watchFolders.wayBack(watch) : null,
    ]);
    if (look !== this.lastLook) return;
    this.facts.folders.set({
      sourceScan: (sourceFolder && found?.source) || null,
      destExists: destFolder && found ? found.destExists : null,
      destReadable: destFolder && found ? found.destReadable : null,
      unreadableFiles: found?.unreadableFiles,
      wayBack,
    });
  }

  /** Opens the folder in the file manager. If it no longer exists, a new check shows that on its card. */
  async show(role: FolderRole): Promise<void> {
    const folder = role === 'documents' ? this.workflow.sourceFolder() : this.workflow.destFolder();
    if (folder && !(await this.shell.showInFolder(folder))) await this.look();
  }

  /** Lets the person choose a folder, unless the workflow can't be changed. */
  browse(role: FolderRole): void {
    if (this.workflow.mayChange()) void this.pick(role);
  }

  /**
   * The folder that the person picks, or null. It goes to the workflow that was open when the picker opened, and a live
   * watch goes on with it.
   */
  async pick(role: FolderRole): Promise<string | null> {
    const workflowId = this.workflow.id();
    const sourceFolder = this.workflow.sourceFolder();
    const destFolder = this.workflow.destFolder();
    const isLost = role === 'documents' && this.facts.folders().sourceScan?.exists === false;
    // A picker that fails has picked nothing.
    const folder = await this.openPicker(role).catch(() => null);
    const facts = { workflow_id: workflowId, cancelled: !folder };
    const isSameAs = (other: string) => hasOneFolder({ sourceFolder: folder ?? '', destFolder: other });
    if (role === 'documents') {
      const is_same_as_dest = isSameAs(destFolder);
      this.analytics.track(AnalyticsEventName.SourceFolderChanged, { ...facts, is_same_as_dest });
    } else {
      const is_same_as_source = isSameAs(sourceFolder);
      this.analytics.track(AnalyticsEventName.DestinationFolderChanged, { ...facts, is_same_as_source });
    }
    if (!folder) return null;
    this.change(role, folder, workflowId);
    if (isLost) void this.findDocumentsAgain(workflowId, sourceFolder, folder);
    const hasMoved = role === 'documents' && folder !== sourceFolder;
    void (hasMoved ? this.moveWatch(workflowId, folder, sourceFolder) : this.watches.follow(workflowId));
    return folder;
  }

  /** A lost folder may only have been renamed: what earlier runs have left is offered again from where it is now. */
  private async findDocumentsAgain(workflowId: string, from: string, to: string): Promise<void> {
    const files = await this.bridge.invoke('folder:list-supported', to).catch(() => []);
    const names = new Set(files.map(getFileName));
    this.history.followFolder(workflowId, from, to, names);
    this.store.followFolder(workflowId, from, to, names);
  }

  private openPicker(role: FolderRole): Promise<string | null> {
    return role === 'documents' ? this.dialogs.openDocumentsFolder() : this.dialogs.openResultsFolder();
  }

  private change(role: FolderRole, folder: string, workflowId: string): void {
    if (role === 'documents') this.workflow.setSourceFolder(folder, workflowId);
    else this.workflow.setDestFolder(folder, workflowId);
    if (workflowId === this.workflow.id()) this.answers.forgetFolders();
  }

  /** Watches the new documents folder, and shows a toast whose Undo returns to the earlier one. */
  private async moveWatch(workflowId: string, folder: string, earlier: string): Promise<void> {
    if (!(await this.watches.follow(workflowId))) return;
    const goBack = () => {
      if (this.notice.isInTheWay(workflowId)) return;
      this.notifications.dismiss(toast);
      if (!this.watches.isOn(workflowId)) return;
      this.change('documents', earlier, workflowId);
      void this.watches.follow(workflowId);
    };
    const action = { label: 'Undo', run: goBack };
    const toast = this.notifications.notify('success', `Now watching ${folderName(folder)}`, { action });
  }
}
