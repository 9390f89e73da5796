import type { RunHistoryEntry } from '@orvend/core-utils';
import { countRunDocuments, fileResultsOf, runResultDetailOf } from '@orvend/core-utils';
import type { LiveRun } from './live-run';
import type { WorkflowRunSnapshot } from './run-snapshot';

/** A run's row in History as it would read if the run ended now, but for the files that it has left. */
export function rowOf(run: LiveRun, snapshot: WorkflowRunSnapshot): RunHistoryEntry {
  const completedAt = new Date();
  const { succeededFiles, failedFiles, skippedFiles, excludedFiles } = run.outcome ?? run.digest.documents.count();
  const counts = {
    filesProcessed: snapshot.sourceFiles.length,
    succeeded: succeededFiles,
    failed: failedFiles,
    skipped: skippedFiles ?? 0,
    excluded: excludedFiles ?? 0,
  };
  // Of all results: the row keeps only some of them, and not for ever.
  const { unchanged } = countRunDocuments({ ...counts, fileResults: fileResultsOf(run.digest, snapshot.sourceFiles) });
  return {
    id: run.rowId,
    workflowId: snapshot.workflowId,
    workflowName: snapshot.workflowName || 'Untitled Workflow',
    startedAt: snapshot.startedAt,
    completedAt: completedAt.toISOString(),
    durationMs: completedAt.getTime() - Date.parse(snapshot.startedAt),
    sourceFolder: snapshot.sourceFolder,
    destFolder: snapshot.destFolder,
    ...counts,
    ...(unchanged > 0 && { unchanged }),
    creditsEstimate: snapshot.creditsEstimate,
    logPath: '',
    trigger: snapshot.trigger,
    executionMode: run.executionMode,
    localSteps: run.localSteps,
    ...runResultDetailOf(run.digest, snapshot),
  };
}
