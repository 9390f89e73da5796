import { setTimeout as wait } from 'node:timers/promises';
import { ASSISTANT_TOOLS, buildAssistantBlocks } from '@orvend/assistant-utils';
import { TOOL_CATALOG, getBlockById } from '@orvend/core-utils';
import type { BlockId } from '@orvend/core-utils';
import { getCloudOnlyReason } from '@orvend/workflow-utils';
import { beforeAll, describe, expect, it } from 'vitest';
import { useCloud } from '../testing/use-cloud';
import { STEP_ROWS } from './steps';
import { talk } from './testing/talk';
import type { Reply } from './testing/talk';

const BLOCKS = buildAssistantBlocks(TOOL_CATALOG);

const workflow = (...ids: string[]) => ({
  name: ids.length > 0 ? 'Scans' : '',
  description: '',
  steps: ids.map((blockId, index) => ({
    index,
    blockId,
    blockName: BLOCKS.find(({ id }) => id === blockId)?.name ?? '',
    parameters: {},
    pauseForReview: false,
    reviewMergeOrder: false,
  })),
  validationIssues: [] as object[],
});

const bodyOf = (messages: object[], ...ids: string[]) => ({
  messages,
  tools: ASSISTANT_TOOLS.map(({ name, description, input_schema }) => ({
    name,
    description,
    inputSchema: input_schema,
  })),
  blocks: BLOCKS,
  currentWorkflow: workflow(...ids),
  executionMode: 'hybrid',
});
const ask = (content: unknown, ...ids: string[]) => bodyOf([{ role: 'user', content }], ...ids);

it('knows every step that the application offers, and no other', () => {
  expect(STEP_ROWS.map(({ id }) => id).sort()).toEqual(BLOCKS.map(({ id }) => id).sort());
  const local = BLOCKS.filter(({ id }) => !getCloudOnlyReason({ block: getBlockById(id as BlockId) }));
  expect(STEP_ROWS.flatMap(({ id, isLocal }) => (isLocal ? id : [])).sort()).toEqual(local.map(({ id }) => id).sort());
});

describe('assistant', () => {
  const services = useCloud();
  let session: { authorization: string };
  beforeAll(async () => {
    session = await services.signIn();
  });
  const send = (body: object): Promise<Reply> => talk(services, body, session);

  /** One turn of a person: each result is given to the next call; what is left unsaid ends the turn. */
  async function turn(
    wish: string,
    results: object[],
    ...ids: string[]
  ): Promise<{ said: string[]; called: string[] }> {
    const messages: object[] = [{ role: 'user', content: [{ type: 'text', text: wish }] }];
    const said: string[] = [];
    const called: string[] = [];
    for (;;) {
      const { stopReason, lines, text, calls } = await send(bodyOf(messages, ...ids));
      said.push(text);
      if (stopReason !== 'tool_use') return { said, called };
      called.push(
        ...calls.map(({ name, input }) =>
          [name, ...Object.values(input).filter((value) => typeof value === 'string')].join(' '),
        ),
      );
      const answers = calls.map(({ id }) => ({ toolUseId: id, result: results.shift() ?? {} }));
      messages.push(
        { role: 'assistant', content: lines.at(-1)?.content },
        {
          role: 'user',
          content: answers.map(({ toolUseId, result }) => ({
            type: 'tool_result',
            toolUseId,
            content: JSON.stringify(result),
            ...('error' in result && { isError: true }),
          })),
        },
      );
    }
  }
  const picked = (...chosen: string[]) => ({ answered: true, chosen });

  it.each<[wish: string, answer: object, steps: string[]]>([
    ['tidy up my scans', picked('Make text searchable', 'Make files smaller'), ['ocr-pdf', 'optimize-pdf']],
    ['convert everything to pdf and merge it', picked('Photos and other images'), ['image-to-pdf', 'merge-pdfs']],
    ['convert everything to pdf and merge it', picked('excel'), ['office-to-pdf', 'merge-pdfs']],
    ['clean these up', picked('just make them smaller'), ['optimize-pdf']],
    ['redact them and add a password', picked('Personal information'), ['extract-pii', 'redact-pdf', 'protect-pdf']],
  ])('asks what “%s” means, and builds what %j says', async (wish, answer, steps) => {
    const { said, called } = await turn(wish, [answer]);
    expect(said[0]).toMatch(/\?/);
    expect(called[0]).toMatch(/^ask_question/);
    expect(called.filter((call) => call.startsWith('add_step'))).toEqual(steps.map((id) => `add_step ${id}`));
  });

  it('takes back what it added last, unless the steps have changed since', async () => {
    const history = [
      { role: 'user', content: 'add a logo and compress' },
      {
        role: 'assistant',
        content: [
          { type: 'tool_use', id: 'a', name: 'add_step', input: { blockId: 'watermark-pdf', index: 0 } },
          { type: 'tool_use', id: 'b', name: 'add_step', input: { blockId: 'optimize-pdf' } },
        ],
      },
      {
        role: 'user',
        content: [
          { type: 'tool_result', toolUseId: 'a', content: JSON.stringify(workflow('watermark-pdf', 'ocr-pdf')) },
          {
            type: 'tool_result',
            toolUseId: 'b',
            content: JSON.stringify(workflow('watermark-pdf', 'ocr-pdf', 'optimize-pdf')),
          },
        ],
      },
      { role: 'assistant', content: 'Done.' },
      { role: 'user', content: 'undo that' },
    ];
    const { calls } = await send(bodyOf(history, 'watermark-pdf', 'ocr-pdf', 'optimize-pdf'));
    const removals = calls.filter(({ name }) => name === 'remove_step');
    expect(removals.map(({ input }) => input)).toEqual([{ stepIndex: 2 }, { stepIndex: 0 }]);
    const [question, ...others] = (await send(bodyOf(history, 'ocr-pdf', 'optimize-pdf'))).calls;
    expect([question?.name, ...others]).toEqual(['ask_question']);
  });

  it('does what it has offered, or offers anew what that has become', async () => {
    const wish = { role: 'user', content: 'it should be possible to search them and lock them with Elm#4x, or not?' };
    const { lines, calls } = await send(bodyOf([wish], 'merge-pdfs'));
    const agreed = { type: 'tool_result', toolUseId: calls[0]?.id, content: JSON.stringify(picked('Do that')) };
    const answered = [wish, { role: 'assistant', content: lines.at(-1)?.content }, { role: 'user', content: [agreed] }];
    const after = async (...ids: string[]) => (await send(bodyOf(answered, ...ids))).calls.map(({ name }) => name);
    expect(await after('merge-pdfs')).toEqual(['add_step', 'add_step']);
    // The person has added a step meanwhile.
    expect(await after('merge-pdfs', 'protect-pdf')).toEqual(['ask_question']);
  });

  it('leaves everything as it is when nobody answers', async () => {
    const { called } = await turn('tidy up', [{ error: 'The user did not answer. Do not guess.' }]);
    expect(called).toHaveLength(1);
  });

  it('asks for no pages when new documents are meant', async () => {
    const { said, called } = await turn('make new scans searchable', [workflow('ocr-pdf')]);
    expect(called).toContainEqual(expect.stringMatching(/^add_step ocr-pdf/));
    expect(said.join(' ')).not.toContain('Which pages');
  });

  it.each(['post the letter with Elm#4x', 'what did you do, give me the old one again, password Elm#4x'])(
    'repeats no password, whatever it makes of “%s”',
    async (wish) => {
      const { text } = await send(ask(wish, 'protect-pdf'));
      expect(text).not.toContain('Elm');
    },
  );

  it('says that a last name alone stays readable', async () => {
    const { said } = await turn('black out the name Clara Whitcombe', [workflow('extract-text-bounding-boxes')]);
    expect(said.join(' ')).toContain('only where they stand in full');
  });

  const failed = (stepName: string, error: string) => ({
    events: [{ type: 'stepFailed', stepIndex: 0, stepName, error }],
  });
  const halfDone = { status: 'completed_with_errors', succeeded: 1, failed: 2, skipped: 0, outputFolder: '/out' };
  it.each<[what: string, wish: string, results: object[], called: RegExp[], said: RegExp]>([
    [
      'makes a folder for the results that have none',
      'run it',
      [
        { error: 'No destination folder configured. The user needs to select an output folder.' },
        picked('A new folder called “Processed”'),
        { created: true, destFolder: '/in/Processed' },
        { status: 'completed', succeeded: 3, failed: 0, skipped: 0, outputFolder: '/in/Processed' },
      ],
      [/^run_workflow/, /^ask_question/, /^create_results_folder/, /^run_workflow/],
      /3 succeeded.*\/in\/Processed/s,
    ],
    [
      'explains locked documents and unlocks them',
      'run it',
      [
        halfDone,
        failed('OCR', 'The document is encrypted.'),
        picked('Add Unprotect PDF'),
        workflow('unprotect-pdf', 'ocr-pdf'),
      ],
      [/^run_workflow/, /^get_run_log/, /^ask_question/, /^add_step unprotect-pdf$/],
      /Unprotect PDF/,
    ],
    [
      'makes Excel files of PDFs',
      'i need it in excel',
      [workflow('pdf-to-office')],
      [/^add_step pdf-to-office/],
      /Excel/,
    ],
    [
      'hears what is wanted behind a condition',
      'whenever a scan arrives here make it smaller',
      [workflow('ocr-pdf', 'optimize-pdf')],
      [/^add_step optimize-pdf/],
      /Optimize PDF/,
    ],
    [
      'takes “every new letter” for no part of them',
      'compress every new letter',
      [workflow('ocr-pdf', 'optimize-pdf')],
      [/^add_step optimize-pdf/],
      /Optimize PDF/,
    ],
    [
      'makes PDFs of photos, and photos of PDFs',
      'photos to pdf, pdf to png images',
      [workflow('image-to-pdf', 'ocr-pdf'), workflow('image-to-pdf', 'ocr-pdf', 'pdf-to-image')],
      [/^add_step image-to-pdf/, /^add_step pdf-to-image/],
      /PDF to images/,
    ],
    [
      'takes a typed yes for what it has offered',
      'run it',
      [halfDone, failed('OCR', 'The document is encrypted.'), picked('yes pls'), workflow('unprotect-pdf', 'ocr-pdf')],
      [/^run_workflow/, /^get_run_log/, /^ask_question/, /^add_step unprotect-pdf$/],
      /Unprotect PDF/,
    ],
    [
      'runs once more after a passing fault',
      'why did it fail?',
      [
        failed('OCR', "Ostrel didn't respond in time"),
        picked('Run it again'),
        { ...halfDone, status: 'completed', failed: 0 },
      ],
      [/^get_run_log/, /^ask_question/, /^run_workflow/],
      /1 succeeded/,
    ],
    [
      'tells where a run is that goes on',
      'how far is it?',
      [{ events: [{ type: 'stepStarted', stepIndex: 1, stepName: 'OCR' }] }],
      [/^get_run_log/],
      /at step 2, “OCR”/,
    ],
    [
      'shows a message that it doesn’t know',
      'what went wrong?',
      [failed('OCR', 'Flux capacitor empty')],
      [/^get_run_log/],
      /Flux capacitor empty/,
    ],
    [
      'blames no document for a step that had nothing to do with it',
      'why did it fail?',
      [
        {
          events: [
            { type: 'fileStarted', fileIndex: 0, fileName: 'lease.pdf' },
            { type: 'stepSkipped', fileIndex: 0, reason: '"Image to PDF" cannot process .pdf files (accepts: PNG)' },
            { type: 'stepFailed', fileIndex: 0, error: 'Damaged or not a real PDF' },
            { type: 'runCompleted' },
          ],
        },
      ],
      [/^get_run_log/],
      /^lease\.pdf: damaged/,
    ],
    [
      'leads to earlier runs, which only the history knows',
      'why did it fail?',
      [{ events: [], message: 'No run history for this workflow.' }],
      [/^get_run_log/],
      /open it in History/,
    ],
  ])('%s', async (_, wish, results, called, said) => {
    const result = await turn(wish, results, 'ocr-pdf');
    expect(result.called).toEqual(called.map((call) => expect.stringMatching(call)));
    expect(result.said.at(-1)).toMatch(said);
  });

  it('explains a run from the history, and edits nothing there', async () => {
    const question = `My workflow "Monthly invoices" had files that didn't go through:
- 3 files failed at step 1 (OCR): Files are password protected. The recorded message was: "The document is encrypted."
- 1 file failed at step 1 (OCR): Damaged or not a real PDF. The recorded message was: "No page found."
- 1 file was skipped at step 1 (OCR): Skipped: step 1 can't open image files. The recorded message was: ""OCR" cannot process .png files (accepts: PDF)"
- 1 file was skipped at step 1 (OCR): Skipped: step 1 can't open image files. The recorded message was: ""OCR" cannot process .gif files (accepts: PDF)"
Can you explain why, and tell me how to fix it?`;
    const { called, said } = await turn(
      question,
      [{ runId: 'r', message: 'No log file was kept for this run.' }],
      'ocr-pdf',
    );
    expect(called).toEqual(['get_run_log']);
    expect(said.at(-1)).toMatch(/3 files: locked.*1 file: damaged.*2 files: the step takes only PDFs/s);
  });

  it('streams its text, and says what is still missing', async () => {
    const issues = [{ level: 'error', stepIndex: 0, message: 'Needs a password.' }];
    const snapshot = { ...workflow('protect-pdf'), validationIssues: issues };
    const { said } = await turn('add a password', [workflow(), snapshot]);
    expect(said.at(-1)).toMatch(/1\. \*\*Protect PDF\*\* locks[^]*Protect PDF: Needs a password\./);

    const { lines, text } = await send(ask('hello there, who are you?'));
    const streamed = lines.filter(({ type }) => type === 'text-delta').map(({ delta }) => delta);
    expect(streamed.length).toBeGreaterThan(3);
    expect(streamed.join('')).toBe(text);
  });

  it.each([
    ['a', 100_000],
    ['make page into one document and ', 100_000],
    ['"“\'', 2000],
    [' ', 2000],
    ['make take remove not ', 2000],
    ['photos to pdf ', 2000],
    ['1-2 ', 2000],
    ['the word A, ', 2000],
    ['password is ', 2000],
    ['asdfghjk lqwertyu ', 2000],
  ])('answers “%s”, repeated up to %i characters, at once', async (pattern, length) => {
    const text = pattern.repeat(length).slice(0, length);
    const milliseconds: number[] = [];
    // The processor's time, and the best of three, since a busy or slow machine is no fault. Whatever grows faster than
    // the text takes far longer.
    for (let attempt = 0; attempt < 3; attempt += 1) {
      const start = process.cpuUsage();
      expect((await send(ask(text))).status).toBe(200);
      milliseconds.push(process.cpuUsage(start).user / 1000);
    }
    expect(Math.min(...milliseconds)).toBeLessThan(1_000);
  });

  it('follows a script, error answers included', async () => {
    const stop = { type: 'message-stop', stopReason: 'refusal', content: [] };
    const title = 'Too many requests';
    await services.cloud.control.scriptAssistant([
      { lines: [{ type: 'message-start' }, stop], pauseMs: 10 },
      { status: 429, body: { status: 429, type: 'RateLimitError', title } },
    ]);
    expect((await send(ask('hi'))).lines).toEqual([{ type: 'message-start' }, stop]);
    expect(await send(ask('hi'))).toMatchObject({
      status: 429,
      lines: [{ status: 429, type: 'RateLimitError', title }],
    });
    expect((await send(ask('hi'))).stopReason).toBe('end_turn');
  });

  it.each(['cut', 'silence'] as const)('can break off in the middle of an answer: %s', async (ending) => {
    const { control } = services.cloud;
    await control.scriptAssistant([{ lines: [{ type: 'message-start' }], ending }]);
    const patience = new AbortController();
    const answer = await services.send('/ostrel-orvend-wizard/messages', {
      method: 'POST',
      headers: { ...session, 'content-type': 'application/json' },
      body: JSON.stringify(ask('hi')),
      signal: patience.signal,
    });
    const broken = expect(answer.body.text()).rejects.toThrow();
    if (ending === 'silence') {
      expect(await Promise.race([broken, wait(500, 'silence')])).toBe('silence');
      patience.abort();
    }
    await broken;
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
