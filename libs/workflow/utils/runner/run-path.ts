/*
 * Creates a tracker for each source document, takes the documents through their steps and hands
 * them to completeFiles for the tallies. In both classes follow fills the list that complete
 * reads, so complete works on an empty list if follow threw before that. The steps change the
 * trackers in place, which is how complete learns the final states.
 */
import { RunEventType, StepFailureKind } from '@orvend/core-utils';
import type { RunTallies } from './completions';
import { completeFiles } from './completions';
import type { DataSource } from './data-documents';
import { fanOut } from './data-documents';
import { StepFailureError } from './failures';
import { FileTracker } from './file-tracker';
import type { Run, RunStep } from './run';
import { attempt } from './step-attempt';
import { runBatchSteps } from './step-batches';

/** One of the ways through a workflow. */
export interface RunPath {
  follow(): Promise<void>;
  /** Has the last word on every document and counts them; of a stopped run only on those that had ended. */
  complete(wasStopped: boolean): RunTallies;
}

export function startFiles({ request, stop, emit }: Run): FileTracker[] {
  // Comes first, so that a run which is stopped already announces no file.
  stop.check();
  return request.sourceFiles.map((path, index) => {
    const file = new FileTracker(index, path);
    file.sources = [path];
    emit({ type: RunEventType.FILE_STARTED, fileIndex: index, fileName: file.fileName });
    return file;
  });
}

/** No document gets any further than to the first step. */
export class BlockedPath implements RunPath {
  private files: readonly FileTracker[] = [];

  constructor(
    private readonly run: Run,
    private readonly step: RunStep,
    private readonly failure: unknown,
  ) {}

  async follow(): Promise<void> {
    this.files = startFiles(this.run);
    // Rejecting inside attempt gives each document its own STEP_FAILED event with the classified
    // reason, while follow itself ends normally.
    const fail = () => Promise.reject(this.failure as Error);
    for (const file of this.files) await attempt(this.run, this.step, file, fail);
  }

  complete(wasStopped: boolean): RunTallies {
    return completeFiles(this.run, this.files, wasStopped);
  }
}

/** Every document for itself. */
export class SeparatePath implements RunPath {
  private files: readonly FileTracker[] = [];

  constructor(
    private readonly run: Run,
    private readonly steps: readonly RunStep[],
    private readonly data: DataSource | undefined,
  ) {}

  async follow(): Promise<void> {
    const sources = startFiles(this.run);
    // With data, the steps and the tallies work on the trackers that fanOut returns, not on the
    // announced sources.
    this.files = this.data ? this.copiesOf(sources, this.data) : sources;
    await runBatchSteps(this.run, this.steps, this.files);
  }

  complete(wasStopped: boolean): RunTallies {
    return completeFiles(this.run, this.files, wasStopped);
  }

  /**
   * No source leaves template undefined, and two leave one entry in others; either way the error
   * ends follow before a step has run.
   */
  private copiesOf([template, ...others]: readonly FileTracker[], data: DataSource): FileTracker[] {
    if (template && others.length === 0) return fanOut(this.run, template, data);
    throw new StepFailureError(
      StepFailureKind.CONFIG_INVALID,
      'Import data without Merge requires exactly one source file as the template.',
    );
  }
}
