import { Injectable, inject } from '@angular/core';
import { AnalyticsService, BridgeService } from '@orvend/bridge-data-access';
import type { RunFolderCheck, RunPlaces } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import type { RunAttemptReasonId, WorkflowStep } from '@orvend/core-utils';
import {
  AnalyticsEventName,
  endlessWatchReason,
  getBlockByMethod,
  getFileName,
  normalizeExecutionMode,
} from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import { SettingsStore, WatchFolderService } from '@orvend/settings-data-access';
import { WorkflowManagerService } from '@orvend/shared-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { readDataFile, WorkflowRunService } from '@orvend/workflow-data-access';
import {
  checks,
  firstBlockerLine,
  fromPersistedSteps,
  isKnownStep,
  stepFilesOf,
  validateWorkflow,
  workflowHasCloudOnlySteps,
} from '@orvend/workflow-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import type { AttemptEntry } from './attempt-entry';
import { AutomaticRunGate } from './automatic-run-gate.service';

/** Without a reason there is nothing to record: the person was told in another way. */
export type AttemptStartResult =
  | { readonly started: true }
  | { readonly started: false; readonly reason?: RunAttemptReasonId; readonly blockerLine?: string };

/** Who starts a run: files that have just arrived, the end of what has held them back, or somebody who asks for it. */
export type RunCause = 'arrival' | 'wait' | 'person';

/** There is nothing to record: the person was told, or has run the files by hand. */
const TOLD: AttemptStartResult = { started: false };

export const WORKFLOW_IS_GONE = { reason: 'needs-setup', blockerLine: 'This workflow no longer exists.' } as const;
/** They were damaged, or an earlier version has left them in a file of their own, which the builder reads. */
const HAS_NO_STEPS = {
  reason: 'needs-setup',
  blockerLine: 'Its steps couldn’t be read. Open the workflow and check them.',
} as const;

const NO_API_URL = 'Watched folder has new files but no API URL is set.';
const needsCloud = (workflowName: string): string =>
  `Watching paused for "${workflowName}" — it has steps that require the Ostrel cloud and can't run in Local only mode. ` +
  'It resumes automatically when you switch to Hybrid or Online only.';
const hasBegun = (workflowName: string, fileCount: number): string =>
  `Watched folder: running "${workflowName}" on ${fileCount} new file(s).`;
const dataHasChanged = (fileName: string): string =>
  `${fileName} has changed since some of its rows were left. Retry them by hand, and check what that makes.`;

/** Starts automatic runs after the checks that a run by hand gets. Nobody is there to ask, so each doubt refuses. */
@Injectable({ providedIn: 'root' })
export class AutomaticRunStarter {
  private readonly bridge = inject(BridgeService);
  private readonly gate = inject(AutomaticRunGate);
  private readonly settings = inject(SettingsStore);
  private readonly watches = inject(WatchFolderService);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly runs = inject(WorkflowRunService);
  private readonly history = inject(HistoryStore);
  private readonly notifications = inject(NotificationStore);
  private readonly analytics = inject(AnalyticsService);

  /** Runs a workflow as it is now on the files of a row, or says why not. */
  async start(row: AttemptEntry, cause: RunCause): Promise<AttemptStartResult> {
    const { workflowId = '', attempt } = row;
    const workflow = this.find(workflowId);
    if (!workflow) return this.workflows.isIndexLoaded() ? { started: false, ...WORKFLOW_IS_GONE } : TOLD;
    if (!workflow.document) return { started: false, ...HAS_NO_STEPS };
    const { sourceFolder, destFolder, dataRows } = attempt;
    // By the default settings, documents that the person keeps on this computer could go to the cloud.
    if (!(await this.settings.ensureLoaded())) return { started: false, reason: 'run-in-progress' };
    const baseUrl = this.settings.apiBaseUrl();
    if (!baseUrl) {
      this.notifications.notify('warning', NO_API_URL);
      return TOLD;
    }
    const opened = fromPersistedSteps(workflow.document.steps, getBlockByMethod);
    const dataFile = opened.find(({ block }) => block?.method === 'import-data')?.parameterValues['dataSourcePath'];
    const [folders, wayBack, data] = await Promise.all([
      this.lookAt({ sourceFolder, destFolder, stepFiles: stepFilesOf(opened) }),
      this.watches.wayBack({ id: workflowId, watchPath: sourceFolder, destPath: destFolder }),
      dataFile ? readDataFile(this.bridge, dataFile) : undefined,
    ]);
    // Reading a slow drive takes long enough to lose the session, or for somebody to change the workflow.
    if (this.find(workflowId) !== workflow) return this.start(row, cause);
    const hold = this.gate.hold() ?? (workflow.watchEnabled === true ? undefined : 'switched-off');
    const reason =
      this.gate.outOfReach() ??
      (folders && folderProblem(folders)) ??
      endlessWatchReason(wayBack) ??
      // Last, since what comes to a workflow that was stopped for one of these may be results.
      (cause === 'person' ? undefined : hold);
    if (reason) return { started: false, reason };
    const dataFileName = getFileName(dataFile ?? '');
    const hasChanged = data && dataRows && data.checksum !== dataRows.file;
    // Without rows, a run would end as if the application had crashed, or as if there had been nothing to do.
    const unreadableDataFile = data?.rows.length ? undefined : dataFileName || undefined;
    const problem = this.setupProblem(row, opened, { folders, unreadableDataFile });
    const blockerLine = problem || (hasChanged && dataHasChanged(dataFileName));
    if (blockerLine) return { started: false, reason: 'needs-setup', blockerLine };
    const steps = opened.filter(isKnownStep);
    if (this.needsForbiddenCloud(steps)) {
      this.notifications.notify('warning', needsCloud(workflow.name));
      return TOLD;
    }
    const sourceFiles = this.history.filesLeftIn(row.id);
    if (sourceFiles.length === 0) return TOLD;
    // The checklist would have the person pick another folder. Nobody is there, and the other run ends by itself.
    const isFree = !this.runs.destFolderInUse(destFolder, workflowId) && this.reserve(workflowId, steps.length);
    if (!isFree) return { started: false, reason: 'run-in-progress' };

    if (cause === 'arrival') this.notifications.notify('info', hasBegun(workflow.name, sourceFiles.length));
    this.runs.start({
      workflowId,
      workflowName: workflow.name,
      steps,
      sourceFiles,
      sourceFolder,
      destFolder,
      baseUrl,
      creditsEstimate: 0,
      startedAt: new Date().toISOString(),
      trigger: 'watch',
      dataRows,
      rowId: row.id,
    });
    return { started: true };
  }

  private find(workflowId: string): SavedWorkflowEntry | undefined {
    return this.workflows.savedWorkflows().find(({ id }) => id === workflowId);
  }

  private reserve(workflowId: string, stepCount: number): boolean {
    const reserved = this.runs.reserveStart(workflowId);
    if (!reserved) {
      this.analytics.track(AnalyticsEventName.RunBlocked, {
        workflow_id: workflowId,
        trigger: 'watch',
        reason: 'double_start',
        step_count: stepCount,
      });
    }
    return reserved;
  }

  /** Undefined when the main process can't tell; a run isn't refused for unknown facts. */
  private async lookAt(places: RunPlaces): Promise<RunFolderCheck | undefined> {
    try {
      return await this.bridge.invoke('folder:check-run', places);
    } catch {
      return undefined;
    }
  }

  /** The first thing that somebody has to fix, in one line. */
  private setupProblem(
    { sourceFolder, destFolder, attempt }: AttemptEntry,
    steps: readonly OpenedStep[],
    { folders, unreadableDataFile }: { folders: RunFolderCheck | undefined; unreadableDataFile: string | undefined },
  ): string {
    const { blockers } = checks(
      {
        steps,
        sourceFolder,
        sourceScan: folders?.source ?? null,
        sourceFileCount: attempt.waitingFiles.length,
        destFolder,
        destExists: folders?.destExists ?? null,
        destReadable: folders?.destReadable ?? null,
        unreadableFiles: folders?.unreadableFiles,
        unreadableDataFile,
      },
      true,
    );
    const [blocker] = blockers;
    return blocker
      ? `${blocker.title}: ${blocker.explanation}`
      : // What the checklist leaves to the builder would otherwise start and fail.
        firstBlockerLine(steps, validateWorkflow(steps));
  }

  private needsForbiddenCloud(steps: readonly WorkflowStep[]): boolean {
    const mode = normalizeExecutionMode(this.settings.settings().executionMode);
    return mode === 'local' && workflowHasCloudOnlySteps(steps.map(({ block }) => block.method));
  }
}

function folderProblem({ source, destExists, sameFolder, isAway }: RunFolderCheck): RunAttemptReasonId | undefined {
  if (isAway) return 'drive-away';
  // Why it is closed to this person, the checklist says.
  if (!source.exists && source.hindrance !== 'closed') return 'documents-folder-missing';
  if (!destExists) return 'results-folder-missing';
  return sameFolder ? 'results-in-watched-folder' : undefined;
}
