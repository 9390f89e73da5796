import { extensionOf, fileTypeForExtension, formatLabel } from '../constants/file-formats';
import { folderName } from '../constants/path-names';
import type { ApiBlock } from '../models/block';
import type { StepFailureKind, StepSkipKind } from '../models/run-event';
import type { RunFileResult, RunHistoryEntry } from '../models/run-history';
import { getBlockByName, getBlocksByCategory } from '../tool-catalog';
import { reasonForSkip } from './reason-mapper';
import { retryGroupLabel } from './retry-labels';
import type { RunFixAction } from './run-fix-action';
import type { RunReasonFacts, RunReasonId } from './run-reasons';
import { describeRunReason, FALLBACK_REASON, isInformationalReason, isSkipReason, RUN_REASON_IDS } from './run-reasons';

/** What a document counts as by its reason, whatever was recorded. */
export type RunProblemOutcome = 'failed' | 'skipped';

/** No step was seen to fail or to decline the document. */
export const UNRECORDED_KIND = 'unrecorded';

export interface RunProblemFile {
  readonly fileName: string;
  readonly stepIndex?: number;
  readonly stepName?: string;
  /** The recorded sentence: context for others, never a thing to decide by. */
  readonly detail?: string;
}

/** The documents of a run that share a reason, and what the service said of them or the format that a step can't open. */
export interface RunFailureGroup {
  readonly key: string;
  readonly outcome: RunProblemOutcome;
  /** Of its first document. */
  readonly kind: StepFailureKind | StepSkipKind | typeof UNRECORDED_KIND;
  readonly reasonId: RunReasonId;
  readonly title: string;
  readonly serviceSentence?: string;
  readonly actionLabel?: string;
  readonly fix?: RunFixAction;
  readonly informational: boolean;
  readonly files: readonly RunProblemFile[];
}

export interface RunProblemCounts {
  readonly failed: number;
  /** Includes the informational ones. */
  readonly skipped: number;
  readonly informational: number;
}

/** Documents that a run counts among the failed, although their reason says otherwise. */
export interface ReclassifiedFailures {
  /** Saved unchanged. */
  readonly informational: number;
  readonly skipped: number;
}

/** What the words of a group need to know of its run; a row of the history says it all. */
export type RunOfFailures = Partial<
  Pick<RunHistoryEntry, 'sourceFolder' | 'destFolder' | 'filesProcessed' | 'unfinishedFiles' | 'takenUp'>
>;

type FileResults = readonly RunFileResult[] | undefined;

/** The problem documents of a run by their reason, the largest group first. */
export function groupRunFailures(fileResults: FileResults, run: RunOfFailures = {}): RunFailureGroup[] {
  const groups = new Map<string, [RunFileResult, ...RunFileResult[]]>();
  for (const result of problemsOf(fileResults)) {
    const key = keyOf(result);
    const group = groups.get(key);
    if (group) group.push(result);
    else groups.set(key, [result]);
  }
  return [...groups].map(([key, results]) => describeGroup(key, results, run)).sort(compareGroups);
}

/** "" when there is nothing to head. `unlisted` are documents that the groups lack, since a run keeps only some. */
export function runProblemHeading(groups: readonly RunFailureGroup[], unlisted = 0): string {
  const count = groups.reduce((sum, { files }) => sum + files.length, unlisted);
  const outcomes = new Set(groups.map(({ outcome }) => outcome));
  if (outcomes.size === 0) return '';
  if (outcomes.size === 2) return `Failed and skipped files (${count})`;
  return outcomes.has('failed') ? `Failed files (${count})` : `Skipped files (${count})`;
}

export function runProblemCounts(fileResults: FileResults): RunProblemCounts {
  const reasons = problemsOf(fileResults).map(reasonOf);
  const skipped = reasons.filter(isSkipReason);
  return {
    failed: reasons.length - skipped.length,
    skipped: skipped.length,
    informational: skipped.filter(isInformationalReason).length,
  };
}

/** What to correct in the run's own counts, which are otherwise right: they include files that the list leaves out. */
export function reclassifiedFailures(fileResults: FileResults): ReclassifiedFailures {
  const { skipped, informational } = runProblemCounts(fileResults?.filter(({ outcome }) => outcome === 'failed'));
  return { informational, skipped: skipped - informational };
}

/** What a banner or a notice speaks of: failures before anything that was merely skipped. */
export function leadingRunFailureGroup(fileResults: FileResults, run?: RunOfFailures): RunFailureGroup | null {
  const groups = groupRunFailures(fileResults, run);
  return groups.find(({ outcome }) => outcome === 'failed') ?? groups[0] ?? null;
}

function problemsOf(fileResults: FileResults = []): readonly RunFileResult[] {
  return fileResults.filter(({ outcome }) => outcome === 'failed' || outcome === 'skipped');
}

function reasonOf({ outcome, failure, skip }: RunFileResult): RunReasonId {
  return outcome === 'skipped' ? (skip?.reasonId ?? reasonForSkip(skip?.kind)) : (failure?.reasonId ?? FALLBACK_REASON);
}

function keyOf(result: RunFileResult): string {
  const reasonId = reasonOf(result);
  const key = `${isSkipReason(reasonId) ? 'skipped' : 'failed'}:${reasonId}`;
  const format = reasonId === 'format-not-supported' && formatLabel(extensionOf(result.fileName));
  const apart = result.failure?.serviceSentence || format;
  return apart ? `${key}:${apart}` : key;
}

function describeGroup(
  key: string,
  results: readonly [RunFileResult, ...RunFileResult[]],
  run: RunOfFailures,
): RunFailureGroup {
  const files = results.map(describeFile);
  const [first] = files;
  const reasonId = reasonOf(results[0]);
  const { serviceSentence } = results[0].failure ?? {};
  const { title, informational, fix } = describeRunReason(reasonId, {
    ...(first && reasonFactsOf(first)),
    ...(run.sourceFolder && { sourceFolderName: folderName(run.sourceFolder) }),
    ...(run.destFolder && { outputFolderName: folderName(run.destFolder) }),
    fileCount: files.length,
    ...(serviceSentence && { serviceSentence }),
  });
  const outcome = isSkipReason(reasonId) ? 'skipped' : 'failed';
  const fileNames = filesLeft(results, run);
  const isTakenUp = outcome === 'failed' && run.takenUp && fileNames.length === 0;
  const action = fix?.kind === 'run-the-rest' ? retryOf(fix, fileNames, run) : fix;
  return {
    key,
    outcome,
    kind: results[0].failure?.kind ?? results[0].skip?.kind ?? UNRECORDED_KIND,
    reasonId,
    title,
    ...(serviceSentence && { serviceSentence }),
    ...(action && !isTakenUp && { actionLabel: action.label, fix: action }),
    informational,
    files,
  };
}

/** What a reason says of the step that a document ended at, and of the document's format. */
export function reasonFactsOf({ fileName, stepIndex, stepName }: RunProblemFile): RunReasonFacts {
  const extension = extensionOf(fileName);
  const label = formatLabel(extension);
  const converter = converterFor(extension, stepName);
  return {
    ...(stepIndex !== undefined && { stepNumber: stepIndex + 1 }),
    ...(stepName && { stepName }),
    ...(label && { formatLabel: label }),
    ...(converter && { converterName: converter.name }),
  };
}

/** The step that makes a PDF of such a file, if that is what the other step takes. */
function converterFor(extension: string, stepName = ''): ApiBlock | undefined {
  const type = fileTypeForExtension(extension);
  const takes = (block: ApiBlock, wanted: string) => block.inputTypes.split(', ').includes(wanted);
  const step = getBlockByName(stepName);
  if (!type || !step || !takes(step, 'PDF')) return undefined;
  return getBlocksByCategory('convert').find((block) => takes(block, type) && !takes(block, 'PDF'));
}

function describeFile({ fileName, failure, skip }: RunFileResult): RunProblemFile {
  const { stepIndex, stepName } = failure ?? skip ?? {};
  const detail = failure?.error ?? skip?.reason;
  return {
    fileName,
    ...(stepIndex !== undefined && { stepIndex }),
    ...(stepName !== undefined && { stepName }),
    ...(detail && { detail }),
  };
}

/** The group's documents that no newer run has; or, where those are in no folder, as merged ones, all that the run has left. */
function filesLeft(
  results: readonly RunFileResult[],
  { filesProcessed = Infinity, unfinishedFiles, takenUp }: RunOfFailures,
): readonly string[] {
  const { fileNames = [], dataRows } = unfinishedFiles ?? {};
  if (dataRows || results.some(({ fileIndex }) => fileIndex >= filesProcessed)) return fileNames;
  const left = new Set(fileNames);
  return results.flatMap(({ fileName }) => (!takenUp || left.has(fileName) ? fileName : []));
}

function retryOf(
  fix: Extract<RunFixAction, { readonly kind: 'run-the-rest' }>,
  fileNames: readonly string[],
  { unfinishedFiles, sourceFolder }: RunOfFailures,
): RunFixAction | undefined {
  if (fileNames.length === 0) return undefined;
  const { dataRows } = unfinishedFiles ?? {};
  return {
    ...fix,
    // Nobody expects to be signed out by a retry that doesn't say so.
    label: fix.signsIn === 'anew' ? fix.label : retryGroupLabel(dataRows?.rows.length ?? fileNames.length),
    fileNames,
    ...(dataRows && { dataRows }),
    ...(sourceFolder && { sourceFolder }),
  };
}

function compareGroups(a: RunFailureGroup, b: RunFailureGroup): number {
  return (
    b.files.length - a.files.length ||
    Number(a.outcome === 'skipped') - Number(b.outcome === 'skipped') ||
    catalogueOrder(a) - catalogueOrder(b)
  );
}

function catalogueOrder({ reasonId }: RunFailureGroup): number {
  const index = RUN_REASON_IDS.indexOf(reasonId);
  return index < 0 ? RUN_REASON_IDS.length : index;
}
