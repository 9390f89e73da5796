import { getBlockByName } from '../tool-catalog';
import { retryLabel } from './retry-labels';
import type { RunFixAction } from './run-fix-action';

/** What is known of the run when a reason is put into words. */
export interface RunReasonFacts {
  /** Counts from 1. */
  readonly stepNumber?: number;
  readonly stepName?: string;
  /** The declined format as people say it: "Word", "image". */
  readonly formatLabel?: string;
  /** Display name of the step that would convert that format. */
  readonly converterName?: string;
  /** Counts from 1. */
  readonly rowNumber?: number;
  /** Without its braces. */
  readonly variableName?: string;
  readonly dataFileName?: string;
  readonly outputFolderName?: string;
  readonly sourceFolderName?: string;
  /** How many files share the reason. */
  readonly fileCount?: number;
  /** What the service or the engine said of them, where no other reason fits. */
  readonly serviceSentence?: string;
}

export interface RunReasonView {
  readonly id: RunReasonId;
  readonly title: string;
  readonly explanation: string;
  /** The explanation goes on from the title, and says too little without it. */
  readonly needsTitle?: true;
  /** What to do next, where there is something to suggest. */
  readonly then?: string;
  readonly fix?: RunFixAction;
  /** The document was not processed, rather than tried and failed. */
  readonly skip: boolean;
  /** No problem at all; must never colour a banner as an error. */
  readonly informational: boolean;
}

type ReasonWords = Omit<RunReasonView, 'id' | 'skip' | 'informational'>;

function stepLabel(facts: RunReasonFacts): string {
  return facts.stepNumber ? `step ${facts.stepNumber}` : 'this step';
}

function stepLabelAtStart(facts: RunReasonFacts): string {
  return facts.stepNumber ? `Step ${facts.stepNumber}` : 'This step';
}

const outputFolder = (facts: RunReasonFacts) => facts.outputFolderName ?? 'Processed';
const sourceFolder = (facts: RunReasonFacts) => facts.sourceFolderName ?? 'Incoming';

const retry = (facts: RunReasonFacts): RunFixAction => ({ kind: 'run-the-rest', label: retryLabel(facts.fileCount) });
const SHOW_IN_FOLDER: RunFixAction = { kind: 'show-in-folder', label: 'Show in folder' };

function addStep(label: string, blockName: string, { stepNumber }: RunReasonFacts): RunFixAction {
  return { kind: 'add-step', label, blockName, ...(stepNumber && { beforeStepNumber: stepNumber }) };
}

function openSetting(label: string, { stepNumber }: RunReasonFacts, field?: string): RunFixAction {
  return { kind: 'open-setting', label, ...(stepNumber && { stepNumber }), ...(field && { field }) };
}

/** Where the document doesn't suit the step. Without settings to blame, the document is damaged or of another kind. */
function lookInto(facts: RunReasonFacts): RunFixAction {
  const block = getBlockByName(facts.stepName ?? '');
  // Merge only asks for the order.
  const hasSettings = !block || (block.method !== 'merge' && block.parameters.some(({ isHidden }) => !isHidden));
  return hasSettings ? openSetting(`Check ${stepLabel(facts)}`, facts) : SHOW_IN_FOLDER;
}

/** In the order in which groups of the same size are listed. The ids are stored with every run, so they never change. */
const REASONS = {
  'password-protected': (facts) => ({
    title: 'Files are password protected',
    explanation: `${stepLabelAtStart(facts)} can't change protected files.`,
    then: 'Add Unprotect PDF first, with their password.',
    fix: addStep('Add Unprotect PDF', 'Unprotect PDF', facts),
  }),
  'wrong-password': (facts) => ({
    title: 'Wrong password',
    explanation: "The password in Unprotect PDF didn't open this file.",
    fix: openSetting('Change the password', facts, 'password'),
  }),
  'damaged-file': () => ({
    title: 'Damaged or not a real PDF',
    explanation: "The file couldn't be opened. It may be corrupted or saved with the wrong extension.",
    fix: SHOW_IN_FOLDER,
  }),
  'format-not-supported': (facts) => ({
    title: `Skipped: ${stepLabel(facts)} can't open ${facts.formatLabel ? `${facts.formatLabel} files` : 'this type of file'}`,
    explanation: "It wasn't processed or saved.",
    needsTitle: true,
    ...(facts.converterName
      ? {
          then: `Add "${facts.converterName}" first to include them.`,
          fix: addStep(`Add "${facts.converterName}" first`, facts.converterName, facts),
        }
      : { fix: SHOW_IN_FOLDER }),
  }),
  'nothing-to-redact': (facts) => ({
    title: 'Nothing to redact',
    explanation: `${stepLabelAtStart(facts)} found none of the selected information, so it was saved unchanged.`,
    fix: openSetting(`Check what ${stepLabel(facts)} looks for`, facts),
  }),
  'unresolved-variable': (facts) => ({
    title:
      facts.rowNumber && facts.variableName
        ? `Row ${facts.rowNumber} has no value for {{${facts.variableName}}}`
        : 'A row has no value for one of the variables',
    explanation: "The file for that row wasn't made.",
    needsTitle: true,
    fix: { kind: 'choose-file', label: `Open ${facts.dataFileName || 'the data file'}`, purpose: 'data-source' },
  }),
  'file-too-large': () => ({
    title: 'Larger than 100 MB',
    explanation: "Ostrel can't process files this big. Split it into smaller files.",
    fix: SHOW_IN_FOLDER,
  }),
  'ostrel-timeout': (facts) => ({
    title: "Ostrel didn't respond in time",
    explanation: 'This is usually temporary.',
    needsTitle: true,
    fix: retry(facts),
  }),
  // Earlier versions stored this one also for what the service had looked at and refused.
  'ostrel-failed': (facts): ReasonWords =>
    facts.serviceSentence
      ? REASONS['step-refused'](facts)
      : {
          title: "Ostrel couldn't process this file",
          explanation: "Something went wrong on Ostrel's side. This is usually temporary.",
          fix: retry(facts),
        },
  'disk-full': (facts) => ({
    title: 'Not enough space on the disk',
    explanation: `The result couldn't be saved to ${outputFolder(facts)}.`,
    needsTitle: true,
    fix: retry(facts),
  }),
  'folder-not-writable': (facts) => ({
    title: `Not allowed to save in ${outputFolder(facts)}`,
    explanation: "Ostrel Orvend doesn't have permission to write there.",
    needsTitle: true,
    fix: { kind: 'choose-folder', label: 'Choose another folder', target: 'output' },
  }),
  'results-folder-missing': (facts) => ({
    title: `Can't find ${outputFolder(facts)}`,
    explanation: `${facts.outputFolderName ?? 'It'} may have been moved or renamed, or its drive is disconnected.`,
    // Asks for another folder if this one isn't back by then.
    fix: retry(facts),
  }),
  'file-in-use': (facts) => ({
    title: 'Open in another app',
    explanation: 'The file is in use. Close it, then try again.',
    fix: retry(facts),
  }),
  'file-missing': (facts) => ({
    title: 'Moved or deleted during the run',
    explanation: `It was no longer in ${sourceFolder(facts)} when its turn came.`,
  }),
  'file-unreadable': () => ({
    title: "Can't read the file",
    explanation: "The file can't be read. Its drive may be damaged, or Ostrel Orvend isn't allowed to open it.",
    fix: SHOW_IN_FOLDER,
  }),
  'picture-unreadable': (facts) => ({
    title: "Can't read the watermark's picture",
    explanation: 'It may have been moved, renamed or deleted.',
    needsTitle: true,
    fix: openSetting('Choose the picture', facts, 'secondFilePath'),
  }),
  'password-needed': (facts) => ({
    title: 'Unprotect PDF has no password',
    explanation: 'Unprotect PDF has no password to unlock this file with.',
    fix: openSetting('Add the password', facts, 'password'),
  }),
  'owner-password-needed': (facts) => ({
    title: 'Needs the password for changes',
    explanation: 'The password in Unprotect PDF only opens this file. Unlocking it takes the one that allows changes.',
    fix: openSetting('Change the password', facts, 'password'),
  }),
  'result-too-large': () => ({
    title: 'The result is larger than 500 MB',
    explanation: "Ostrel Orvend can't save results of more than 500 MB. Split the file into smaller ones.",
    fix: SHOW_IN_FOLDER,
  }),
  'result-not-saved': (facts) => ({
    title: "The result couldn't be saved",
    explanation: `The result couldn't be saved to ${outputFolder(facts)}. Something is wrong with its drive.`,
    fix: { kind: 'choose-folder', label: 'Choose another folder', target: 'output' },
  }),
  'no-room-to-work': (facts) => ({
    title: 'Not enough space to work',
    explanation: "The disk with Ostrel Orvend's temporary files is full. Free some space, then try again.",
    fix: retry(facts),
  }),
  'service-full': (facts) => ({
    title: 'No room left at Ostrel',
    explanation: "The disk that Ostrel works on is full. There's nothing wrong with the file.",
    fix: retry(facts),
  }),
  'step-refused': (facts) => ({
    title: `${stepLabelAtStart(facts)} can't work on this file`,
    explanation: facts.serviceSentence ?? "It doesn't suit the step's settings.",
    fix: lookInto(facts),
  }),
  'engine-failed': (facts) => ({
    title: "This computer couldn't process the file",
    explanation: 'If it fails again, switch to Hybrid in Settings: then Ostrel steps in.',
    needsTitle: true,
    fix: retry(facts),
  }),
  'usage-limit': (facts) => ({
    title: "You've reached the Ostrel usage limit",
    explanation: 'Try again later.',
    needsTitle: true,
    fix: retry(facts),
  }),
  'no-connection': (facts) => ({
    title: 'No connection to Ostrel',
    explanation: 'The connection to Ostrel was lost. Check your internet connection, then try again.',
    fix: retry(facts),
  }),
  'signed-out': () => ({
    title: 'You were signed out',
    explanation: 'You were signed out during the run.',
    fix: { kind: 'run-the-rest', label: 'Sign in and retry', signsIn: true },
  }),
  'account-refused': () => ({
    title: "Ostrel didn't accept your account",
    explanation: 'Sign in with another one, or ask whoever manages it.',
    needsTitle: true,
    fix: { kind: 'run-the-rest', label: 'Change account and retry', signsIn: 'anew' },
  }),
  'linked-elsewhere': (facts) => ({
    title: 'Only a link to a file elsewhere',
    explanation: `Ostrel Orvend opens no files outside ${sourceFolder(facts)}.`,
    then: 'Put the file itself there in place of the link.',
    fix: SHOW_IN_FOLDER,
  }),
  'documents-folder-missing': (facts) => ({
    title: `Can't find ${sourceFolder(facts)}`,
    explanation: `${facts.sourceFolderName ?? 'It'} may have been moved or renamed, or its drive is disconnected.`,
    fix: retry(facts),
  }),
  'form-without-pages': () => ({
    title: 'A form without pages of its own',
    explanation: "This form's pages are only made when it's opened (XFA), so they can't be changed.",
    then: 'Print it to a new PDF first.',
    fix: SHOW_IN_FOLDER,
  }),
} satisfies Readonly<Record<string, (facts: RunReasonFacts) => ReasonWords>>;

/** Why one document failed or was skipped. */
export type RunReasonId = keyof typeof REASONS;
export const RUN_REASON_IDS = Object.keys(REASONS) as RunReasonId[];
export const FALLBACK_REASON: RunReasonId = 'ostrel-failed';

const INFORMATIONAL_REASONS: readonly RunReasonId[] = ['nothing-to-redact'];
const SKIP_REASONS: readonly RunReasonId[] = ['format-not-supported', 'nothing-to-redact'];
/** Documents may fail for these when the cloud doesn't answer; then an automatic run tries them again. */
export const UNANSWERED_REASONS: readonly RunReasonId[] = [
  FALLBACK_REASON,
  'ostrel-timeout',
  'no-connection',
  'signed-out',
];
/** The cloud fails for these without a look at the document. */
export const UNSEEN_REASONS: readonly RunReasonId[] = [
  'no-connection',
  'ostrel-timeout',
  'service-full',
  'usage-limit',
  'signed-out',
  'account-refused',
];

/** Puts a reason into words. An id that a newer version stored reads as the fallback reason. */
export function describeRunReason(id: RunReasonId, facts: RunReasonFacts = {}): RunReasonView {
  const words = Object.hasOwn(REASONS, id) ? REASONS[id] : REASONS[FALLBACK_REASON];
  return { id, ...words(facts), skip: isSkipReason(id), informational: isInformationalReason(id) };
}

export function isSkipReason(id: RunReasonId): boolean {
  return SKIP_REASONS.includes(id);
}

export function isInformationalReason(id: RunReasonId): boolean {
  return INFORMATIONAL_REASONS.includes(id);
}
