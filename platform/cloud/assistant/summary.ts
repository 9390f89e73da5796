/*
 * Turns the results of tool calls into the Markdown answer that a person reads. The newest
 * workflow among the results comes first, step by step and with what still keeps it from running;
 * then follow the lines for the single calls. Refusals and validation messages are matched by how
 * they begin and reworded from tables, so a change in the application's wording lets its own text
 * through. `leftToDo` needs no outcomes and also serves telling.ts.
 */
import { readSnapshot } from './assistant-request';
import type { AssistantBlock, AssistantRequest, WorkflowSnapshot } from './assistant-request';
import { settingsInWords } from './settings-in-words';
import { rowOf } from './steps';

/** A tool call with what the application answered. */
export interface Outcome {
  readonly tool: string;
  readonly input: Readonly<Record<string, unknown>>;
  readonly value: Readonly<Record<string, unknown>>;
}

/** What the calls of one answer led to, in Markdown. */
export function summaryOf(outcomes: readonly Outcome[], { currentWorkflow, blocks }: AssistantRequest): string {
  // Several changes in one answer give one description, of the last state; results that hold no
  // snapshot are passed over.
  const workflow = outcomes.map(({ value }) => readSnapshot(value)).findLast((snapshot) => snapshot !== undefined);
  const hasNewSteps = outcomes.some(({ tool, value }) => tool === 'add_step' && value.error === undefined);
  const lines = outcomes.flatMap(({ tool, value }) => {
    // Goes first, so that a failed call gets its refusal and not the line for a success. A tool
    // without an entry in `LINES` adds nothing.
    if (typeof value.error === 'string') return refusalOf(value.error);
    if (tool === 'explain_workflow') return describeWorkflow(currentWorkflow, 'does this', blocks);
    return LINES[tool]?.(value) ?? [];
  });
  // The set tells a refusal once, even if several calls met it. Where nothing is left to tell, the
  // joined text is empty and "Done." takes its place.
  return (
    [
      ...(workflow ? describeWorkflow(workflow, hasNewSteps ? 'now does this' : 'now has these steps', blocks) : []),
      ...new Set(lines),
    ].join('\n\n') || 'Done.'
  );
}

const LINES: Readonly<Record<string, (value: Outcome['value']) => string>> = {
  save_workflow: ({ name }) => `“${show(name)}” is saved.`,
  run_workflow: ({ status, succeeded, failed, skipped, outputFolder }) => {
    if (status === 'cancelled') return 'The run was cancelled.';
    // Three succeeded, one failed and none skipped reads "3 succeeded, 1 failed": a zero is left
    // out for skipped documents only.
    const counts = [
      `${show(succeeded)} succeeded`,
      `${show(failed)} failed`,
      ...(skipped ? [`${show(skipped)} skipped`] : []),
    ];
    const results = succeeded === 0 ? 'Nothing was saved.' : `The results are in ${show(outputFolder)}.`;
    return `The run has ended: ${counts.join(', ')}. ${results}`;
  },
  list_source_files: ({ fileCount, sourceFolder, files }) => {
    // At most ten names are listed, while the count stays the full one. Without names, `trim`
    // removes the blank lines that the join leaves behind.
    const names = Array.isArray(files) ? files.slice(0, 10).map((name) => `- ${show(name)}`) : [];
    const count = fileCount === 1 ? 'There is 1 document' : `There are ${show(fileCount)} documents`;
    return [`${count} in ${show(sourceFolder)}.`, names.join('\n')].join('\n\n').trim();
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
  [
    /^The user has changed/,
    'You have changed the workflow meanwhile, so I did not go on. Say once more what is still to be done.',
  ],
];

const refusalOf = (error: string): string =>
  REFUSALS.find(([says]) => says.test(error))?.[1] ?? `That did not work: ${error}`;

/** New steps are explained; of those that stand, the settings tell what has changed. */
function describeWorkflow(workflow: WorkflowSnapshot, now: string, blocks: readonly AssistantBlock[]): string[] {
  const { name, steps } = workflow;
  if (steps.length === 0) return [`“${name}” has no steps yet.`];
  // The wording steers the content: a `now` that ends in "this" adds what each step does, and "now
  // has these steps" shows names and settings alone. Keep that ending when rephrasing the callers'
  // texts.
  const lines = steps.map((step) => lineOf(step, blocks, now.endsWith('this')));
  return [`“${name}” ${now}:`, lines.join('\n'), ...leftToDo(workflow)];
}

/** What keeps the steps from running. */
export function leftToDo({ steps, validationIssues }: WorkflowSnapshot): string[] {
  const left = validationIssues.flatMap(({ level, stepIndex, message }) => {
    // A warning with an entry in the table is still told; one without is dropped. An error is told
    // either way, if need be in the application's words.
    const todo = LEFT_TO_DO.find(([says]) => says.test(message))?.[1];
    // Other warnings keep nothing from running.
    if (todo === undefined && level === 'warning') return [];
    // The second of these says more.
    const needsOwner = validationIssues.some(
      (other) => other.stepIndex === stepIndex && /^Allowed/.test(other.message),
    );
    if (needsOwner && /^Protect has no/.test(message)) return [];
    const step = steps[stepIndex]?.blockName;
    // An issue that belongs to no step keeps its message whole. Otherwise the fallback cuts the
    // message at " (accepts" and closes it with a full stop.
    return step === undefined ? `- ${message}` : `- ${step}: ${todo ?? message.replace(/ \(accepts.*/, '.')}`;
  });
  // Two issues of a step can lead to the same advice, which the set then shows once.
  return left.length > 0 ? [`Before it can run:\n\n${[...new Set(left)].join('\n')}`] : [];
}

/** What only the person can fill in; the application's own messages are for people who know the settings. */
const LEFT_TO_DO: readonly (readonly [RegExp, string])[] = [
  [
    /^Protect has no/,
    'type the password in its settings: the one to open them, or only the “Password for permissions” if everybody may read them.',
  ],
  [/^Unprotect has no/, 'type the password in its settings.'],
  [/^Allowed Permissions require/, 'type a “Password for permissions” in its settings.'],
  [/^Watermark needs an image/, 'choose the picture, such as your logo, in its settings.'],
  [/^Delete pages needs|^Split needs/, 'type the pages in its settings.'],
  [/^Set Properties has no/, 'type what it should write in its settings.'],
  [/^Find words to redact needs/, 'type the words in its settings.'],
];

/** "1. **OCR** makes the text searchable (French)". */
function lineOf(
  { index, blockId, blockName, parameters }: Step,
  blocks: readonly AssistantBlock[],
  inWords: boolean,
): string {
  const does = inWords ? rowOf(blockId)?.does : undefined;
  // A step whose block isn't in the list still gets its line, as the empty object stands in for
  // the block.
  const settings = settingsInWords(blocks.find(({ id }) => id === blockId) ?? {}, parameters);
  return [`${index + 1}. **${blockName}**`, does, settings && `(${settings})`].filter(Boolean).join(' ');
}
type Step = WorkflowSnapshot['steps'][number];

/**
 * Tool results are untyped, so a missing or structured value becomes an empty text instead of
 * "undefined" or "[object Object]" in the answer.
 */
function show(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}
