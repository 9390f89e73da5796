/*
 * Checks how thrown values are sorted into those that end the worker and those it survives, and
 * how each becomes a readable message. The values are real ones where the runtime can produce
 * them, such as a trap, a stack overflow and a native exception, because the sorting depends on
 * their classes as well as on their text.
 */
import { describe, expect, it } from 'vitest';
import { LocalEngineError, extractErrorMessage, isFatalWorkerError } from './failures';

/** An exception of compiled code. Every supported runtime has the class, but the type declarations lack it. */
const nativeException = (): object => {
  const { Exception, Tag } = WebAssembly as unknown as Record<string, new (...given: unknown[]) => object>;
  return new Exception!(new Tag!({ parameters: [] }), []);
};
/**
 * Recurses until the runtime itself throws, so that the test follows the runtime's own class and
 * wording, which `isStackOverflow` looks for.
 */
const overflow = (): unknown => {
  const dive = (): number => 1 + dive();
  try {
    return dive();
  } catch (error) {
    // Returned rather than thrown, since the tables need the error as a value.
    return error;
  }
};

describe('isFatalWorkerError', () => {
  it.each<[string, unknown]>([
    ['a trap', new WebAssembly.RuntimeError('unreachable')],
    ['a stack that ran over', overflow()],
    ['the end of the runtime', { name: 'ExitStatus', status: 1 }],
    ['an abort', new Error('Aborted(native code called abort())')],
    ['an abort in plain words', 'The engine had to abort'],
    ['exhausted memory', 'Cannot enlarge memory arrays'],
    ['a trap as text', 'RuntimeError: memory access out of bounds'],
  ])('takes %s as the end of the worker', (_, error) => expect(isFatalWorkerError(error)).toBe(true));

  it.each<[string, unknown]>([
    ["the engine's own failure, whatever it says", new LocalEngineError('LOCAL_OP_FAILED', 'Aborted(...)')],
    ['a native exception', nativeException()],
    ['the pointer of one', 3735928559],
    ['a missing file', new Error('ENOENT: no such file or directory')],
    ['a missing password', new Error('Password required but not provided')],
    ['nothing', undefined],
  ])('survives %s', (_, error) => expect(isFatalWorkerError(error)).toBe(false));
});

// Each value takes another way through `extractErrorMessage`. An empty message gives way to the
// error's name, and the circular object can't become JSON, so `String` has the last word.
it('finds words for whatever was thrown', () => {
  const circle: Record<string, unknown> = {};
  circle['self'] = circle;
  const thrown = [new Error('boom'), new TypeError(), nativeException(), 12345, 'raw failure', { isBad: true }];
  expect([...thrown, undefined, circle].map(extractErrorMessage)).toEqual([
    'boom',
    'TypeError',
    'Native PDF engine error (WebAssembly exception)',
    'Native PDF engine error (code 12345)',
    'raw failure',
    '{"isBad":true}',
    'undefined',
    '[object Object]',
  ]);
});
