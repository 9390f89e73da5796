import { readSnapshot, recordsIn } from './assistant-request';
import type { WorkflowSnapshot } from './assistant-request';
import { rowOf } from './steps';

/** A tool call with what the application answered. */
export interface Outcome {
  readonly tool: string;
  readonly input: Readonly<Record<string, unknown>>;
  readonly value: Readonly<Record<string, unknown>>;
}

/** What the calls of one answer led to, in Markdown. */
export function summaryOf(outcomes: readonly Outcome[]): string {
  const workflow = outcomes.map(({ value }) => readSnapshot(value)).findLast((snapshot) => snapshot !== undefined);
  const hasNewSteps = outcomes.some(({ tool, value }) => tool === 'add_step' && value.error === undefined);
  const lines = outcomes.flatMap(({ tool, value }) =>
    typeof value.error === 'string' ? refusalOf(value.error) : (LINES[tool]?.(value) ?? []),
  );
  return [...(workflow ? describeWorkflow(workflow, hasNewSteps) : []), ...new Set(lines)].join('\n\n') || 'Done.';
}

const LINES: Readonly<Record<string, (value: Outcome['value']) => string>> = {
  save_workflow: ({ name }) => `“${show(name)}” is saved.`,
  run_workflow: ({ status, succeeded, failed, skipped, outputFolder }) => {
    if (status === 'cancelled') return 'The run was cancelled.';
    const counts = [
      `${show(succeeded)} succeeded`,
      `${show(failed)} failed`,
      ...(skipped ? [`${show(skipped)} skipped`] : []),
    ];
    const results = succeeded === 0 ? 'Nothing was saved.' : `The results are in ${show(outputFolder)}.`;
    return `The run has ended: ${counts.join(', ')}. ${results}`;
  },
  list_source_files: ({ fileCount, sourceFolder, files }) => {
    const names = Array.isArray(files) ? files.slice(0, 10).map((name) => `- ${show(name)}`) : [];
    const count = fileCount === 1 ? 'There is 1 document' : `There are ${show(fileCount)} documents`;
    return [`${count} in ${show(sourceFolder)}.`, names.join('\n')].join('\n\n').trim();
  },
  explain_workflow: ({ name, summary, steps }) => {
    if (typeof summary === 'string') return summary;
    const lines = recordsIn(steps).map(
      (step) => `${show(step.position)}. ${show(step.name)} (${show(step.parameters)})`,
    );
    return `“${show(name)}” does this:\n\n${lines.join('\n')}`;
  },
  create_results_folder: ({ destFolder }) => `Results now go to ${show(destFolder)}.`,
};

/** The application words its refusals for a language model. */
const REFUSALS: readonly (readonly [RegExp, string])[] = [
  [
    /^Cannot (?:run|save) an empty workflow/,
    'The workflow has no steps yet: tell me what should happen to your documents.',
  ],
  [/^Not signed in/, 'Sign in first, under Settings.'],
  [/^No source folder|^There is no documents folder/, 'Choose the folder with your documents above the steps first.'],
  [/^No destination folder/, 'Choose a folder for the results below the steps first.'],
  [/^No supported files/, 'There are no documents in the folder that this can work on.'],
  [/^The user did not answer/, 'All right, nothing has changed.'],
];

const refusalOf = (error: string): string =>
  REFUSALS.find(([says]) => says.test(error))?.[1] ?? `That did not work: ${error}`;

function describeWorkflow({ name, steps, validationIssues }: WorkflowSnapshot, inWords: boolean): string[] {
  if (steps.length === 0) return [`“${name}” has no steps yet.`];
  const list = steps.map(({ index, blockId, blockName }) => {
    const does = inWords ? rowOf(blockId)?.does : undefined;
    return `${index + 1}. **${blockName}**${does ? ` ${does}` : ''}`;
  });
  const issues = validationIssues.map(({ stepIndex, message }) => {
    const step = steps[stepIndex]?.blockName;
    return step === undefined ? `- ${message}` : `- ${step}: ${message}`;
  });
  return [
    `The workflow now ${inWords ? 'does this' : 'has these steps'}:`,
    list.join('\n'),
    ...(issues.length > 0 ? [`Before it can run:\n\n${[...new Set(issues)].join('\n')}`] : []),
  ];
}

function show(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}
