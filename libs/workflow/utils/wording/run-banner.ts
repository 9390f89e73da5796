/*
 * Turns the summary and file results of an ended run into the tone, texts and buttons of one
 * banner. describeRunBanner gives nothing until the run has ended, then counts the documents once
 * and passes the counts on to wordsFor. That picks one set of words by the first condition that
 * holds: waiting files, a stop, a cancelled run, problems, no output, success. The chosen words
 * are spread over defaults, so a wording function names just what differs. No state is kept
 * between calls.
 */
import type {
  RunAttempt,
  RunFailureGroup,
  RunFileResult,
  RunFixAction,
  RunProblemFile,
  RunStopId,
  RunSummary,
} from '@orvend/core-utils';
import {
  describeRunAttemptReason,
  describeRunReason,
  describeRunStop,
  folderName,
  groupRunFailures,
  mergedKind,
  missingWordsSentence,
  reasonFactsOf,
  retryLabel,
  runTheRestLabel,
} from '@orvend/core-utils';
import { countDocuments } from './document-counts';
import type { DocumentCounts } from './document-counts';
import type { RunBannerInput } from './run-banner-input';

/** "neutral": the person stopped the run. */
export type RunBannerTone = 'success' | 'warning' | 'error' | 'neutral';

/** The results folder, or the one merged PDF. */
export type RunBannerOpen = 'folder' | 'file';

/** "see-details" opens the run in History. */
export type RunBannerSecondary = RunFixAction | { readonly kind: 'see-details'; readonly label: string };

/**
 * What the banner shows, in finished wording. The two optional buttons are left out when there is
 * nothing useful to do.
 */
export interface RunBannerView {
  readonly tone: RunBannerTone;
  readonly title: string;
  /** "" when there is nothing to explain. */
  readonly body: string;
  /** The one filled button. */
  readonly fix?: RunFixAction;
  readonly secondary?: RunBannerSecondary;
  /** "" when there is nothing to open. */
  readonly openLabel: string;
  /**
   * Has a meaning only while openLabel isn't "": with nothing saved it is "folder" by default.
   */
  readonly open: RunBannerOpen;
  /**
   * True only after a first manual run that succeeded with no missing words; the other outcomes
   * keep the default false.
   */
  readonly offerAutomation: boolean;
}

/**
 * Tone and title have no default, so each wording function must give them. Leave out a field that
 * has nothing to add: a key set to undefined would overwrite its default in the spread of
 * describeRunBanner.
 */
type Words = Pick<RunBannerView, 'tone' | 'title'> & Partial<RunBannerView>;

/** How a run went and what to do about it; nothing while there is no ended run. */
export function describeRunBanner(input: RunBannerInput): RunBannerView | undefined {
  const { summary, singleFile } = input;
  if (!hasEnded(summary)) return undefined;
  const counts = countDocuments(input);
  // A merge that saved nothing has no file to open, so singleFile alone doesn't decide.
  const open = singleFile && counts.saved > 0 ? 'file' : 'folder';
  const openLabel = open === 'file' ? `Open merged ${mergedKindOf(input)}` : 'Open folder';
  // The words are spread last, so that they win over the defaults above them; put first, the empty
  // body would wipe out every explanation.
  return {
    body: '',
    open,
    openLabel: counts.saved > 0 && summary.outputFolder && !hasLostResults(input) ? openLabel : '',
    offerAutomation: false,
    ...wordsFor(input, counts),
  };
}

/** For the card of the results folder: a merge saves fewer files than went in, a split more. */
export function savedFilesLabel(fileResults: readonly RunFileResult[]): string | undefined {
  // A recorded outputCount wins over the number of paths, even when it is 0. Results with an
  // outputCount of 40 and with two paths but no count add up to 42.
  const count = fileResults.reduce((sum, { outputPaths, outputCount }) => sum + (outputCount ?? outputPaths.length), 0);
  if (count === 0) return undefined;
  return count === 1 ? '1 file saved' : `${count} files saved`;
}

/** What was saved before is wherever the folder is now. */
const hasLostResults = ({ fileResults = [] }: RunBannerInput) =>
  fileResults.some(({ failure }) => failure?.reasonId === 'results-folder-missing');

/**
 * Tests for the two phases that aren't an end, so a phase added later would count as ended and get
 * a banner.
 */
const hasEnded = ({ phase }: RunSummary) => phase !== 'idle' && phase !== 'running';

/**
 * The order of the checks is the order of precedence. A run with waiting files or a stop reason
 * gets those words even if its phase is "cancelled", and the last two lines can rely on there
 * being no failed, skipped, excluded or unchanged files.
 */
function wordsFor(input: RunBannerInput, counts: DocumentCounts): Words {
  const { phase, excludedFiles } = input.summary;
  if (input.waiting) return wordsForWaiting(input.waiting, counts);
  if (input.stop) return wordsForStop(input.stop, input, counts);
  if (phase === 'cancelled') return wordsForCancelled(input, counts);
  const { saved, failed, skipped, unchanged } = counts;
  // A failed phase counts as a problem even if all the counts are 0. Without that, such a run
  // would fall through to the words for no output or for success.
  if (failed + skipped + excludedFiles + unchanged > 0 || phase === 'failed') return wordsForProblems(input, counts);
  if (saved === 0) return { tone: 'warning', title: 'No output produced', body: 'Nothing was written.' };
  return wordsForSuccess(input, counts);
}

/** There may be nothing left to run. */
function isUseful({ kind }: RunFixAction, { left }: DocumentCounts): boolean {
  // Only "run-the-rest" depends on what is left; a fix of another kind is offered even when left
  // is 0.
  return kind !== 'run-the-rest' || left > 0;
}

/** The same as History says of the files that wait. A retry would make them twice. */
function wordsForWaiting({ reason, waitingCount }: RunAttempt, { saved, total, failed }: DocumentCounts): Words {
  // The waiting files are taken out of the failed ones, so they aren't told twice: 5 failed with 3
  // waiting gives "2 failed." and the details button. The floor of 0 keeps both away if more wait
  // than are counted as failed.
  const others = Math.max(0, failed - waitingCount);
  return {
    tone: 'warning',
    title: `${saved} of ${total} documents processed.${others > 0 ? ` ${others} failed.` : ''}`,
    body: describeRunAttemptReason(reason, { fileCount: waitingCount }).explanation,
    ...(others > 0 && { secondary: { kind: 'see-details', label: 'See details' } }),
  };
}

/**
 * The texts and buttons come from describeRunStop; here the counts are filled in, and a button to
 * run the rest is dropped when nothing is left.
 */
function wordsForStop(stop: RunStopId, input: RunBannerInput, counts: DocumentCounts): Words {
  const { saved, left, total } = counts;
  const facts = { processedCount: saved, remainingCount: left, totalCount: total, ...folderFacts(input) };
  const { title, explanation, fix, secondary } = describeRunStop(stop, facts);
  return {
    tone: 'error',
    title,
    body: explanation,
    ...(fix && isUseful(fix, counts) && { fix }),
    ...(secondary && isUseful(secondary, counts) && { secondary }),
  };
}

function wordsForCancelled({ summary }: RunBannerInput, { saved, left, total }: DocumentCounts): Words {
  const title = `You stopped the run. ${saved} of ${total} documents were processed.`;
  if (left === 0) return { tone: 'neutral', title };
  // False or "" here drops the sentence about results: with nothing saved, there are none to point
  // to.
  const folder = saved > 0 && folderName(summary.outputFolder);
  return {
    tone: 'neutral',
    title,
    body: `The other ${left} weren't touched.${folder ? ` Results so far are in ${folder}.` : ''}`,
    fix: { kind: 'run-the-rest', label: runTheRestLabel(left) },
  };
}

/**
 * Explains the first group of problems in full and sums up the others in one sentence. That group
 * also supplies the fix, unless the workflow has changed since and failed documents are left to
 * retry.
 */
function wordsForProblems(input: RunBannerInput, counts: DocumentCounts): Words {
  const { saved, failed, left } = counts;
  const groups = groupsToTell(input.fileResults, failed);
  const [group, ...others] = groups;
  const [first] = group?.files ?? [];
  // The Set holds one entry per distinct step, and undefined counts as an entry too. Steps 3, 3, 3
  // give the number 3 for the title; 3 and undefined give two entries, so the title names no step.
  const [stepNumber, ...otherSteps] = new Set(groups.flatMap(({ files }) => files.map(numberOfStep)));
  const reason =
    group &&
    describeRunReason(group.reasonId, {
      ...(first && reasonFactsOf(first)),
      ...folderFacts(input),
      // A retry takes all that failed, whatever the reason.
      fileCount: failed,
      ...(group.serviceSentence && { serviceSentence: group.serviceSentence }),
    });
  // As long as the workflow is the same, a document that it can't take would only fail again.
  const fix: RunFixAction | undefined =
    input.changedSince && failed > 0 && left > 0 ? { kind: 'run-the-rest', label: retryLabel(failed) } : reason?.fix;
  // Saving nothing is an error even if files were merely skipped, as in "0 of 1 documents
  // processed. 1 skipped."
  return {
    tone: saved === 0 ? 'error' : 'warning',
    // The step may have another number by now.
    title: problemTitle(counts, input.changedSince || otherSteps.length > 0 ? undefined : stepNumber),
    body: [
      reason?.needsTitle && `${reason.title}.`,
      reason?.explanation,
      !input.changedSince && reason?.then,
      others.some(({ informational }) => !informational) &&
        `Some ${failed > 0 ? 'failed' : 'were skipped'} for other reasons.`,
      input.changedSince ?? missingWordsSentence(input.missingWords),
    ]
      .filter(Boolean)
      .join(' '),
    ...(fix && isUseful(fix, counts) && { fix }),
    secondary: { kind: 'see-details', label: failed > 0 ? 'See details' : 'See which files' },
  };
}

/** The failures by their reasons; without any, what was skipped. */
function groupsToTell(fileResults: RunBannerInput['fileResults'], failed: number): readonly RunFailureGroup[] {
  // Failures hide the skipped groups, so a skip beside a failure isn't explained in the body.
  const groups = groupRunFailures(fileResults);
  const failures = groups.filter(({ outcome }) => outcome === 'failed');
  // A merge that had nothing to merge is recorded as failed, and yet no document has.
  return failed > 0 && failures.length > 0 ? failures : groups.filter(({ outcome }) => outcome === 'skipped');
}

/**
 * Steps are stored from 0 and told from 1. A missing index stays undefined, which problemTitle
 * takes as no step to name.
 */
const numberOfStep = ({ stepIndex }: RunProblemFile) => (stepIndex === undefined ? undefined : stepIndex + 1);

/**
 * One title holds one kind of trouble: failures come before unchanged documents, and those before
 * skipped ones.
 */
function problemTitle({ total, saved, failed, skipped, unchanged }: DocumentCounts, stepNumber?: number): string {
  if (saved === 0 && failed > 0) {
    const subject = total === 1 ? 'The document' : `All ${total} documents`;
    return `Nothing was saved. ${subject} failed${stepNumber ? ` at step ${stepNumber}` : ''}.`;
  }
  const processed = `${saved} of ${total} documents processed.`;
  if (failed > 0) return `${processed} ${failed} failed.`;
  // Needs every document saved. With some missing, the "x of y" form below tells more than the
  // unchanged ones would.
  if (unchanged > 0 && saved === total) return `${documents(total)} processed. ${unchanged} had nothing to redact.`;
  return skipped > 0 ? `${processed} ${skipped} skipped.` : processed;
}

function wordsForSuccess(input: RunBannerInput, counts: DocumentCounts): Words {
  const { summary, singleFile, firstManualRun, missingWords } = input;
  // A merge counts the documents that went in, since its one output says nothing of them;
  // otherwise the saved ones count.
  const done = singleFile
    ? `${documents(counts.total)} merged into 1 ${mergedKindOf(input)}`
    : `${documents(counts.saved)} processed`;
  const folder = folderName(summary.outputFolder);
  const title = folder ? `${done} · Saved to ${folder}` : done;
  // Automation is offered on this path alone. Missing words turn the success into a warning,
  // without the offer.
  if (!missingWords?.length) return { tone: 'success', title, offerAutomation: firstManualRun };
  const secondary = { kind: 'see-details', label: 'See which files' } as const;
  return { tone: 'warning', title, body: missingWordsSentence(missingWords), secondary };
}

const mergedKindOf = ({ fileResults = [] }: RunBannerInput) =>
  mergedKind(fileResults.flatMap(({ outputPaths }) => outputPaths));

const documents = (count: number) => (count === 1 ? '1 document' : `${count} documents`);

/**
 * Leaves out the key of a folder that isn't known. wordsForProblems spreads this after the facts
 * of the first file, where an undefined value could overwrite one of them.
 */
function folderFacts({ summary, sourceFolder }: RunBannerInput) {
  return {
    ...(summary.outputFolder && { outputFolderName: folderName(summary.outputFolder) }),
    ...(sourceFolder && { sourceFolderName: folderName(sourceFolder) }),
  };
}
