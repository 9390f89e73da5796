/*
 * Starts the application with its usual configuration and puts an object on `window` through which
 * a test orders runs, opens workflows and exercises storage. A run reserves its workflow, lists
 * the folder, subscribes to the run service and then starts; its report is put together once the
 * service announces the end. The row comes from a notification and the rest from the run's events
 * in the store, so listeners have to be in place before the start.
 */
import type { EnvironmentInjector } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { Router } from '@angular/router';
import { BridgeService } from '@orvend/bridge-data-access';
import type { RunEvent, RunHistoryEntry, RunReasonId, WorkflowStep } from '@orvend/core-utils';
import { getBlockById, getFileName, RunEventType } from '@orvend/core-utils';
import { AuthStore, SettingsStore } from '@orvend/settings-data-access';
import { WORKFLOW_STORAGE, WorkflowManagerService } from '@orvend/shared-utils';
import { WorkflowRunService, WorkflowStore } from '@orvend/workflow-data-access';
import { buildDefaultParams, buildWorkflowDocument } from '@orvend/workflow-utils';
import { config } from 'zod';
import { AppComponent } from '../app/app.component';
import { appConfig } from '../app/app.config';
import type { DocumentReport, RunHandle, RunOrder } from './run-handle';

/** As many as the builder has at work. */
const FILES_AT_ONCE = 3;

function openHandle(injector: EnvironmentInjector): RunHandle {
  const runs = injector.get(WorkflowRunService);
  const store = injector.get(WorkflowStore);
  const bridge = injector.get(BridgeService);
  const settings = injector.get(SettingsStore);
  const workflows = injector.get(WorkflowManagerService);
  return {
    isSignedIn: () => injector.get(AuthStore).isSignedIn(),
    run: async ({ workflowId, steps, sourceFolder, fileNames, destFolder, mode }) => {
      // Reserving comes before the first `await`, so a second order for the same workflow is
      // refused even while the folder is still being listed.
      if (!runs.reserveStart(workflowId)) throw new Error(`${workflowId} has a run already`);
      const documents = await bridge.invoke('folder:list-supported', sourceFolder);
      // Without `fileNames` the `?? true` keeps each file, whereas an empty list keeps none, since
      // `includes` then answers false.
      const sourceFiles = documents.filter((path) => fileNames?.includes(getFileName(path)) ?? true);
      let row: RunHistoryEntry | undefined;
      // Other workflows may record rows meanwhile, hence the comparison. The latest matching row
      // wins, and `row` stays undefined if none comes.
      const forget = runs.onRunRecorded((entry) => {
        if (entry.workflowId === workflowId) row = entry;
      });
      // Subscribed before `start`, so that even a run that ends at once is noticed.
      const ended = new Promise<void>((resolve) => {
        const stopListening = runs.onRunFinished((id) => {
          if (id !== workflowId) return;
          stopListening();
          resolve();
        });
      });
      settings.setExecutionMode(mode);
      runs.start({
        workflowId,
        workflowName: workflowId,
        steps: steps.map(stepOf),
        sourceFiles,
        sourceFolder,
        destFolder,
        baseUrl: settings.apiBaseUrl(),
        creditsEstimate: 0,
        startedAt: new Date().toISOString(),
        concurrency: FILES_AT_ONCE,
        trigger: 'toolbar',
      });
      await ended;
      forget();
      // If the store holds no run for the workflow, the report has an empty status and no
      // documents.
      const { status = '', events = [] } = store.runs().get(workflowId) ?? {};
      return { status, row, documents: reportDocuments(events) };
    },
    stop: (workflowId) => runs.cancel(workflowId),
    show: async ({ workflowId, steps }) => {
      const document = buildWorkflowDocument({ id: workflowId, name: workflowId, steps: steps.map(stepOf) });
      const { length: stepCount } = steps;
      const { updatedAt: lastSavedAt } = document;
      workflows.loadFromIndex({ id: workflowId, name: workflowId, stepCount, lastSavedAt, document });
      await injector.get(Router).navigateByUrl('/build');
    },
    // Adds up the counts of the steps: 3 documents through the first step and 1 through the second
    // make 4. Without a run it is 0.
    stepsDone: (workflowId) =>
      store
        .runs()
        .get(workflowId)
        ?.stepRunStates.reduce((sum, { processedCount = 0 }) => sum + processedCount, 0) ?? 0,
    saveWorkflowsFor: async (milliseconds) => {
      const storage = injector.get(WORKFLOW_STORAGE);
      let count = 0;
      // Each save is awaited, so they don't overlap. The clock is checked before a save, so the
      // last one may end after the deadline and still counts.
      for (const end = Date.now() + milliseconds; Date.now() < end; count++) {
        await storage.save(workflows.savedWorkflows());
      }
      return count;
    },
  };
}

/**
 * The position becomes the step's id, and the order's values override the block's defaults. An
 * unknown block throws instead of shortening the workflow.
 */
function stepOf({ block: id, values = {} }: RunOrder['steps'][number], index: number): WorkflowStep {
  const block = getBlockById(id);
  if (!block) throw new Error(`There is no step ${id}`);
  return { id: String(index), block, parameterValues: { ...buildDefaultParams(block), ...values } };
}

/**
 * Works in one pass, so a reason reaches a document only if its STEP_FAILED event precedes its
 * FILE_COMPLETED event.
 */
function reportDocuments(events: Iterable<RunEvent>): DocumentReport[] {
  const reasons = new Map<number, RunReasonId>();
  const documents: DocumentReport[] = [];
  for (const event of events) {
    if (event.type === RunEventType.STEP_FAILED && !reasons.has(event.fileIndex)) {
      reasons.set(event.fileIndex, event.reasonId);
    }
    if (event.type !== RunEventType.FILE_COMPLETED) continue;
    const { fileName: name, fileIndex, success, skipped, outputPaths } = event;
    // A skipped document counts as skipped whatever `success` says.
    const outcome = skipped ? 'skipped' : success ? 'succeeded' : 'failed';
    documents.push({ name, outcome, outputPaths, reason: reasons.get(fileIndex) });
  }
  return documents;
}

config({ jitless: true });
// The handle exists only after a successful start, so a test has to wait for it.
bootstrapApplication(AppComponent, appConfig).then(
  ({ injector }) => Object.assign(window, { orvendRuns: openHandle(injector) }),
  (error: unknown) => console.error(error),
);
