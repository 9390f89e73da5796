/*
 * Runs classifyLocalFailure on coded errors, plain Errors, a string and null, and compares the
 * whole decision, action and message together. The rows vary the execution mode and whether the
 * cloud could take the step.
 */
import { expect, it } from 'vitest';
import { classifyLocalFailure } from './local-failure';

const cancelled = { code: 'LOCAL_CANCELLED', message: 'Request cancelled' };
const timeout = { code: 'LOCAL_TIMEOUT', message: 'timed out.' };
/**
 * Follows the engine's message as a new sentence, so "boom" must gain a full stop while "timed
 * out." keeps its own.
 */
const NO_CLOUD = 'This step cannot fall back to the cloud (.bmp watermark images are only supported locally).';

// Cancellation wins over mode and fallback; a code that isn't text becomes LOCAL_OP_FAILED.
it.each([
  [cancelled, 'local', true, 'cancel', 'Request cancelled'],
  [cancelled, 'hybrid', false, 'cancel', 'Request cancelled'],
  [timeout, 'local', true, 'fail', 'Local execution failed: timed out.'],
  [timeout, 'hybrid', true, 'fallback', 'LOCAL_TIMEOUT: timed out.'],
  [timeout, 'hybrid', false, 'fail', `Local execution failed: timed out. ${NO_CLOUD}`],
  [new Error('boom'), 'hybrid', false, 'fail', `Local execution failed: boom. ${NO_CLOUD}`],
  [new Error('boom'), 'hybrid', true, 'fallback', 'LOCAL_OP_FAILED: boom'],
  [{ code: 42, message: '' }, 'hybrid', true, 'fallback', 'LOCAL_OP_FAILED: Local execution failed'],
  ['wat', 'local', true, 'fail', 'Local execution failed: wat'],
  [null, 'local', true, 'fail', 'Local execution failed: null'],
] as const)('%j in %s mode, cloud possible: %s, leads to %s', (error, mode, hasCloudFallback, action, message) => {
  expect(classifyLocalFailure(error, mode, hasCloudFallback)).toEqual({ action, message });
});
