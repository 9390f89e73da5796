/*
 * Takes a run's documents through the steps before a merge, merges those that are left, and sends
 * the one result through the steps after it. The work is done by follow, and complete then turns
 * the state that it left behind into counts, also when the run was stopped halfway. Both rest on
 * the same fields: the sources, those of them that were merged, the merged document with its own
 * index, and the copies made of it for a data file's rows. A failure of the merge is reported once
 * but counted for each source that took part.
 */
import { extensionOf, RunEventType, StepFailureKind } from '@orvend/core-utils';
import { formatRejection } from '../validation/format-compatibility';
import { MAX_MERGE_FILES, mergeLimitMessage } from '../validation/merge-limit';
import { sendStep } from './cloud-call';
import { downloadDocuments } from './cloud-documents';
import type { RunTallies } from './completions';
import { completeFile, completeFiles, outcomeOf } from './completions';
import type { DataSource } from './data-documents';
import { fanOut } from './data-documents';
import { StepFailureError } from './failures';
import { toBlameAmong } from './failures/to-blame';
import { FileTracker } from './file-tracker';
import { localFirst } from './local-call';
import type { MergeInput } from './merge-inputs';
import { asMergeInput, sortMergeInputs } from './merge-inputs';
import { reviewMergeOrder, reviewStep } from './reviews';
import type { Run, RunStep } from './run';
import { eventFields, progressOf } from './run';
import type { RunPath } from './run-path';
import { startFiles } from './run-path';
import { declineFile } from './single-step';
import type { StepReport } from './step-attempt';
import { attempt } from './step-attempt';
import { runBatchSteps } from './step-batches';
import { keepDocuments, keepUnchanged } from './step-results';

/** Documents that become one, which then goes on alone or as the template of a data file's rows. */
export class MergePath implements RunPath {
  private readonly before: readonly RunStep[];
  private readonly step: RunStep;
  private readonly after: readonly RunStep[];
  /**
   * Stays empty until follow starts the files, so complete has nothing to count before that.
   */
  private sources: readonly FileTracker[] = [];
  /** The sources that share the merged document's fate. */
  private merging: readonly FileTracker[] = [];
  private readonly merged: FileTracker;
  /**
   * Stays true when a later step fails; the outcome then comes from the merged document itself.
   */
  private isMerged = false;
  /**
   * Set once the rows of a data file have their documents. From then on complete counts these in
   * place of the merged sources.
   */
  private copies: readonly FileTracker[] | undefined;

  constructor(
    private readonly run: Run,
    steps: readonly RunStep[],
    merge: RunStep,
    private readonly data: DataSource | undefined,
  ) {
    // Steps are split by their index, and the strict comparisons leave the merge itself out of
    // both parts.
    this.before = steps.filter(({ index }) => index < merge.index);
    // With a data file, the merged document is only the template of the results.
    this.step = data ? { ...merge, isFinal: false } : merge;
    this.after = steps.filter(({ index }) => index > merge.index);
    // The index after the last source, 2 for two sources, keeps its events apart from theirs.
    this.merged = new FileTracker(run.request.sourceFiles.length, 'merged.pdf');
  }

  async follow(): Promise<void> {
    const { run, before, merged } = this;
    this.sources = startFiles(run);
    const count = this.sources.length;
    // Checked before any other step runs, so that no work goes into documents that can't be
    // merged.
    if (count > MAX_MERGE_FILES) {
      // Makes complete count every source as failed, though a single failure is reported.
      this.merging = this.sources;
      this.start();
      await this.fail(StepFailureKind.CONFIG_INVALID, mergeLimitMessage(count, 'had'));
      return;
    }
    await runBatchSteps(run, before, this.sources);
    const inputs = await this.chooseInputs();
    if (inputs.length === 0) return;
    // Has to be set before the merge, which reads it, as does the search for documents to blame.
    // Sources that a review took out are not in it and are counted by their own outcome.
    this.merging = inputs.map(({ file }) => file);
    merged.sources = this.merging.flatMap(({ sources }) => sources);
    this.isMerged = await this.mergeOrBlame(inputs);
    if (this.isMerged) await this.goOn();
  }

  complete(wasStopped: boolean): RunTallies {
    const { run, merged, merging } = this;
    const tallies = completeFiles(run, this.copies ?? [], wasStopped);
    for (const file of this.sources) {
      // A step before the merge may have ended it with a result of its own.
      if (merging.includes(file) || (wasStopped && file.state === 'live')) continue;
      // A source that accepts has declined was completed there and is only counted here, as long
      // as it has no output.
      tallies[file.outputPaths.length > 0 ? completeFile(run, file) : outcomeOf(file)]++;
    }
    // Copies were counted above, one for each row, so the merged sources must not be counted
    // again.
    if (this.copies || (wasStopped && merged.state === 'live')) return tallies;
    const outcome = this.isMerged ? completeFile(run, merged) : 'failed';
    for (const { leftUnredacted } of merging) {
      // If one of three merged sources was left unredacted, a successful merge counts as two
      // succeeded and one failed.
      tallies[outcome === 'succeeded' && leftUnredacted ? 'failed' : outcome]++;
    }
    return tallies;
  }

  /** The documents to merge, in their order. When none is left that can be merged, the step has failed. */
  private async chooseInputs(): Promise<readonly MergeInput[]> {
    const { run, step } = this;
    const live = this.sources.filter(({ state }) => state === 'live');
    // Earlier steps have ended every source and reported why, so the merge doesn't even start.
    if (live.length === 0) return [];
    this.start();
    const fit = live.filter((file) => this.accepts(file));
    // The field merging is still empty here, so this failure adds nothing to the counts: two
    // declined sources stay two declined ones.
    if (fit.length === 0) {
      await this.fail(StepFailureKind.INPUT_UNUSABLE, 'No PDF files to merge.');
      return [];
    }
    // Promise.all keeps the order of the documents, on which sorting relies for equal names.
    const inputs = await Promise.all(fit.map((file) => asMergeInput(run, file)));
    const sorted = sortMergeInputs(inputs, step.parameterValues['mergeOrder']);
    const chosen = await reviewMergeOrder(run, step, sorted);
    if (chosen.length === 0) {
      await this.fail(StepFailureKind.REVIEW_EXCLUDED_ALL, 'All files excluded during merge order review.');
    }
    return chosen;
  }

  private start(): void {
    this.run.emit({ type: RunEventType.STEP_STARTED, ...eventFields(this.step, this.merged.index) });
  }

  private fail(kind: StepFailureKind, message: string): Promise<boolean> {
    const failure = new StepFailureError(kind, message);
    // The rejection is created when attempt asks for it, so it takes the same way as that of a
    // step that really ran.
    return attempt(this.run, this.step, this.merged, () => Promise.reject(failure));
  }

  /** Whether the merge takes this file; one that it declines ends here. */
  private accepts(file: FileTracker): boolean {
    const { block, parameterValues } = this.step;
    // What counts is the extension that the earlier steps gave the document, not that of its
    // source.
    const rejection = formatRejection(block, parameterValues, extensionOf(file.currentPath));
    if (!rejection) return true;
    declineFile(this.run, this.step, file, rejection);
    file.skipReason = rejection.message;
    file.state = 'ended';
    completeFile(this.run, file);
    return false;
  }

  /** Documents that can't be merged fail themselves: nobody could find out from the merged one which they are. */
  private async mergeOrBlame(inputs: readonly MergeInput[]): Promise<boolean> {
    const { run, step, merged } = this;
    // The merge starts here, once. Waiting for it below also handles its rejection, and attempt
    // later gets the same settled promise, so nothing is merged twice.
    const merging = this.merge(inputs);
    const toBlame = await merging.then(
      () => [],
      (error: unknown) => toBlameAmong(run, this.merging, error),
    );
    // Also reached when the merge failed and no document is to blame; the merged document then
    // fails with the original error.
    if (toBlame.length === 0) return attempt(run, step, merged, () => merging);
    // The merged document gets no report of its own here, since the failures below name the
    // documents at fault. The others in the merge are still counted as failed.
    merged.state = 'failed';
    for (const { file, failure } of toBlame) await attempt(run, step, file, () => Promise.reject(failure));
    return false;
  }

  private async merge(inputs: readonly MergeInput[]): Promise<StepReport> {
    const { run, step, merged } = this;
    const call = { inputs, onProgress: progressOf(run, step, merged.index) };
    // The callback is the way through the cloud, for when the merge isn't done locally.
    const { work, executedLocally } = await localFirst(run, step, call, async () => {
      const payload = await sendStep(run, step, { ...call, params: '' });
      return downloadDocuments(run, step, merged, payload);
    });
    await keepDocuments(run, step, merged, work);
    // Removed only after the result is kept. If anything before this fails, the documents are
    // still needed to find out which of them is to blame.
    for (const { workFolder } of this.merging) run.work.remove(workFolder);
    if (this.merging.some(({ search }) => search !== 'none')) merged.search = 'outdated';
    return { outputBytes: null, executedLocally };
  }

  private async goOn(): Promise<void> {
    const { run, step, data, after, merged } = this;
    await reviewStep(run, step, [merged]);
    if (merged.state !== 'live') return;
    if (!data) return runBatchSteps(run, after, [merged]);
    // Assigned before any step works on the copies, so that complete can count them even if the
    // run stops on the way.
    this.copies = fanOut(run, merged, data);
    if (after.length > 0) return runBatchSteps(run, after, this.copies);
    for (const copy of this.copies) {
      run.stop.check();
      await attempt(run, step, copy, async () => {
        // No step follows that could write the results, so the copies are kept as they are. The
        // constructor had marked the step as not final for the template, which is undone for them
        // here.
        await keepUnchanged(run, { ...step, isFinal: true }, copy);
        return undefined;
      });
    }
  }
}
