/*
 * Checks how caught failures are classified and worded, without a run or a host. The first table
 * sends caught values of many shapes through classifyStepFailure and classifyStepReason and
 * expects one kind and one reason for each. The second group starts from a cloud answer, a status
 * with a body, and follows it into its message, its throttling check and the error raised for it.
 * The rows share no state, so their order doesn't matter.
 */
import { describe, expect, it } from 'vitest';
import type { FailedAnswer } from './index';
import {
  apiFailureMessage,
  classifyStepFailure,
  classifyStepReason,
  cloudFailure,
  isRateLimited,
  StepFailureError,
} from './index';

/**
 * Stays an Error, so its code is read through failureCodeOf and not from a fileError member.
 */
const coded = (code: string, message: string) => Object.assign(new Error(message), { code });
/**
 * The JSON round trip leaves plain data, as a local call's failure has after the bridge. Members
 * in more are spread last, so a row can replace the message or add a reason.
 */
const local = (code: unknown, more = {}): unknown => JSON.parse(JSON.stringify({ code, message: 'No.', ...more }));

// Some rows depend on the order of checks. The lost connection carries a text code that no local
// table knows, and is cloud_api only because failedBecauseOf is asked before isLocalFailure. The
// reason toString must not match a member that the table inherits, which Object.hasOwn ensures. An
// Error saying Cancelled is a cancellation, the bare text isn't. An input_unusable error without a
// reason keeps its message as serviceSentence, and so becomes step-refused.
it.each<[string, unknown, string, string]>([
  ['its own kind', new StepFailureError('local_timeout', 'x'), 'local_timeout', 'ostrel-timeout'],
  ['its own reason', new StepFailureError('cloud_api', 'ENOSPC', 'damaged-file'), 'cloud_api', 'damaged-file'],
  ['the engine', local('LOCAL_OP_FAILED', { reason: 'wrong-password' }), 'local_engine', 'wrong-password'],
  ['an unknown reason', local('LOCAL_BUSY', { reason: 'toString' }), 'local_busy', 'engine-failed'],
  [
    'a code in the engine’s message',
    local('LOCAL_OP_FAILED', { message: 'EBUSY: busy' }),
    'local_engine',
    'file-in-use',
  ],
  ['a newer engine', local('LOCAL_FUTURE'), 'unknown', 'ostrel-failed'],
  ['a code that is no text', local(42), 'unknown', 'ostrel-failed'],
  ['a missed cancellation', new Error('Cancelled'), 'cancelled', 'ostrel-failed'],
  ['the main process', new Error("Error invoking 'x': Error: ENOSPC: no space left"), 'unknown', 'disk-full'],
  ['a code, whatever it says', coded('results-folder-missing', 'ENOENT'), 'unknown', 'results-folder-missing'],
  ['a code that tells no reason', coded('EFUTURE', 'ENOSPC'), 'unknown', 'ostrel-failed'],
  ['a lost connection', coded('no-connection', 'read ECONNRESET'), 'cloud_api', 'no-connection'],
  ['a sentence for the person', new StepFailureError('input_unusable', 'Too long.'), 'input_unusable', 'step-refused'],
  ['the engine’s file error', local('LOCAL_OP_FAILED', { fileError: 'ENOSPC' }), 'local_engine', 'disk-full'],
  ['a text', 'Cancelled', 'unknown', 'ostrel-failed'],
  ['nothing', null, 'unknown', 'ostrel-failed'],
])('a failure with %s', (_, caught, kind, reason) => {
  // Compared as a pair, so a row that fails shows kind and reason together.
  expect([classifyStepFailure(caught), classifyStepReason(caught)]).toEqual([kind, reason]);
});

const json = (status: number, body: unknown): FailedAnswer => ({ status, body: JSON.stringify(body) });

describe('a failed cloud answer', () => {
  // Statuses 0, 200 and 206 are left out of the text, error statuses stand in brackets. The long
  // body repeats 12 characters: 17 repeats make 204, cut to 200 before the full stop is added. A
  // blank detail ends the search for a sentence, so message isn't reached, while a null detail
  // passes on to it. OCR failed! keeps its own mark and gets no full stop.
  it.each<[FailedAnswer, string]>([
    [{ status: 0, body: 'Job status request failed: fetch failed' }, ': Job status request failed: fetch failed.'],
    [{ status: 502, body: '<!DOCTYPE html><h1>Bad gateway</h1>' }, ' (502).'],
    [{ status: 503, body: 'QUJD'.repeat(20) }, ' (503).'],
    [{ status: 500, body: 'It is down. '.repeat(30) }, ` (500): ${'It is down. '.repeat(17).slice(0, 200)}.`],
    [{ status: 500, body: '' }, ' (500).'],
    [json(422, { error: { title: 'Unsupported file' } }), ' (422): Unsupported file.'],
    [json(200, { error: { title: 'OCR failed!' } }), ': OCR failed!'],
    [{ status: 206, body: 'Dear Mrs Dorn, your salary' }, '.'],
    [json(400, { detail: ' ', message: 'Not reached' }), ' (400).'],
    [json(400, { detail: null, message: ' Reached ' }), ' (400): Reached.'],
    [json(400, ['no record']), ' (400).'],
    [json(400, { type: 'TooManyFilesError', detail: 'Too many: 30' }), ' (400): Too many: 30.'],
    [
      json(400, { error: { type: 'TooManyFilesError', title: 'Too Many Files' } }),
      ' (400): Too many files were submitted — the operation has a file-count limit.',
    ],
    [
      json(413, { type: 'CombinedFileSizeTooLarge' }),
      ' (413): The combined size of the files submitted is too large for this operation.',
    ],
  ])('%j reads "API call failed%s"', (answer, rest) => {
    expect(apiFailureMessage('API call failed', answer)).toBe(`API call failed${rest}`);
  });

  // The type at the top wins over the one under error, so the fourth row doesn't throttle. In the
  // last row the body isn't JSON, so the word in it is no type.
  it.each<[FailedAnswer, boolean]>([
    [{ status: 429, body: '' }, true],
    [json(200, { type: 'RateLimitExceeded' }), true],
    [json(200, { error: { type: 'RateLimitExceeded' } }), true],
    [json(400, { type: 'TooManyFilesError', error: { type: 'RateLimitExceeded' } }), false],
    [{ status: 503, body: 'RateLimitExceeded' }, false],
  ])('%j throttles: %s', (answer, throttled) => {
    expect(isRateLimited(answer)).toBe(throttled);
  });

  it.each<[FailedAnswer, object]>([
    [
      { status: 429, body: '' },
      { kind: 'cloud_rate_limited', message: expect.stringContaining('usage limit') },
    ],
    [
      { status: 504, body: '' },
      { kind: 'cloud_api', message: 'Sentence.', reason: 'ostrel-timeout' },
    ],
    [
      { status: 0, body: '' },
      { kind: 'cloud_api', reason: 'ostrel-failed' },
    ],
    [
      { status: 299, body: '{}' },
      { kind: 'cloud_response', reason: 'ostrel-failed' },
    ],
  ])('%j is raised as %j', (answer, failure) => {
    // Compares just the members that a row names; the last two rows leave the message open.
    expect(cloudFailure(answer, 'Sentence.')).toMatchObject(failure);
  });
});
