/*
 * Runs `LlmClient` with small providers made on the spot, to see which cancels take effect and
 * which failures are counted. The spies on `track` and `info` are shared by the tests and cleared
 * before each, so a test can compare the whole list of calls. Failures from `failed` carry a
 * message with the word "conversation", and after each test that word must not be found in any
 * tracked event.
 */
import type { LlmStreamRequest, LlmStreamResult } from '@orvend/bridge-contract';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { logger } from '../tools/logger';
import { analytics } from '../analytics';
import { LlmClient } from './llm-client';
import type { LlmProvider } from './llm-records';

const request: LlmStreamRequest = { requestId: 'r1', currentWorkflow: {}, executionMode: 'hybrid', messages: [] };
const failed = (type: string, status?: number): LlmStreamResult => ({
  ok: false,
  error: { type, message: 'a piece of the conversation', ...(status !== undefined && { status }) },
});

describe('LlmClient', () => {
  const track = vi.spyOn(analytics(), 'track');
  const info = vi.spyOn(logger, 'info').mockReturnValue();
  beforeEach(() => void vi.clearAllMocks());
  afterEach(() => expect(JSON.stringify(track.mock.calls)).not.toContain('conversation'));

  const clientOf = (streamMessage: LlmProvider['streamMessage']) =>
    new LlmClient({ streamMessage, testConnection: async () => ({ ok: true }) });

  it('cancels a request while it runs, and only then', async () => {
    const signals: AbortSignal[] = [];
    const client = clientOf((_request, _emit, signal) => {
      // Settles on an abort alone, so the request keeps running until the test cancels it.
      signals.push(signal);
      return new Promise((resolve) => signal.addEventListener('abort', () => resolve(failed('cancelled'))));
    });
    const stream = client.stream(request, () => undefined);
    client.cancel('unknown');
    // `false` rather than `undefined` also shows that the provider was called without delay.
    expect([signals[0]?.aborted, info.mock.calls]).toEqual([false, []]);
    client.cancel('r1');
    expect(await stream).toEqual(failed('cancelled'));
    // The request has ended by now, so this must not add a second log entry.
    client.cancel('r1');
    expect(info.mock.calls).toEqual([['LLM request cancelled', { requestId: 'r1' }]]);
  });

  it('counts failures, but neither cancels nor silence', async () => {
    const results = [failed('APIError', 500), failed('cancelled'), failed('timeout'), { ok: true }, failed('Odd')];
    // The space and the digit don't fit the pattern for type names, so this one is counted as
    // "Other", while "Odd" keeps its name.
    results.push(failed('No hunter2'));
    const client = clientOf(async () => results.shift() ?? { ok: true });
    // Loops over a copy, since the provider takes results out of the original meanwhile.
    for (const result of [...results]) expect(await client.stream(request, () => undefined)).toBe(result);
    expect(track.mock.calls).toEqual([
      ['AssistantErrored', { error_type: 'APIError', http_status: 500 }],
      ['AssistantErrored', { error_type: 'Odd' }],
      ['AssistantErrored', { error_type: 'Other' }],
    ]);
  });
});
