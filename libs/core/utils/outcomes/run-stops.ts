/*
 * Supplies the title, explanation and buttons for a run that stopped as a whole. STOPS holds a
 * function for each stop id that builds the words from the facts, and describeRunStop picks one
 * and adds the id. The facts are optional, so the functions that use them supply words for the
 * missing ones.
 */
import { runTheRestLabel } from './retry-labels';
import type { RunFixAction } from './run-fix-action';
import type { RunReasonFacts } from './run-reasons';

/**
 * The id type is derived from this list and STOPS is a Record over it, so a new id doesn't compile
 * until it has its words.
 */
export const RUN_STOP_IDS = ['out-of-credits', 'signed-out', 'offline', 'crashed', 'no-usable-input'] as const;

/** Why a whole run stopped. The documents it never reached have not failed. */
export type RunStopId = (typeof RUN_STOP_IDS)[number];

export interface RunStopFacts extends RunReasonFacts {
  /** Documents saved before the run stopped. */
  readonly processedCount?: number;
  /** Documents never attempted. */
  readonly remainingCount?: number;
  /**
   * Shown as given; it isn't checked against the other two counts.
   */
  readonly totalCount?: number;
}

export interface RunStopView {
  readonly id: RunStopId;
  readonly title: string;
  readonly explanation: string;
  readonly fix?: RunFixAction;
  /**
   * A second button, absent where one way on is enough: signed-out and offline have none.
   */
  readonly secondary?: RunFixAction;
}

const runTheRest = (facts: RunStopFacts): RunFixAction => ({
  kind: 'run-the-rest',
  label: runTheRestLabel(facts.remainingCount),
});

/** " after 8 of 30 documents", or nothing when the run got nowhere that is known. */
function progress({ processedCount, totalCount }: RunStopFacts): string {
  // Tests for undefined, not for zero, so a run that saved nothing still says " after 0 of 30
  // documents". The leading space lets the title stand unchanged when this is empty.
  return processedCount === undefined ? '' : ` after ${processedCount} of ${totalCount ?? '?'} documents`;
}

const STOPS: Readonly<Record<RunStopId, (facts: RunStopFacts) => Omit<RunStopView, 'id'>>> = {
  'out-of-credits': (facts) => ({
    title: `The run stopped${facts.processedCount === undefined ? '' : ` after ${facts.processedCount} documents`}. You're out of credits.`,
    explanation:
      facts.remainingCount === undefined
        ? 'Add credits, then run the rest.'
        : `The other ${facts.remainingCount} weren't processed. Add credits, then run the rest.`,
    fix: { kind: 'add-credits', label: 'Add credits' },
    secondary: runTheRest(facts),
  }),
  'signed-out': () => ({
    title: 'Sign in to run this workflow.',
    explanation:
      'Ostrel Orvend uses your Ostrel account to process documents. You were signed out, so nothing has run yet.',
    fix: { kind: 'sign-in', label: 'Sign in' },
  }),
  // remainingCount replaces the word 'rest' in the sentence: "run the 12 that weren't processed"
  // or "run the rest that weren't processed".
  offline: (facts) => ({
    title: `The connection to Ostrel was lost${progress(facts)}.`,
    explanation:
      `Check your internet connection, then run the ${facts.remainingCount ?? 'rest'} that weren't processed. ` +
      'Automatic workflows try again on their own once you’re back online.',
    fix: runTheRest(facts),
  }),
  crashed: (facts) => ({
    title: `The run stopped unexpectedly${progress(facts)}.`,
    explanation:
      `Results so far are in ${facts.outputFolderName ?? 'Processed'}. ` +
      'Run the rest again; if it keeps happening, send a diagnostics file to Ostrel support.',
    fix: runTheRest(facts),
    secondary: { kind: 'export-diagnostics', label: 'Export diagnostics' },
  }),
  'no-usable-input': (facts) => {
    // One value feeds both the label and blockName, so the button names the same block that the
    // fix carries.
    const converter = facts.converterName ?? 'Word to PDF';
    return {
      title: 'The run stopped. There were no PDFs to merge.',
      explanation:
        `${facts.sourceFolderName ?? 'Incoming'} only has ${facts.formatLabel ?? 'other'} files. ` +
        'Add a step that turns them into PDFs before Merge.',
      fix: { kind: 'add-step', label: `Add "${converter}" before Merge`, blockName: converter },
      secondary: { kind: 'choose-folder', label: 'Choose another folder', target: 'source' },
    };
  },
};

/**
 * The functions in STOPS can't return an id, so the spread doesn't replace the one that was asked
 * for.
 */
export function describeRunStop(id: RunStopId, facts: RunStopFacts = {}): RunStopView {
  return { id, ...STOPS[id](facts) };
}
