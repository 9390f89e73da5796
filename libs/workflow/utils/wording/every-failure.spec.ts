/*
 * Brings about each failure reason in a run against a rigged host and records in a text snapshot
 * what the banner, the card and History say of it. CAUSES lists the causes under their reasons; a
 * cause may bring its own steps, files and request, and a `when` that makes the host misbehave.
 * `tell` applies the cause, runs the workflow and feeds the same events to the live run state and
 * to the History record, so all three texts stem from one run. The host is shared, so the fixture
 * has to be reset before each cause.
 */
import type { ApiCallResponse, PdfProblem, RequestFailureCode } from '@orvend/bridge-contract';
import type { RunFixAction, RunReasonId } from '@orvend/core-utils';
import { buildRunResultDetail, groupRunFailures, RUN_REASON_IDS } from '@orvend/core-utils';
import { expect, it } from 'vitest';
import { reduceRunEvent, startedRunState } from '../run-state';
import type { Steps } from '../runner/testing/run-fixture';
import { useRunFixture, workflow } from '../runner/testing/run-fixture';
import type { RunRequest } from '../runner/workflow-runner.service';
import { describeRunBanner } from './run-banner';

const fixture = useRunFixture();

/** What makes a run fail. Without steps of its own, it is one that the cloud carries out, and has no settings to blame. */
interface Cause {
  /**
   * Left out, the run has the single step flatten-pdf.
   */
  readonly steps?: Steps;
  readonly files?: readonly string[];
  /**
   * Laid over a request for cloud mode, so a cause can switch to local.
   */
  readonly request?: Partial<RunRequest>;
  /**
   * A function, because the causes are built while the module loads: assigning to the host right
   * then would leave just the last assignment to each handler in force.
   */
  readonly when?: () => void;
}

/**
 * The code is a property of the error, as with Node's own file errors, and also begins the
 * message.
 */
const failure = (code: RequestFailureCode) => Object.assign(new Error(`${code}: it failed`), { code });
/**
 * An answer that did arrive, with an error status. `more` is spread last, so it can add a field
 * such as `failure` or replace one of the others.
 */
const answered = (status: number, detail = 'Internal server error', more: Partial<ApiCallResponse> = {}): Cause => ({
  when: () => {
    const body = JSON.stringify({ type: 'Problem', detail });
    fixture.host.cloud = () => ({ status, ok: false, body, ...more });
  },
});
/** Fetching its result has worked. */
const failedJob = (status: number): Cause => ({
  // The answer itself carries 200 and the job's status is inside the body, so failedJob(507) has
  // to end in the same reason as answered(507).
  when: () => {
    const body = JSON.stringify({ error: { type: 'Problem', title: 'It failed', status } });
    fixture.host.cloud = () => ({ status: 200, ok: false, body });
  },
});
/**
 * Here the call resolves with status 0 and the code in `failure`; with `rejected` the promise
 * itself fails. Both ways have to lead to a reason.
 */
const notAnswered = (code: RequestFailureCode) => answered(0, 'Not by the service', { failure: code });
const rejected = (code: RequestFailureCode): Cause => ({
  when: () => (fixture.host.cloud = () => Promise.reject(failure(code))),
});
/**
 * Fails at moving files and leaves the cloud call alone, so the trouble lies with saving and not
 * with processing.
 */
const unsaved = (code: RequestFailureCode): Cause => ({
  when: () => (fixture.host.files.move = () => Promise.reject(failure(code))),
});
/**
 * An empty password still counts as one: pdfWith('password-needed', '') gets an unprotect-pdf
 * step, while pdfWith('damaged-file') keeps the default step.
 */
const pdfWith = (problem: PdfProblem, password?: string): Cause => ({
  ...(password !== undefined && { steps: [['unprotect-pdf', { password }]] }),
  when: () => {
    // A 422 by itself ends as 'step-refused', as that reason's own cause shows. The problem
    // reported for the PDF on the next line is what has to narrow it down.
    answered(422).when?.();
    fixture.host.pdfProblem = () => Promise.resolve(problem);
  },
});
const ROTATE: Steps = [['rotate-pdf', { amount: '90' }]];
/**
 * The engine rejects with a plain object, hence the cast below. Both causes built here carry the
 * code LOCAL_OP_FAILED; the one with a `sentence` is expected as 'step-refused', the one without
 * as 'engine-failed'.
 */
const onThisComputer = (error: object, steps = ROTATE): Cause => ({
  steps,
  request: { executionMode: 'local' },
  when: () => (fixture.host.engine = () => Promise.reject(error as Error)),
});

/** How each reason comes about in a real run. Whoever adds a reason has to say so here. */
const CAUSES: Readonly<Record<RunReasonId, Readonly<Record<string, Cause>>>> = {
  'password-protected': { 'a locked PDF': pdfWith('password-protected') },
  'wrong-password': { 'a locked PDF with another password': pdfWith('wrong-password', 'guess') },
  'damaged-file': { 'half a PDF': pdfWith('damaged-file') },
  'format-not-supported': {
    'a Word file at a step for PDFs': { files: ['letter.docx'] },
  },
  'nothing-to-redact': {
    'a document without the words': {
      steps: [['extract-text-bounding-boxes', { texts: 'secret' }], 'redact-pdf'],
      // The search succeeds with no boxes, so the redact step after it has nothing to cover.
      when: () => (fixture.host.cloud = () => ({ textBoxes: [] })),
    },
  },
  'unresolved-variable': {
    'a column that no data file has': { steps: [['set-pdf-properties', { title: '{{Name}}' }]] },
  },
  'file-too-large': { 'an answer of 413': answered(413) },
  'ostrel-timeout': { silence: notAnswered('no-answer-in-time'), 'an answer of 504': answered(504) },
  'ostrel-failed': {
    'an answer of 500': answered(500),
    'a failed job that names no status': answered(200),
    'an answer without a result': { when: () => (fixture.host.cloud = () => ({})) },
  },
  'disk-full': { 'no space for the result': unsaved('ENOSPC') },
  'folder-not-writable': { 'a results folder without permission': unsaved('EACCES') },
  'results-folder-missing': { 'a results folder that has gone': unsaved('results-folder-missing') },
  'file-in-use': { 'a document that another program holds': rejected('EBUSY') },
  'file-missing': { 'a document that has gone': rejected('ENOENT') },
  'file-unreadable': { 'a document on a broken drive': rejected('unreadable') },
  'picture-unreadable': {
    'a watermark without its picture': {
      steps: [['watermark-pdf', { secondFilePath: '/gone.png', boundingBox: '0,0,9,9' }]],
      request: { executionMode: 'cloud' },
    },
  },
  'password-needed': { 'a locked PDF without a password': pdfWith('password-needed', '') },
  'owner-password-needed': { 'a locked PDF with the password to open': pdfWith('owner-password-needed', 'open') },
  'result-too-large': { 'a result of a gigabyte': rejected('result-too-large') },
  'no-room-to-work': {
    'a full disk for temporary files': rejected('no-room-to-work'),
    'a disk that was full before the run': {
      // Fails when a folder is made instead of in the cloud call, and still has to give the same
      // reason as the cause above.
      when: () => (fixture.host.makeFolder = () => Promise.reject(failure('no-room-to-work'))),
    },
  },
  'service-full': { 'an answer of 507': answered(507), 'a job that failed with 507': failedJob(507) },
  'result-not-saved': { 'a drive that breaks': unsaved('not-written') },
  'step-refused': {
    'a document that the service refuses': answered(422, 'The document has no text.'),
    'settings that the service refuses': {
      steps: [['pdf-to-pdfa', { to: 'pdfa', conformance: '1b' }]],
      ...answered(422, 'Choose PDF/A-3b, which keeps attached files.'),
    },
    'a folder without anything to merge': { steps: ['merge-pdfs'], files: ['letter.docx'] },
    'settings that the engine refuses': onThisComputer({
      code: 'LOCAL_OP_FAILED',
      message: 'page index out of range',
      sentence: 'There is no page 2; the document has 1.',
    }),
  },
  'engine-failed': { 'an engine that crashes': onThisComputer({ code: 'LOCAL_OP_FAILED', message: 'unreachable' }) },
  'usage-limit': { 'an answer of 429': answered(429) },
  'no-connection': { 'a network that is down': rejected('no-connection') },
  'signed-out': { 'a sign-out during the run': notAnswered('signed-out') },
  'account-refused': { 'an answer of 403': answered(403) },
  'linked-elsewhere': { 'a link to a file in another folder': rejected('linked-elsewhere') },
  'form-without-pages': { 'a form that is drawn from its description': pdfWith('form-without-pages') },
  'documents-folder-missing': { 'a documents folder that has gone': rejected('documents-folder-missing') },
};

/**
 * Shows a button as its label in brackets. Without a fix it is empty, and the space left before it
 * is trimmed from the table.
 */
const press = (fix: RunFixAction | undefined) => (fix ? `[${fix.label}]` : '');

/** What banner, card and History say of one failed document among two. */
async function tell(cause: Cause) {
  const { steps = ['flatten-pdf'], files = ['a.pdf'], request } = cause;
  // The host has to be rigged before the run starts, or the run would succeed.
  cause.when?.();
  const { events } = await fixture.run(steps, files, { executionMode: 'cloud', ...request });
  const started = {
    stepCount: steps.length,
    fileCount: files.length,
    firstStepName: '',
    sourceFolder: '/Letters',
    outputFolder: '/Archive',
    startedAt: '',
  };
  // Folds the events one by one into the state that a live run would show; the card texts are read
  // from its steps.
  const { summary, stepRunStates } = events.reduce(reduceRunEvent, startedRunState(started));
  const { fileResults } = buildRunResultDetail(events, { sourceFiles: files, steps: workflow(steps) });
  const places = { sourceFolder: '/Letters', destFolder: '/Archive' };
  const groups = groupRunFailures(fileResults, { ...places, filesProcessed: files.length });
  const banner = describeRunBanner({
    summary: summary!,
    singleFile: false,
    firstManualRun: false,
    fileResults,
    sourceFolder: places.sourceFolder,
  });
  // The last step with something to say speaks for the card. Within a step an error goes before a
  // skip reason, and steps with neither are passed over.
  const card = stepRunStates.map(({ error, skipReason }) => error ?? skipReason).findLast(Boolean);
  return { banner, card, groups };
}

it('tells truly who failed, and offers what can help', async () => {
  let table = '';
  for (const reason of RUN_REASON_IDS) {
    table += `${reason}\n`;
    // Causes come in the order in which they are written above, so moving one changes the
    // snapshot.
    for (const [what, cause] of Object.entries(CAUSES[reason])) {
      // Without this, a handler replaced for one cause would still be in place for the next.
      fixture.reset();
      const { banner, card = '', groups } = await tell(cause);
      const [group] = groups;
      // The cause's name is compared along with the reason so that a mismatch shows which cause it
      // was. A run without any failure group gives undefined and fails here too.
      expect([what, group?.reasonId]).toEqual([what, reason]);
      // The empty last entry ends the block with a line break once the lines are joined.
      table += [
        `  ${what}`,
        `    banner   ${banner?.title} ${banner?.body} ${press(banner?.fix)}`,
        `    card     ${card}`,
        `    History  ${group?.title}${group?.serviceSentence ? `: ${group.serviceSentence}` : ''} ${press(group?.fix)}`,
        '',
      ]
        .map((line) => line.trimEnd())
        .join('\n');
    }
    table += '\n';
  }
  // The assertion works on a file and returns a promise, so it has to be awaited. Any change of
  // wording shows up as a difference in that file.
  await expect(table).toMatchFileSnapshot('every-failure.txt');
});
