/*
 * Collects the rows of the checklist that comes before a run and sorts them by severity into
 * blockers, things worth checking and choices. Each row builder, one here and the others in
 * sibling modules, reads the workflow's facts and answers with a row, a list of rows or undefined.
 * `checks` calls them in a fixed order and drops the undefined ones. Only blockers decide whether
 * the workflow can run, and the heading is worded from the same result.
 */
import type { OversizedFile } from '../file-size-preflight';
import { chooseFolder, documentsFolderRow, folderInUseRow, resultsFolderRow, sameFolderRow } from './folder-rows';
import { brokenChainRow } from './misplaced-steps';
import type { RunCheckItem, RunChecks, RunCheckSeverity, RunCheckWorkflow } from './run-checks';
import { stepRows } from './step-rows';
import { importDataRows, mergeLimitRow, noStepsRow, repeatedProtectionRow } from './workflow-rows';

/**
 * Whether a workflow can run, and what is worth saying before it does. `auto` is the workflow's mode, whoever starts
 * the run: an automatic one has nobody to ask.
 */
export function checks(workflow: RunCheckWorkflow, auto: boolean): RunChecks {
  const { steps } = workflow;
  // The order of this list is the order within each severity, since filtering keeps it. An
  // automatic run skips the merge limit and the oversized files here.
  const rows = [
    documentsFolderRow(workflow, auto),
    noStepsRow(steps),
    ...stepRows(steps, auto, workflow.unreadableFiles),
    brokenChainRow(steps),
    repeatedProtectionRow(steps),
    ...importDataRows(workflow, auto),
    auto ? undefined : mergeLimitRow(workflow),
    resultsFolderRow(workflow),
    sameFolderRow(workflow, auto),
    auto ? undefined : oversizedRow(workflow),
    folderInUseRow(workflow, auto),
  ].filter((row) => row !== undefined);
  const withSeverity = (severity: RunCheckSeverity) => rows.filter((row) => row.severity === severity);
  return {
    blockers: withSeverity('blocker'),
    worthChecking: withSeverity('worth-checking'),
    choices: withSeverity('choice'),
  };
}

/** The one answer to whether a workflow can run. */
export function hasRunBlockers({ blockers }: RunChecks): boolean {
  return blockers.length > 0;
}

export function runChecklistHeading({ blockers, choices }: RunChecks, auto: boolean): string {
  // Without blockers, the heading counts the choices alone, so one choice gives "Check this before
  // running". Two blockers in an automatic workflow give "2 fixes before running automatically".
  if (blockers.length === 0) return `Check ${choices.length === 1 ? 'this' : 'these'} before running`;
  const fixes = blockers.length === 1 ? '1 fix' : `${blockers.length} fixes`;
  return `${fixes} before running${auto ? ' automatically' : ''}`;
}

/** What the megabytes that people read are made of. */
export const BYTES_PER_MB = 1024 * 1024;

/** Skipping files is an answer only while something is left to run. */
function oversizedRow({ oversized = [], sourceFileCount }: RunCheckWorkflow): RunCheckItem | undefined {
  const [first] = oversized;
  if (!first) return undefined;
  // The first file's limit speaks for the whole list: 52,428,800 bytes read as "50 MB".
  const limit = `${Math.round(first.limitBytes / BYTES_PER_MB)} MB`;
  // With 3 files over the limit out of 3, nothing is left to run, which blocks. With 3 out of 5,
  // or while the count is unknown, skipping is offered as a choice.
  if (sourceFileCount !== undefined && oversized.length >= sourceFileCount) {
    return {
      id: 'all-files-over-limit',
      severity: 'blocker',
      icon: 'file',
      title: `All files are over ${limit}`,
      explanation: 'Choose another folder.',
      fix: chooseFolder('Choose another', 'source'),
    };
  }
  return {
    id: 'files-over-limit',
    severity: 'choice',
    icon: 'file',
    title: `${oversized.length === 1 ? '1 file' : `${oversized.length} files`} over ${limit}`,
    explanation: skippingExplanation(oversized, first),
    fix: { kind: 'skip-files', label: 'Skip them', fileNames: oversized.map(({ name }) => name) },
  };
}

function skippingExplanation({ length }: readonly OversizedFile[], { name }: OversizedFile): string {
  return length === 1
    ? `${name} can't be processed. Select to skip it and run.`
    : "They can't be processed. Select to skip them and run.";
}
