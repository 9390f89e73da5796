/*
 * Builds entries of the run history in the shape in which the settings file holds them. `run`
 * makes an entry in which everything went well, and the other helpers make the parts that are
 * passed to it as `more`. It works out `succeeded` from the rest, so 48 documents with 10 failed
 * give 38, unless `more` sets the number itself. `RUNS` holds single cases for the pages of runs,
 * and the lists after it reuse them for the history.
 */
import type { RunAttempt, RunFileResult, RunHistoryEntry, RunReasonId } from '@orvend/core-utils';

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
/**
 * Counts back from the moment of the call, so an entry is equally old whenever the pictures are
 * drawn.
 */
const ago = (time: number) => new Date(Date.now() - time).toISOString();

/** A run in which all documents succeeded, unless `more` says otherwise. */
const run = (workflowName: string, time: number, filesProcessed: number, more: Partial<RunHistoryEntry> = {}) => ({
  id: `${workflowName} ${time}`,
  workflowId: workflowName,
  workflowName,
  startedAt: ago(time),
  sourceFolder: '/home/karin/Documents/In',
  destFolder: '/home/karin/Documents/Processed',
  filesProcessed,
  succeeded: filesProcessed - (more.failed ?? 0) - (more.skipped ?? 0) - (more.excluded ?? 0),
  failed: 0,
  trigger: 'toolbar',
  ...more,
});

/**
 * Meant to be spread into the `more` of `run`. Its `succeeded: 0` is needed there, because `run`
 * would otherwise count all documents of a run that did no work as successful. `more` goes into
 * the inner attempt and not into the entry.
 */
const attempt = (status: RunAttempt['status'], reason: RunAttempt['reason'], more: Partial<RunAttempt>) => ({
  trigger: 'watch' as const,
  succeeded: 0,
  attempt: {
    status,
    reason,
    waitingFiles: [],
    waitingCount: 0,
    waitingSince: ago(0),
    sourceFolder: '/home/karin/Documents/In',
    destFolder: '/home/karin/Documents/Personal 2026',
    ...more,
  },
});

/**
 * The cause is given by `reasonId` alone, as `error` stays empty. `fileIndex` is 0 for all
 * results, so only the file name tells them apart.
 */
const problem = (fileName: string, stepIndex: number, stepName: string, reasonId: RunReasonId): RunFileResult => ({
  fileIndex: 0,
  fileName,
  outcome: 'failed',
  outputPaths: [],
  failure: { stepIndex, stepName, kind: 'cloud_api', reasonId, error: '' },
});
/**
 * Borrows the common fields from `problem` but replaces `failure` as a whole. The reason passed in
 * the call is therefore gone, and the sentence of the service is the only explanation left.
 */
const refused = (fileName: string, stepIndex: number, stepName: string, serviceSentence: string): RunFileResult => ({
  ...problem(fileName, stepIndex, stepName, 'ostrel-failed'),
  failure: { stepIndex, stepName, kind: 'cloud_api', error: '', serviceSentence },
});
/**
 * Is handed directly to `map`, which also passes an index; a second parameter added here would
 * receive it.
 */
const skipped = (fileName: string): RunFileResult => ({
  fileIndex: 0,
  fileName,
  outcome: 'skipped',
  outputPaths: [],
  skip: { stepIndex: 0, stepName: 'Optimize PDF', reasonId: 'format-not-supported', reason: '' },
});
/**
 * The numbers of successive steps have to fit together, since a document that fails doesn't reach
 * the next step. In `RUNS.failed` 48 documents enter: 43 + 5, then 42 + 1, then 38 + 4.
 */
const step = (stepIndex: number, stepName: string, succeeded: number, failed = 0, declined = 0) => ({
  stepIndex,
  stepName,
  succeeded,
  failed,
  skipped: declined,
});

/**
 * Has to be the same text as in the stored workflows, where the name is also the id, or the run
 * would belong to no workflow.
 */
const LONG_NAME = 'Contracts for Brandt & Söhne, signed and countersigned';
/**
 * These four, the three in `PROTECTED` and three single files make up the 10 failures of
 * `RUNS.failed`. Change `failed`, `count` and the step results along with them.
 */
const NO_ANSWER = [
  'Rahmenvertrag 2026-014.pdf',
  'Annex B, machine park and maintenance intervals, 3rd revision, scanned.pdf',
  'Lease Hafenstrasse 12.pdf',
  'عقد التوريد ٢٠٢٦.pdf',
];
const PROTECTED = ['NDA Kowalczyk.pdf', 'NDA Lindqvist.pdf', 'Salary annex.pdf'];

/** As long as names can get. */
const ENDLESS = 'Verträge mit Lieferanten, unterschrieben und gegengezeichnet, '.repeat(4).slice(0, 200);

/** One run for each way in which a run's page can look. */
export const RUNS = {
  well: run('Incoming invoices', 7 * MINUTE, 30, {
    trigger: 'watch',
    stepResults: [step(0, 'Make searchable (OCR)', 30), step(1, 'Flatten PDF', 30), step(2, 'Optimize PDF', 30)],
  }),
  failed: run(LONG_NAME, DAY, 48, {
    failed: 10,
    destFolder: '/home/karin/Contracts 2026, ready for signature',
    unfinishedFiles: {
      fileNames: [...NO_ANSWER, ...PROTECTED, 'scan_0093.pdf', '~draft contract.pdf', 'Catalogue.pdf'],
      count: 10,
    },
    stepResults: [step(0, 'OCR', 43, 5), step(1, 'Flatten PDF', 42, 1), step(2, 'Optimize PDF', 38, 4)],
    fileResults: [
      ...NO_ANSWER.map((name) => problem(name, 2, 'Optimize PDF', 'ostrel-timeout')),
      ...PROTECTED.map((name) => problem(name, 0, 'OCR', 'password-protected')),
      problem('scan_0093.pdf', 0, 'OCR', 'damaged-file'),
      problem('~draft contract.pdf', 0, 'OCR', 'file-missing'),
      refused('Catalogue.pdf', 1, 'Flatten PDF', 'The document has 4,812 pages; 4,000 are the most.'),
    ],
    fileResultsOmitted: 4,
  }),
  takenUp: run('Incoming invoices', 3 * 60 * MINUTE, 30, {
    failed: 2,
    takenUp: 2,
    unfinishedFiles: { fileNames: [], count: 2 },
    stepResults: [step(0, 'OCR', 28, 2)],
    fileResults: NO_ANSWER.slice(0, 2).map((name) => problem(name, 0, 'OCR', 'ostrel-timeout')),
  }),
  cutOff: run('Tax year 2025', 30 * 60 * MINUTE, 1208, {
    succeeded: 412,
    takenUp: 796,
    unfinishedFiles: { fileNames: [], count: 796, cutOffBy: 'crash' },
    stepResults: [step(0, 'OCR', 412)],
  }),
  skipped: run('Счета поставщиков', DAY + 90 * MINUTE, 26, {
    skipped: 4,
    destFolder: 'C:\\Users\\karin\\Счета 2026\\',
    mergedToSingleFile: true,
    outputPaths: ['/home/karin/merged.pdf'],
    stepResults: [step(0, 'Optimize PDF', 22, 0, 4), step(1, 'Merge PDFs', 22)],
    fileResults: ['Накладная 118.docx', 'Накладная 119.docx', 'Реестр поставщиков за декабрь.xlsx', 'logo.ai'].map(
      skipped,
    ),
  }),
  neverStarted: run('Personnel files', 5 * 60 * MINUTE, 12, {
    ...attempt('didnt-run', 'results-folder-missing', {
      waitingFiles: ['2026-12-21 Eintritt Okafor.pdf', '2026-12-21 Eintritt Yılmaz.pdf', 'Krankmeldung 4471.pdf'],
      waitingCount: 12,
    }),
  }),
  waiting: run('Incoming invoices', 0, 2, {
    ...attempt('waiting', 'signed-out', { waitingFiles: ['/in/a.pdf', 'C:\\in\\b.pdf'], waitingCount: 2 }),
  }),
  withoutWords: run('Tenders, redacted', 3 * 60 * MINUTE, 9, {
    stepResults: [step(0, 'Find words to redact', 9), step(1, 'Redact PDF', 9)],
    missingWords: [
      { fileName: 'Annex B, machine park and maintenance intervals.pdf', words: ['Kowalczyk', 'Brandt & Söhne'] },
      { fileName: 'عقد التوريد ٢٠٢٦.pdf', words: [ENDLESS] },
    ],
  }),
  withoutDetail: run('Tax year 2025', 5 * DAY, 1208, { failed: 796 }),
};

/**
 * The order counts: the nine entries of `RUNS` come first, in the order in which they are written,
 * and the lists below cut from the start.
 */
export const EVERY_STATUS = [
  ...Object.values(RUNS),
  run('Delivery notes', 2 * DAY, 4, { failed: 4 }),
  run('Tenders, redacted', 6 * DAY, 9, { excluded: 1 }),
  run('Archive invoices', 9 * DAY, 0, { trigger: 'watch' }),
  run('Price lists with watermark', 400 * DAY, 3),
];

/**
 * Gives 20 rounds of 10 entries, 200 in all. The nine from `RUNS` repeat, so the round is added to
 * their ids to keep them unique; the tenth has a different age in each round and so an id of its
 * own.
 */
export const MANY_RUNS = Array.from({ length: 20 }, (_, round) => [
  ...EVERY_STATUS.slice(0, 9).map((entry) => ({ ...entry, id: `${entry.id} ${round}` })),
  run(ENDLESS, (10 + round) * DAY, 12, { failed: 1 }),
]).flat();
/**
 * The entry with the endless name has to stay sixth, as 'run-long-names' opens index 5.
 */
export const SIX_RUNS = [
  ...EVERY_STATUS.slice(0, 5),
  run(ENDLESS, 3 * DAY, 12, { failed: 1, fileResults: [problem(`${ENDLESS}.pdf`, 0, 'OCR', 'wrong-password')] }),
];
