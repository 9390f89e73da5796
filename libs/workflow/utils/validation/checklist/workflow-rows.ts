import { folderName, getFileName, quotedWords } from '@orvend/core-utils';
import { MAX_MERGE_FILES, mergeLimitMessage } from '../merge-limit';
import type { OpenedStep } from '../opened-step';
import { aboutStep } from './about-step';
import { chooseFolder } from './folder-rows';
import type { RunCheckItem, RunCheckWorkflow } from './run-checks';

export function noStepsRow(steps: readonly OpenedStep[]): RunCheckItem | undefined {
  if (steps.length > 0) return undefined;
  return {
    id: 'steps',
    severity: 'blocker',
    icon: 'step',
    title: 'Steps',
    explanation: 'Add at least one step.',
    fix: { kind: 'add-step', label: 'Add step' },
  };
}

export function repeatedProtectionRow(steps: readonly OpenedStep[]): RunCheckItem | undefined {
  if (steps.filter(({ block }) => block?.method === 'protect').length < 2) return undefined;
  return {
    id: 'two-protect-steps',
    severity: 'worth-checking',
    icon: 'step',
    title: 'Two Protect PDF steps',
    explanation: "Only the last one's passwords apply.",
  };
}

/** Documents that a question names; a few are enough to see whether they are the right ones. */
const MOST_NAMED = 3;

/** What an Import data step can't work with, its data file or too many documents for one template, or has to ask. */
export function importDataRows(workflow: RunCheckWorkflow, auto: boolean): (RunCheckItem | undefined)[] {
  const { steps, sourceFolder, sourceScan, sourceFileCount = 0, unreadableFiles = [], changedRows } = workflow;
  const index = indexOfMethod(steps, 'import-data');
  if (index < 0) return [];
  const dataFile = steps[index]?.parameterValues['dataSourcePath'] ?? '';
  const unreadableDataFile =
    workflow.unreadableDataFile ?? (unreadableFiles.includes(dataFile) ? getFileName(dataFile) : undefined);
  // An automatic run takes only what is new, however many documents stay in the folder.
  const count = auto ? sourceFileCount : (sourceScan?.supported ?? 0);
  const question = `data-file-changed: ${changedRows?.join()}` as const;
  return [
    unreadableDataFile
      ? {
          ...aboutStep(steps, index),
          id: 'data-file-unreadable',
          severity: 'blocker',
          icon: 'file',
          explanation: `Ostrel Orvend can't read ${unreadableDataFile}.`,
          fix: { kind: 'choose-file', label: 'Choose another file', purpose: 'data-source' },
        }
      : undefined,
    sourceFolder && count > 1 && indexOfMethod(steps, 'merge') < 0
      ? {
          ...aboutStep(steps, index),
          id: 'import-data-one-file',
          severity: 'blocker',
          title: 'Import data',
          explanation:
            'It uses your document as the template, so the folder must hold just that one file. ' +
            `${folderName(sourceFolder)} has ${count}.`,
          fix: chooseFolder('Choose another folder', 'source'),
        }
      : undefined,
    changedRows
      ? {
          id: question,
          severity: 'choice',
          icon: 'file',
          title: `${getFileName(dataFile)} has changed`,
          explanation: `The rows that were left now make ${named(changedRows)}. Select to run them.`,
          fix: { kind: 'keep-as-is', label: 'Run them', choice: question },
        }
      : undefined,
  ];
}

function named(documents: readonly string[]): string {
  const others = documents.length - MOST_NAMED;
  return quotedWords(documents.slice(0, MOST_NAMED)) + (others > 0 ? ` and ${others} more` : '');
}

/** Only for a run by hand. An automatic one takes only what is new, and fails at its merge if that is too much. */
export function mergeLimitRow({ steps, sourceFolder, sourceScan }: RunCheckWorkflow): RunCheckItem | undefined {
  const index = indexOfMethod(steps, 'merge');
  const count = sourceScan?.exists ? sourceScan.supported : 0;
  if (index < 0 || !sourceFolder || count <= MAX_MERGE_FILES) return undefined;
  return {
    id: 'merge-over-limit',
    severity: 'blocker',
    ...aboutStep(steps, index),
    explanation: mergeLimitMessage(count, 'has'),
    fix: chooseFolder('Choose another folder', 'source'),
  };
}

const indexOfMethod = (steps: readonly OpenedStep[], method: string) =>
  steps.findIndex(({ block }) => block?.method === method);
