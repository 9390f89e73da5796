/*
 * Runs a workflow on request and reports what came of it as one tool result. Everything the run
 * depends on is read from the builder and the context first, then checked; the first obstacle ends
 * the call with a failed result and nothing started. Only after the last check does the run begin
 * and get waited for, and its counts then become a status and a label.
 */
import { ApiFamily, UNTITLED_WORKFLOW } from '@orvend/core-utils';
import { checks, isKnownStep, isLiveStatus } from '@orvend/workflow-utils';
import type { AssistantToolContext, RunCompletionResult } from './tool-context';
import type { AssistantToolResult } from './tool-result';
import { failed, succeeded } from './tool-result';
import type { WorkflowStoreApi } from './workflow-store-api';

const FILES_AT_ONCE = 3;

const ALREADY_RUNNING = 'A run is already in progress for this workflow.';

/** Runs the workflow to its end. What runs is settled before the first wait: the person may go on working meanwhile. */
export async function runWorkflow(
  { builder }: WorkflowStoreApi,
  context: AssistantToolContext,
): Promise<AssistantToolResult> {
  const refuse = (sentence: string) => failed('Run workflow', sentence);
  const steps = builder.steps();
  const workflowId = context.workflowId();
  const workflowName = context.workflowName() || UNTITLED_WORKFLOW;
  const sourceFolder = context.sourceFolder();
  const destFolder = context.destFolder();
  const baseUrl = context.baseUrl();
  if (steps.length === 0) return refuse('Cannot run an empty workflow. Add at least one step first.');
  if (!context.isSignedIn()) return refuse('Not signed in. The user needs to sign in from Settings first.');
  if (!baseUrl) return refuse('No API base URL is configured.');
  if (!sourceFolder) {
    return refuse('No source folder configured. The user needs to select a source folder containing files to process.');
  }
  if (!destFolder) return refuse('No destination folder configured. The user needs to select an output folder.');

  const sourceFiles = await context.listSourceFiles();
  const total = sourceFiles.length;
  if (total === 0) return refuse('No supported files found in the source folder.');
  // `total` is at least 1 here. `unsupported` is 0 because the list contains only supported
  // documents.
  const sourceScan = { exists: true, supported: total, unsupported: 0 };
  // Somebody is there to see the run, so it counts as a manual one.
  const [blocker] = checks({ steps, sourceFolder, sourceScan, destFolder, destExists: null }, false).blockers;
  if (blocker) return refuse(`${blocker.title}: ${blocker.explanation}`);
  // Asked after the wait for the file list, since a run may have begun meanwhile. A workflow
  // without any status counts as idle.
  if (isLiveStatus(context.getRunStatus(workflowId) ?? 'idle')) return refuse(ALREADY_RUNNING);

  context.ensureSidebarEntry(steps.length);
  const known = steps.filter(isKnownStep);
  const hasStarted = context.startRun({
    workflowId,
    workflowName,
    steps: known,
    sourceFiles,
    sourceFolder,
    destFolder,
    baseUrl,
    startedAt: new Date().toISOString(),
    namingTemplate: known.find(({ block }) => block.family === ApiFamily.DATA)?.parameterValues['namingTemplate'],
    concurrency: FILES_AT_ONCE,
  });
  // Without this check the call would go on to wait for a run that it didn't start.
  if (!hasStarted) return refuse(ALREADY_RUNNING);
  return describeRun(await context.waitForRunCompletion(workflowId), total);
}

/** A run that has started is never a failed call, whatever came of it. */
function describeRun(run: RunCompletionResult, totalFiles: number): AssistantToolResult {
  // Renamed because `succeeded` would hide the imported function that builds the result.
  const { succeeded: done, failed: errors, skipped, excluded, outputFolder } = run;
  if (run.cancelled) {
    return succeeded('Run cancelled', { status: 'cancelled', succeeded: done, failed: errors, outputFolder });
  }
  const [status, label] = outcomeOf(run, totalFiles);
  return succeeded(label, { status, succeeded: done, failed: errors, skipped, excluded, totalFiles, outputFolder });
}

/**
 * The order of the cases decides: with 10 files, 0 done, 2 failed and 8 skipped, the errors win
 * over the missing output.
 */
function outcomeOf(
  { succeeded: done, failed: errors, skipped }: RunCompletionResult,
  total: number,
): [status: string, label: string] {
  if (errors > 0) {
    return ['completed_with_errors', `Run completed with errors: ${done}/${total} succeeded, ${errors} failed`];
  }
  if (done === 0) {
    return ['no_output_produced', `Run produced no output: 0/${total} files written, ${skipped} skipped`];
  }
  if (skipped > 0) {
    const label = `Run completed with skipped files: ${done}/${total} succeeded, ${skipped} skipped`;
    return ['completed_with_skipped_files', label];
  }
  // Excluded files also end up here: 5 files with 1 excluded and 4 done give "Run succeeded: 4/5
  // files".
  return ['completed', `Run succeeded: ${done}/${total} files`];
}
