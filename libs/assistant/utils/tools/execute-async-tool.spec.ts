/*
 * Runs executeAsyncAssistantTool against a fake context and a small workflow, and compares the
 * label, error flag and content of its answer. contextWith gives a context in which a run can
 * start, and a test overrides the members it is about; call passes that on and parses the JSON
 * content, so answers compare as objects. The run tests follow the checks before a start, the
 * request that startRun receives and the summary of how the run ended. The others cover saving,
 * folders, run logs, questions and thrown errors.
 */
import type { RunEvent } from '@orvend/core-utils';
import type { RunStatus } from '@orvend/workflow-utils';
import { describe, expect, it, vi } from 'vitest';
import type { AssistantQuestion } from '../assistant-question';
import { questionSubmitLabel } from '../assistant-question';
import { executeAsyncAssistantTool } from './execute-async-tool';
import { step, teleport, workflowOf } from './testing/workflow';
import type { AssistantToolContext, RunCompletionResult } from './tool-context';
import type { AssistantToolInput } from './tool-result';

const ENDED: RunCompletionResult = {
  succeeded: 2,
  failed: 0,
  skipped: 0,
  excluded: 0,
  cancelled: false,
  outputFolder: '/docs/out',
};

/** The context of a person who has everything that a run needs. */
const contextWith = (changes: Partial<AssistantToolContext> = {}) => ({
  // One path of each separator style, so that listing has to find the file name in both:
  // "C:\docs\b.pdf" becomes "b.pdf".
  listSourceFiles: async () => ['/docs/a.pdf', 'C:\\docs\\b.pdf'],
  sourceFolder: () => '/docs',
  destFolder: () => '/docs/out',
  workflowId: () => 'w',
  // Left empty so that a run has to fall back to "Untitled workflow".
  workflowName: () => '',
  baseUrl: () => 'https://cloud.test',
  isSignedIn: () => true,
  saveWorkflow: () => {},
  startRun: vi.fn<AssistantToolContext['startRun']>(() => true),
  waitForRunCompletion: async () => ENDED,
  getRunEvents: () => [],
  getRunStatus: () => undefined,
  ensureSidebarEntry: vi.fn<AssistantToolContext['ensureSidebarEntry']>(),
  // Unanswered by default, which makes a well-formed question end in an error unless a test
  // supplies an answer.
  askQuestion: async () => ({ answered: false, labels: [] }),
  createResultsFolder: vi.fn<AssistantToolContext['createResultsFolder']>(async (name) => ({ path: `/docs/${name}/` })),
  runContext: () => null,
  readRunLog: async () => '',
  ...changes,
});

/**
 * The default context is built anew for each call, so mock calls don't carry over from one test to
 * another.
 */
async function call(
  name: string,
  context = contextWith(),
  input: AssistantToolInput = {},
  workflow = workflowOf('ocr-pdf'),
) {
  const { content, ...result } = await executeAsyncAssistantTool(name, input, workflow, context);
  return { ...result, content: JSON.parse(content) };
}

describe('run_workflow', () => {
  // The first three rows each lack two things, which fixes the order of the checks: sign-in comes
  // before the base URL, the base URL before the source folder, and the source folder before the
  // destination.
  it.each<[string, Partial<AssistantToolContext>, string]>([
    [
      'nobody signed in',
      { isSignedIn: () => false, baseUrl: () => '' },
      'Not signed in. The user needs to sign in from Settings first.',
    ],
    ['no service', { baseUrl: () => '', sourceFolder: () => '' }, 'No API base URL is configured.'],
    [
      'no folders',
      { sourceFolder: () => '', destFolder: () => '' },
      'No source folder configured. The user needs to select a source folder containing files to process.',
    ],
    [
      'no results folder',
      { destFolder: () => '' },
      'No destination folder configured. The user needs to select an output folder.',
    ],
    ['no documents', { listSourceFiles: async () => [] }, 'No supported files found in the source folder.'],
    ['a run that goes on', { getRunStatus: () => 'reviewPaused' }, 'A run is already in progress for this workflow.'],
    ['a refused start', { startRun: () => false }, 'A run is already in progress for this workflow.'],
  ])('with %s says so', async (_, changes, error) => {
    const context = contextWith(changes);
    expect(await call('run_workflow', context)).toEqual({ isError: true, label: 'Run workflow', content: { error } });
    // The refused start swaps the mock for a plain function that has to be called, so this check
    // is for the rows that still have the mock.
    if (vi.isMockFunction(context.startRun)) expect(context.startRun).not.toHaveBeenCalled();
  });

  it('names the step that is not ready', async () => {
    const context = contextWith();
    const error = (steps: ReturnType<typeof workflowOf>) =>
      call('run_workflow', context, {}, steps).then((result) => result.content.error);
    expect(await error(workflowOf())).toBe('Cannot run an empty workflow. Add at least one step first.');
    // Messages count steps from 1, so the step at index 1 is reported as "Step 2".
    expect(await error(workflowOf('ocr-pdf', 'redact-pdf'))).toMatch(/^Step 2 · Redact PDF: Needs something to find/);
    expect(await error(workflowOf(teleport))).toMatch(/^Step 1 · Teleport PDF: /);
    // The three calls above share this context, so one check covers them.
    expect(context.startRun).not.toHaveBeenCalled();
  });

  // These statuses leave room for a new run, unlike "reviewPaused" above, which still counts as in
  // progress.
  it.each<RunStatus>(['idle', 'completed', 'completedWithIssues', 'failed', 'cancelled'])(
    'starts again after a run that is %s',
    async (status) => {
      expect(await call('run_workflow', contextWith({ getRunStatus: () => status }))).toMatchObject({ isError: false });
    },
  );

  it('runs what the workflow was when it was asked to, whatever is open by the time', async () => {
    const workflow = workflowOf('ocr-pdf');
    // Taken before the call, because listing the files clears the workflow and the request must
    // still carry these steps.
    const steps = workflow.builder.steps();
    // Stands for the workflow that is open. It turns to "b" while the files are being listed, so
    // an id or folder read after that wait would show up as "b" in the request.
    let open = 'a';
    const context = contextWith({
      workflowId: () => open,
      sourceFolder: () => `/${open}`,
      destFolder: () => `/${open}/out`,
      listSourceFiles: async () => {
        open = 'b';
        workflow.clearWorkflow();
        return ['/a/1.pdf'];
      },
    });
    await call('run_workflow', context, {}, workflow);
    expect(context.startRun).toHaveBeenCalledExactlyOnceWith({
      workflowId: 'a',
      workflowName: 'Untitled workflow',
      steps,
      sourceFiles: ['/a/1.pdf'],
      sourceFolder: '/a',
      destFolder: '/a/out',
      baseUrl: 'https://cloud.test',
      startedAt: expect.stringMatching(/Z$/),
      namingTemplate: undefined,
      concurrency: 3,
    });
    expect(context.ensureSidebarEntry).toHaveBeenCalledWith(1);
  });

  // The rows fix which outcome wins when several apply. One failed and one skipped file count as
  // errors, nothing written counts as no output, and a cancelled run is reported as cancelled
  // although a file failed.
  it.each<[Partial<RunCompletionResult>, string, string]>([
    [{}, 'completed', 'Run succeeded: 2/2 files'],
    [
      { succeeded: 1, failed: 1, skipped: 1 },
      'completed_with_errors',
      'Run completed with errors: 1/2 succeeded, 1 failed',
    ],
    [{ succeeded: 0, skipped: 2 }, 'no_output_produced', 'Run produced no output: 0/2 files written, 2 skipped'],
    [
      { succeeded: 1, skipped: 1 },
      'completed_with_skipped_files',
      'Run completed with skipped files: 1/2 succeeded, 1 skipped',
    ],
    [{ cancelled: true, failed: 1 }, 'cancelled', 'Run cancelled'],
  ])('reports a run that ended with %j as %s', async (changes, status, label) => {
    // The flag is split off because the answer expresses it through status. totalFiles stays 2
    // even where 1 succeeded, 1 failed and 1 skipped add up to 3, so it isn't the sum of the
    // counts; it matches the two source files.
    const { cancelled, ...counts } = { ...ENDED, ...changes };
    const { succeeded, failed, outputFolder } = counts;
    expect(
      await call('run_workflow', contextWith({ waitForRunCompletion: async () => ({ ...counts, cancelled }) })),
    ).toEqual({
      isError: false,
      label,
      content: cancelled ? { status, succeeded, failed, outputFolder } : { status, ...counts, totalFiles: 2 },
    });
  });
});

describe('save_workflow', () => {
  it('gives a workflow without a name one, and stores none without steps', async () => {
    const saveWorkflow = vi.fn<AssistantToolContext['saveWorkflow']>();
    const context = contextWith({ saveWorkflow });
    // The second step is one that run_workflow refuses, yet the workflow can be saved and both
    // steps count.
    const workflow = workflowOf('ocr-pdf', teleport);
    expect(await call('save_workflow', context, {}, workflowOf())).toMatchObject({
      isError: true,
      label: 'Save workflow',
    });
    // Changes the name alone; the description "Of June" is still expected in the saved call below.
    workflow.setWorkflowMeta({ name: '' });
    expect(await call('save_workflow', context, {}, workflow)).toEqual({
      isError: false,
      label: 'Saved: Untitled workflow',
      content: { saved: true, name: 'Untitled workflow', stepCount: 2 },
    });
    // A single recorded call also proves that the attempt with the empty workflow stored nothing.
    expect(saveWorkflow.mock.calls).toEqual([[workflow.builder.steps(), 'Untitled workflow', 'Of June']]);
  });
});

describe('the folders', () => {
  it('list at most a hundred names', async () => {
    expect((await call('list_source_files')).content).toEqual({
      sourceFolder: '/docs',
      fileCount: 2,
      files: ['a.pdf', 'b.pdf'],
      truncated: false,
    });
    // With 150 files, the label and fileCount give the full number, while the list stops at 100
    // and truncated tells that names are left out.
    const many = contextWith({ listSourceFiles: async () => Array.from({ length: 150 }, (_, i) => `/docs/${i}.pdf`) });
    const { label, content } = await call('list_source_files', many);
    expect(label).toBe('150 file(s) in source folder');
    expect(content).toMatchObject({ fileCount: 150, truncated: true });
    expect(content.files).toHaveLength(100);
  });

  // A missing, blank or non-text name falls back to "Processed", and spaces around a usable name
  // are trimmed.
  it.each<[unknown, string]>([
    [undefined, 'Processed'],
    ['  ', 'Processed'],
    [7, 'Processed'],
    [' June ', 'June'],
  ])('take the name %j for results as "%s"', async (name, made) => {
    expect(await call('create_results_folder', contextWith(), { name })).toEqual({
      isError: false,
      label: `Results now save to "${made}"`,
      content: { created: true, destFolder: `/docs/${made}/` },
    });
  });

  it('say what is in the way', async () => {
    // The refusal is a returned value and not a thrown error, and its sentence reaches the answer
    // unchanged.
    const refused = contextWith({ createResultsFolder: async () => ({ error: 'That is not a usable folder name.' }) });
    expect((await call('create_results_folder', refused, { name: 'a/b' })).content).toEqual({
      error: 'That is not a usable folder name.',
    });
    // Without a source folder the tool has to fail before it asks for a folder to be made.
    const without = contextWith({ sourceFolder: () => '' });
    expect(await call('list_source_files', without)).toMatchObject({ isError: true, label: 'List source files' });
    expect(await call('create_results_folder', without)).toMatchObject({ isError: true });
    expect(without.createResultsFolder).not.toHaveBeenCalled();
  });
});

describe('get_run_log', () => {
  const timestampUtc = '2026-06-01T10:00:00.000Z';
  const at = { fileIndex: 0, stepIndex: 1, stepName: 'Unprotect PDF' };
  // The events hold details that must not come through: output paths, the block id, the raw error
  // and a sentence that quotes the password.
  const events: readonly RunEvent[] = [
    { type: 'runStarted', timestampUtc, fileCount: 1, stepCount: 2 },
    {
      type: 'stepFailed',
      timestampUtc,
      ...at,
      blockId: 'unprotect-pdf',
      error: 'Local execution failed: range 1 (0..0)',
      serviceSentence: 'No "hunter2".',
      failureKind: 'cloud_api',
      reasonId: 'wrong-password',
    },
    { type: 'fileCompleted', timestampUtc, fileIndex: 0, fileName: 'a.pdf', success: false, outputPaths: ['/secret'] },
    { type: 'runCompleted', timestampUtc, succeededFiles: 0, failedFiles: 1, cancelled: false },
  ];
  // The password of this step is the text that has to be cut out of messages.
  const locked = () => workflowOf(step('unprotect-pdf', { password: 'hunter2' }));

  it('tells what the last run did, without passwords and paths', async () => {
    // The failed step reports its serviceSentence in place of the raw error, with the password
    // cut: 'No "hunter2".' becomes 'No "".'. The last event has no skipped count, which is
    // reported as 0.
    expect(await call('get_run_log', contextWith({ getRunEvents: () => events }), {}, locked())).toEqual({
      isError: false,
      label: 'Run log: 4 events',
      content: {
        eventCount: 4,
        events: [
          { type: 'runStarted', time: timestampUtc },
          { type: 'stepFailed', time: timestampUtc, ...at, error: 'No "".' },
          { type: 'fileCompleted', time: timestampUtc, fileIndex: 0, fileName: 'a.pdf', success: false },
          { type: 'runCompleted', time: timestampUtc, succeeded: 0, failed: 1, skipped: 0, cancelled: false },
        ],
      },
    });
    expect((await call('get_run_log')).content).toEqual({ events: [], message: 'No run history for this workflow.' });
  });

  // Whole numbers are held between 0 and 200, so 500 gives 200 and -3 gives 0. Text and fractions
  // count as no limit given, and 50 applies.
  it.each<[unknown, number]>([
    [10, 10],
    [500, 200],
    ['10', 50],
    [2.5, 50],
    [0, 0],
    [-3, 0],
  ])('with %j for the most events gives the last %i of 300', async (maxEvents, count) => {
    const many = Array.from({ length: 300 }, (_, i): RunEvent => ({
      type: 'runLog',
      timestampUtc,
      message: `${i + 1}`,
    }));
    const { label, content } = await call('get_run_log', contextWith({ getRunEvents: () => many }), { maxEvents });
    expect(label).toBe(`Run log: ${count} events`);
    // Counts the whole history, however few events are returned.
    expect(content.eventCount).toBe(300);
    expect(content.events).toHaveLength(count);
    // The newest event has to be last, which shows that the cut takes the oldest. With a count of
    // 0 there is no last event to read a message from.
    if (count) expect(content.events.at(-1).message).toBe('300');
  });

  // A log of 8000 characters passes whole. With one more, the leading "y" goes and truncated is
  // set, so the end of the log is what stays. An empty path gives a message without the text that
  // readRunLog would return.
  it.each<[string, string, object]>([
    ['', 'never read', { message: expect.stringMatching(/^No log file was kept for this run\./) }],
    ['/log', '', { message: 'The log file for this run could not be read.' }],
    ['/log', 'x'.repeat(8000), { workflowName: 'Scans', truncated: false, log: 'x'.repeat(8000) }],
    ['/log', `y${'x'.repeat(8000)}`, { workflowName: 'Scans', truncated: true, log: 'x'.repeat(8000) }],
    ['/log', 'No "hunter2".', { workflowName: 'Scans', truncated: false, log: 'No "".' }],
  ])('reads the log "%s" of a run in History', async (logPath, text, content) => {
    // Events are present too, yet the answer comes from the log file as soon as runContext gives a
    // run.
    const context = contextWith({
      runContext: () => ({ runId: 'r', workflowId: 'w', workflowName: 'Scans', logPath }),
      readRunLog: async () => text,
      getRunEvents: () => events,
    });
    expect((await call('get_run_log', context, {}, locked())).content).toEqual({ runId: 'r', ...content });
  });
});

describe('ask_question', () => {
  // Irregular on purpose: a blank detail, a selected that is text and not true, and a blank label.
  // Two of the three can be shown.
  const options = [
    { label: ' OCR ', detail: ' ', selected: 'yes' },
    { label: ' ' },
    { label: 'Merge', detail: 'Merge PDFs', selected: true },
  ];

  it('shows what the service means, as far as it can be shown', async () => {
    const ask = vi.fn<AssistantToolContext['askQuestion']>(async () => ({ answered: false, labels: [] }));
    const context = contextWith({ askQuestion: ask });
    // Nine entries, despite the name. The blank label and the bare string "Split" drop out, which
    // leaves seven, and the last of them, "e", falls beyond the six that are shown.
    const seven = [
      ...options,
      'Split',
      ...['a', 'b', 'c', 'd', 'e'].map((label) => ({ label, action: 'choose-folder' })),
    ];
    await call('ask_question', context, { question: ' Which? ', multiple: 'true', options: seven, submitLabel: ' ' });
    const [question] = ask.mock.lastCall ?? [];
    // The text "true" doesn't count as true, so multiple is false.
    expect(question).toMatchObject({ text: 'Which?', multiple: false });
    expect(question).not.toHaveProperty('submitLabel');
    // Ids keep the position in the input and aren't renumbered: "Merge" stays opt-2 after the
    // blank entry is dropped, and "a" is opt-4.
    expect(question?.options).toEqual([
      { id: 'opt-0', label: 'OCR', selected: false },
      { id: 'opt-2', label: 'Merge', detail: 'Merge PDFs', selected: true },
      ...['a', 'b', 'c', 'd'].map((label, i) => ({
        id: `opt-${i + 4}`,
        label,
        selected: false,
        action: 'choose-folder',
      })),
    ]);
  });

  // The second row passes two options, but one has a blank label, so a single answer is left. The
  // last row is well formed and fails because the default context doesn't answer.
  it.each<[AssistantToolInput, string]>([
    [{ question: ' ', options }, 'question is required.'],
    [{ question: 'Which?', options: options.slice(0, 2) }, 'A question needs at least two answers'],
    [{ question: 'Which?', options: 'OCR, Merge' }, 'A question needs at least two answers'],
    [{ question: 'Which?', options }, 'The user did not answer. Do not guess'],
  ])('with %j fails with "%s"', async (input, error) => {
    const { isError, content } = await call('ask_question', contextWith(), input);
    expect(isError).toBe(true);
    expect(content.error).toContain(error);
  });

  // A path in the answer is passed on as folder, and without one that member is absent.
  it.each([
    [
      { answered: true, labels: ['OCR', 'Merge'] },
      'Answered: OCR, Merge',
      { answered: true, chosen: ['OCR', 'Merge'] },
    ],
    [
      { answered: true, labels: ['Here'], path: '/x' },
      'Answered: Here',
      { answered: true, chosen: ['Here'], folder: '/x' },
    ],
  ])('passes %j on', async (answer, label, content) => {
    const context = contextWith({ askQuestion: async () => answer });
    expect(await call('ask_question', context, { question: 'Which?', options })).toEqual({
      isError: false,
      label,
      content,
    });
  });

  // A given label wins over the count. Without one, the text depends on the number ticked, with a
  // singular form for 1.
  it.each([
    [undefined, 0, 'Continue'],
    [undefined, 1, 'Add 1 step'],
    [undefined, 3, 'Add 3 steps'],
    ['Go', 0, 'Go'],
  ])('labels its button (%s) with %i answers "%s"', (submitLabel, ticked, label) => {
    // Spreading undefined adds nothing, so submitLabel is absent rather than present and
    // undefined.
    const question: AssistantQuestion = {
      id: '',
      text: '',
      multiple: true,
      options: [],
      ...(submitLabel && { submitLabel }),
    };
    expect(questionSubmitLabel(question, ticked)).toBe(label);
  });
});

it('answers with the sentence of whatever could not serve it', async () => {
  // Throws at once instead of returning a refusal. The answer then carries the error's message and
  // the tool's own name as label, where the checks inside a tool use a label such as "Save
  // workflow".
  const refuse = () => {
    throw new Error('This workflow was deleted.');
  };
  const gone = { isError: true, content: { error: 'This workflow was deleted.' } };
  expect(await call('save_workflow', contextWith({ saveWorkflow: refuse }))).toEqual({
    ...gone,
    label: 'save_workflow',
  });
  expect(await call('run_workflow', contextWith({ startRun: refuse }))).toEqual({ ...gone, label: 'run_workflow' });
  // add_step exists, but it isn't an async tool, so this function answers that it doesn't know it.
  expect(await call('add_step')).toMatchObject({ content: { error: 'Unknown async tool: add_step' } });
});
