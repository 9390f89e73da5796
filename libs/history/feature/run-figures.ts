/*
 * Turns a run of the history into the words and tones of its details: one list of tiles for the
 * whole run and one row for each step. Both are plain values computed afresh from their argument.
 * The tiles take their numbers from countRunDocuments, the rows from the step's own counts, so the
 * two needn't add up to the same figures.
 */
import type { RunHistoryEntry, RunStepResult } from '@orvend/core-utils';
import { countRunDocuments, currentBlockName, documentCountOf, folderName } from '@orvend/core-utils';
import type { IconDefinition } from '@orvend/shared-utils';
import { getStepIconByName } from '@orvend/shared-utils';
import type { RunStatusTone } from './run-status';

export interface KpiTile {
  readonly label: string;
  readonly value: string;
  readonly tone: RunStatusTone;
}

export interface StepRow {
  /** The step's place in the workflow. */
  readonly key: number;
  readonly name: string;
  readonly icon: IconDefinition;
  readonly tally: string;
  readonly tone: RunStatusTone;
}

/** The four figures above everything else. Skips take the place of failures where there are none. */
export function kpisOf(run: RunHistoryEntry): KpiTile[] {
  const { destFolder } = run;
  const { saved, failed, skipped, unchanged } = countRunDocuments(run);
  // The list below has what was saved unchanged among the skipped.
  const allSkipped = failed === 0 ? skipped + unchanged : 0;
  // With 5 saved, 2 of them unchanged, 1 skipped and none failed, this gives 3 skipped and 3
  // processed, so no document counts twice. With a failure, the skipped tile is gone and all 5
  // stay processed.
  const processed = allSkipped > 0 ? saved - unchanged : saved;
  return [
    { label: 'Documents', value: String(documentCountOf(run)), tone: 'neutral' },
    { label: 'Processed', value: String(processed), tone: processed > 0 ? 'success' : 'neutral' },
    allSkipped > 0
      ? { label: 'Skipped', value: String(allSkipped), tone: 'warning' }
      : { label: 'Failed', value: String(failed), tone: failed > 0 ? 'error' : 'neutral' },
    { label: 'Saved to', value: destFolder ? folderName(destFolder) : '–', tone: 'neutral' },
  ];
}

/**
 * The index counts from 0 and the name shows it from 1. The icon is looked up by the stored name,
 * not by the one displayed.
 */
export function stepRowOf(step: RunStepResult): StepRow {
  return {
    key: step.stepIndex,
    name: `${step.stepIndex + 1}. ${currentBlockName(step.stepName)}`,
    icon: getStepIconByName(step.stepName),
    ...stepTally(step),
  };
}

/**
 * The done part is there even at 0, as in "0 done · 4 failed"; the others appear only above 0.
 */
export function stepTally({ succeeded, failed, skipped }: RunStepResult): Pick<StepRow, 'tally' | 'tone'> {
  const parts = [`${succeeded} done`];
  if (failed > 0) parts.push(`${failed} failed`);
  if (skipped > 0) parts.push(`${skipped} skipped`);
  return { tally: parts.join(' · '), tone: toneOf(succeeded, failed, skipped) };
}

/**
 * Success is never a tone here: a step without problems stays neutral. 0 done and 2 failed is an
 * error, 3 done and 2 failed a warning, and so is a step that only skipped.
 */
function toneOf(succeeded: number, failed: number, skipped: number): RunStatusTone {
  if (failed === 0 && skipped === 0) return 'neutral';
  return succeeded === 0 && failed > 0 ? 'error' : 'warning';
}
