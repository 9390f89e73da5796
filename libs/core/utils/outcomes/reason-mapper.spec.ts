/*
 * Pins the order in which the signals of a failure are consulted, and which words of a message
 * count as an error code. The reason comes from the first signal that yields one, so most rows set
 * a strong signal against a weaker one.
 */
import { expect, it } from 'vitest';
import type { RunFailureSignals } from './reason-mapper';
import { errnoFromMessage, reasonForFailure } from './reason-mapper';

const full = 'Error: ENOSPC: no space left on device, write';

// An errnoCode keeps the message from being read even if the code is unknown: "EOTHER" falls
// through to the fallback despite ENOSPC in the text. Statuses without an entry, such as 400 and
// 0, leave the decision to the failure kind.
it.each<[RunFailureSignals, string]>([
  [{ declaredReason: 'wrong-password', failureKind: 'local_engine', httpStatus: 500, message: full }, 'wrong-password'],
  [{ tooLarge: true, message: full }, 'file-too-large'],
  [{ errnoCode: 'EBUSY', message: full }, 'file-in-use'],
  [{ errnoCode: 'EOTHER', message: full }, 'ostrel-failed'],
  [{ message: full, httpStatus: 504 }, 'disk-full'],
  [{ httpStatus: 413, failureKind: 'cloud_api' }, 'file-too-large'],
  [{ httpStatus: 504 }, 'ostrel-timeout'],
  [{ httpStatus: 400, failureKind: 'cloud_api' }, 'ostrel-failed'],
  [{ httpStatus: 0 }, 'ostrel-failed'],
  [{ failureKind: 'local_timeout' }, 'ostrel-timeout'],
  [{ message: 'Timed out, file not found, wrong password' }, 'ostrel-failed'],
  [{}, 'ostrel-failed'],
])('%j fails for the reason %s', (signals, reason) => {
  expect(reasonForFailure(signals)).toBe(reason);
});

// Underscores and digits belong to a word, so "ENOENT_2024" is one word and no code. Case counts
// too.
it.each([
  ['EACCES: Path not allowed', 'EACCES'],
  ['first ENOENT, then EBUSY', 'ENOENT'],
  ['could not write ENOENTRY_2024.pdf', undefined],
  ['ENOENT_2024.pdf', undefined],
  ['enoent', undefined],
  [undefined, undefined],
])('finds in %j the code %s', (message, code) => {
  expect(errnoFromMessage(message)).toBe(code);
});
