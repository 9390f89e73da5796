import { TOOL_CATALOG } from '@orvend/core-utils';
import { beforeAll, describe, expect, it } from 'vitest';
import { useCloud } from '../testing/use-cloud';

const HIDDEN = ['import-data', 'extract-invoice', 'extract-tables', 'extract-form-fields', 'extract-pdf-properties'];
const TYPES: Record<string, string> = {
  dropdown: 'choice',
  checkboxList: 'comma-separated list',
  integer: 'integer',
  password: 'password',
};

/** The catalogue as the application declares it. */
const BLOCKS = TOOL_CATALOG.filter(({ id }) => !HIDDEN.includes(id)).map((block) => {
  const finds = block.outputType === 'boundingBoxes';
  const boxes = ['PII Bounding Boxes', 'Text Bounding Boxes'];
  const params = block.parameters
    .filter((parameter) => !parameter.isHidden)
    .map(({ name, label, type, options, optionLabels }) => ({
      name,
      label,
      type: TYPES[type] ?? 'text',
      ...(options && { allowed: options.map((value, index) => ({ value, label: optionLabels?.[index] ?? value })) }),
    }));
  return {
    id: block.id,
    name: block.name,
    category: block.category,
    description: block.description,
    inputs: block.id === 'redact-pdf' ? ['PDF', ...boxes] : block.inputTypes.split(', '),
    outputs: finds ? ['PDF', block.outputLabel] : ['PDF'],
    ...(['office-to-pdf', 'image-to-pdf', 'misc-to-pdf'].includes(block.id) && { placement: 'first' }),
    ...(['split-pdf', 'pdf-to-office', 'pdf-to-image'].includes(block.id) && { placement: 'last' }),
    ...(block.id === 'merge-pdfs' && { maxOccurrences: 1 }),
    ...(params.length > 0 && { params }),
  };
});

const step = (blockId: string, index: number) => ({
  index,
  blockId,
  blockName: BLOCKS.find(({ id }) => id === blockId)?.name ?? '',
  parameters: {},
  pauseForReview: false,
  reviewMergeOrder: false,
});

const workflow = (...ids: string[]) => ({ name: 'Scans', description: '', steps: ids.map(step), validationIssues: [] });

const ask = (content: unknown, ...ids: string[]) => ({
  messages: [{ role: 'user', content }] as object[],
  tools: [{ name: 'add_step', description: '', inputSchema: { type: 'object' } }],
  blocks: BLOCKS,
  currentWorkflow: workflow(...ids),
  executionMode: 'hybrid',
});

describe('assistant', () => {
  const services = useCloud();
  let session: { authorization: string };
  beforeAll(async () => {
    session = await services.signIn();
  });

  async function send(body: object) {
    const answer = await services.send('/ostrel-orvend-wizard/messages', {
      method: 'POST',
      headers: { ...session, 'content-type': 'application/json', accept: 'application/x-ndjson' },
      body: JSON.stringify(body),
    });
    const lines = (await answer.body.text()).trim().split('\n');
    return { status: answer.statusCode, lines: lines.map((line) => JSON.parse(line)) };
  }

  /** The tool calls that a wish leads to, as "name argument argument". */
  async function callsFor(wish: string, ...ids: string[]): Promise<string[]> {
    const { lines } = await send(ask(wish, ...ids));
    const show = (value: unknown): string =>
      typeof value === 'object' && value !== null ? Object.values(value).map(show).join(' ') : String(value);
    const calls = lines.at(-1).content.filter((block: { type: string }) => block.type === 'tool_use');
    return calls.map(({ name, input }: { name: string; input: object }) => `${name} ${show(input)}`.trim());
  }

  it.each([
    [
      'rotate everything and merge it',
      ['start_new_workflow New workflow', 'add_step rotate-pdf', 'add_step merge-pdfs'],
    ],
    ['Please make my scans searchable in Spanish', ['start_new_workflow New workflow', 'add_step ocr-pdf spanish']],
    ['convert them to Word', ['start_new_workflow New workflow', 'add_step pdf-to-office docx']],
    ['turn the images into PDF', ['start_new_workflow New workflow', 'add_step image-to-pdf']],
    ['delete pages 1 and 3', ['start_new_workflow New workflow', 'add_step delete-pages 0,2']],
    ['redact personal information', ['start_new_workflow New workflow', 'add_step extract-pii', 'add_step redact-pdf']],
    [
      'make the files smaller, then add a password',
      ['start_new_workflow New workflow', 'add_step optimize-pdf minimal-file-size', 'add_step protect-pdf'],
    ],
  ])('builds a workflow for “%s”', async (wish, calls) => {
    expect(await callsFor(wish)).toEqual(calls);
  });

  it.each([
    ['add a watermark', ['add_step watermark-pdf 1']],
    ['rotate by 180 instead: set the rotation to 180', ['update_step_parameters 0 180']],
    ['remove the rotate step', ['remove_step 0']],
    ['move step 1 to the end', ['move_step 0 1']],
    ['rename it to "Invoices, 2026" and save', ['set_workflow_meta Invoices, 2026', 'save_workflow']],
    ['run it', ['run_workflow']],
    ['which files are there?', ['list_source_files']],
    ['explain this workflow', ['explain_workflow']],
    ['show me the workflow', ['get_workflow_state']],
    ['what went wrong?', ['get_run_log']],
    ['create a results folder "Done"', ['create_results_folder Done']],
    ['start a new workflow "Letters"', ['start_new_workflow Letters']],
  ])('works on the open workflow for “%s”', async (wish, calls) => {
    expect(await callsFor(wish, 'rotate-pdf', 'split-pdf')).toEqual(calls);
  });

  it('asks about a vague wish, and builds what was picked', async () => {
    const question = await send(ask('tidy up'));
    const { content, stopReason } = question.lines.at(-1);
    expect(stopReason).toBe('tool_use');
    expect(content).toMatchObject([{ name: 'ask_question', input: { multiple: true } }]);
    const { options } = content[0].input;

    const answered = ask('tidy up');
    const result = JSON.stringify({ answered: true, chosen: [options[0].label, options[1].label] });
    answered.messages.push(
      { role: 'assistant', content },
      { role: 'user', content: [{ type: 'tool_result', toolUseId: content[0].id, content: result }] },
    );
    const calls = (await send(answered)).lines.at(-1).content;
    const names = calls
      .slice(1)
      .map((call: { input: { blockId: string } }) => BLOCKS.find(({ id }) => id === call.input.blockId)?.name);
    expect(names.sort()).toEqual([options[0].detail, options[1].detail].sort());
  });

  it('streams its text, and says what the tools did', async () => {
    const done = ask('add a step');
    const use = (id: string, name: string) => ({ type: 'tool_use', id, name, input: {} });
    const result = (id: string, content: object, isError?: true) => ({
      type: 'tool_result',
      toolUseId: id,
      content: JSON.stringify(content),
      ...(isError && { isError }),
    });
    const issues = [{ level: 'error', stepIndex: 0, message: 'A password is missing.' }];
    done.messages.push(
      { role: 'assistant', content: [use('a', 'add_step'), use('b', 'run_workflow'), use('c', 'run_workflow')] },
      {
        role: 'user',
        content: [
          result('a', { ...workflow('protect-pdf'), validationIssues: issues }),
          result('b', { error: 'No source folder configured.' }, true),
          result('c', { status: 'no_output_produced', succeeded: 0, failed: 0, skipped: 2, outputFolder: '/out' }),
        ],
      },
    );
    const { lines } = await send(done);
    const { stopReason, content } = lines.at(-1);
    expect(stopReason).toBe('end_turn');
    expect(content[0].text).toMatch(/1\. Protect PDF[^]*A password is missing\.[^]*No source folder configured\./);
    expect(content[0].text).toContain('0 succeeded, 0 failed, 2 skipped. Nothing was saved.');
    const streamed = lines.filter(({ type }) => type === 'text-delta').map(({ delta }) => delta);
    expect(streamed.length).toBeGreaterThan(3);
    expect(streamed.join('')).toBe(content[0].text);
  });

  it('follows a script, error answers included', async () => {
    const stop = { type: 'message-stop', stopReason: 'refusal', content: [] };
    const title = 'Too many requests';
    await services.cloud.control.scriptAssistant([
      { lines: [{ type: 'message-start' }, stop], pauseMs: 10 },
      { status: 429, body: { status: 429, type: 'RateLimitError', title } },
    ]);
    expect((await send(ask('hi'))).lines).toEqual([{ type: 'message-start' }, stop]);
    expect(await send(ask('hi'))).toEqual({ status: 429, lines: [{ status: 429, type: 'RateLimitError', title }] });
    expect((await send(ask('hi'))).lines.at(-1).stopReason).toBe('end_turn');
  });

  const call = { role: 'assistant', content: [{ type: 'tool_use', id: 'a', name: 'add_step', input: {} }] };
  const issue = { level: 'info', stepIndex: 0, message: '' };
  it.each([
    ['an unknown member', { ...ask('hi'), model: 'x' }],
    ['an unknown member further in', ask([{ type: 'text', text: 'hi', cache: true }])],
    ['another issue level', { ...ask('hi'), currentWorkflow: { ...workflow(), validationIssues: [issue] } }],
    ['a tool call without its result', { ...ask('hi'), messages: [call, { role: 'user', content: 'hi' }] }],
  ])('refuses %s', async (_, body) => {
    expect(await send(body)).toMatchObject({ status: 400, lines: [{ status: 400, type: 'InvalidRequestError' }] });
  });

  it('tells the oldest application that it serves, to people who are signed in', async () => {
    const url = '/ostrel-orvend-wizard/status';
    const status = await services.send(url, { headers: session });
    expect(await status.body.json()).toEqual({ minAppVersion: expect.stringMatching(/^\d+\.\d+\.\d+$/) });
    expect((await services.send(url)).statusCode).toBe(401);
  });
});
