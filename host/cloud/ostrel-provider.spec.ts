/*
 * Exercises `OstrelProvider` over real connections to a test cloud, whose answers each test sets
 * with `services.answer` and whose recorded requests it reads back through `received`. Before each
 * test the records are forgotten and a fresh session, provider and event list are made; `stream`
 * sends `REQUEST` with changes and collects the events. The first group covers how an answer is
 * read and how it may end, the second what is sent and with which token and address, the third the
 * connection test. The idle limit runs on faked timers, so tests move it on by hand while the
 * network keeps its own pace.
 */
import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import type { LlmStreamEventPayload, LlmStreamRequest } from '@orvend/bridge-contract';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { answer } from '../../platform/cloud/testing/answer';
import type { Answer } from '../../platform/cloud/testing/answer';
import { useCloud } from '../../platform/cloud/testing/use-cloud';
import { logger } from '../tools/logger';
import { LLM_STREAM_IDLE_TIMEOUT_MS } from './llm-records';
import { OstrelProvider } from './ostrel-provider';
import { Session } from './testing/session';

const GENERIC =
  'Something seems to be wrong right now. Please try again — if the problem persists, contact Ostrel support.';
const STALLED = 'The assistant stopped responding. Please try again — if the problem persists, contact Ostrel support.';
const UPGRADE = 'This version of Ostrel Orvend is no longer supported by the assistant — please update the app.';
const SIGN_IN = 'Sign in to Ostrel to use the assistant.';
const NOT_CONFIGURED = 'The Ostrel assistant service is not configured for this build.';

/**
 * The umlaut and "ß" take two bytes each in UTF-8 and the hand four, so small pieces cut right
 * through characters.
 */
const CONTENT = [{ type: 'text', text: 'Grüße 👋' }];
/**
 * Seven lines that lead to four events: `message-start`, the unknown `usage-report` and
 * `message-stop` yield none. The content of the result is that of the last line.
 */
const LINES = [
  { type: 'message-start' },
  { type: 'block-start', index: 0, blockType: 'text' },
  { type: 'text-delta', index: 0, delta: 'Grüße ' },
  { type: 'usage-report', tokens: 7 },
  { type: 'text-delta', index: 0, delta: '👋' },
  { type: 'block-start', index: 1, blockType: 'tool_use', toolName: 'add_step' },
  { type: 'message-stop', stopReason: 'end_turn', content: CONTENT },
];
/**
 * The index of a block is dropped and the id of the request added.
 */
const EVENTS = [
  { requestId: 'r1', type: 'block_start', blockType: 'text' },
  { requestId: 'r1', type: 'text_delta', text: 'Grüße ' },
  { requestId: 'r1', type: 'text_delta', text: '👋' },
  { requestId: 'r1', type: 'block_start', blockType: 'tool_use', toolName: 'add_step' },
];
const DONE = { ok: true, content: CONTENT, stopReason: 'end_turn' };

const REQUEST: LlmStreamRequest = {
  requestId: 'r1',
  currentWorkflow: { name: '' },
  executionMode: 'hybrid',
  messages: [{ role: 'user', content: 'Hello' }],
};

const services = useCloud();
const received = () => services.cloud.control.requests();
let session: Session;
let provider: OstrelProvider;
let events: LlmStreamEventPayload[];

beforeEach(async () => {
  // The cloud is shared by all tests of the file, so requests of an earlier test would otherwise
  // be counted in this one.
  await services.cloud.control.forgetRequests();
  // Only the timers of the idle limit are faked: connections need real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  session = new Session(services.cloud.apiBaseUrl);
  provider = newProvider();
  events = [];
  vi.spyOn(logger, 'warn').mockReturnValue();
});
afterEach(() => {
  // Real timers, environment and methods come back here, so that a test that changes them doesn't
  // affect the next.
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

/**
 * Overrides from the environment are off unless a test asks for them.
 */
const newProvider = (allowOverrides = false): OstrelProvider => {
  const { localServices } = services;
  return new OstrelProvider('4.2.0', session, { allowOverrides, localServices });
};
/**
 * `events` is looked up when an event arrives, so a test may replace the list between two calls.
 * Without a signal of the test's own, each call gets a fresh one that nobody aborts.
 */
const stream = (request: Partial<LlmStreamRequest> = {}, signal = new AbortController().signal) =>
  provider.streamMessage({ ...REQUEST, ...request }, (event) => events.push(event), signal);
/**
 * Strings are written as they are, which lets a test send a broken line. No line end follows the
 * last line, so it is complete only when the stream ends.
 */
const ndjson = (...lines: (object | string)[]) =>
  lines.map((line) => (typeof line === 'string' ? line : JSON.stringify(line))).join('\n');
const error = (type: string, message: string, status?: number) => ({
  ok: false,
  error: { type, message, ...(status !== undefined && { status }) },
});
const warnings = () => vi.mocked(logger.warn).mock.calls;
/** Waits for what was written to arrive, and then lets the idle limit pass in silence. */
const fallSilent = async (): Promise<void> => {
  // Has to pass in real time, since data travels over a real connection.
  await wait(50);
  vi.advanceTimersByTime(LLM_STREAM_IDLE_TIMEOUT_MS);
};

describe('a message of the assistant', () => {
  it('arrives the same however the stream is cut', async () => {
    // Each line end becomes "\r\n\n", which adds a carriage return to strip and a blank line to
    // skip.
    const bytes = Buffer.from(ndjson(...LINES).replaceAll('\n', '\r\n\n'));
    // From single bytes up to 10,000, which is more than the whole answer and so sends it in one
    // piece.
    for (const size of [1, 7, 64, 10_000]) {
      // Without a new list, the events of the earlier sizes would still be in it and the
      // comparison would fail.
      events = [];
      await services.answer(async (response) => {
        for (let at = 0; at < bytes.length; at += size) {
          response.write(bytes.subarray(at, at + size));
          // Gives each piece the chance to leave by itself, before the next one is written.
          await new Promise(setImmediate);
        }
        response.end();
      });
      expect(await stream()).toEqual(DONE);
      expect(events).toEqual(EVENTS);
    }
  });

  it('ends with its last line, whatever the connection does after it', async () => {
    const left = vi.fn<() => void>();
    // The answer is never ended, so the result has to come from the `message-stop` line. The
    // `close` event then shows that the provider lets go of the connection.
    await services.answer((response) => response.on('close', left).write(`${ndjson(...LINES)}\n`));
    expect(await stream()).toEqual(DONE);
    await vi.waitFor(() => expect(left).toHaveBeenCalled());
  });

  // In order: the name of the case, the answers of the service, the expected result, and the
  // expected warning if the case checks it.
  type Ending = [what: string, answers: Answer[], result: object, log?: [string, object?]];
  // An error in the service's own form, with `type` and `title`; its title may be shown to the
  // person, unlike the text of a proxy.
  const own = { status: 503, type: 'ServiceUnavailableError', title: 'Back at noon' };
  const lines = (...all: (object | string)[]) => answer(200, ndjson(...all));
  // Breaks the connection only after the text has been written, so that the provider has begun to
  // read.
  const cut = (text: string) => (response: ServerResponse) =>
    response.writeHead(200).write(text, () => response.destroy());
  // Two rows show that chat text stays out of the log. The cut line is reported by its length
  // alone: 29 characters up to the value of `delta`, and 15 for the quotation mark and "You said
  // tulip", make 44. The proxy's body has 14 × 500 = 7,000 characters, of which the warning
  // mentions a count of 1,000 and no words.
  it.each<Ending>([
    ['no content', [lines({ type: 'message-stop' })], { ok: true, content: [], stopReason: null }],
    ['an error line', [lines({ type: 'RateLimitError', title: 'Slow down' })], error('RateLimitError', 'Slow down')],
    ['an error line without words', [lines({ type: 'OddError' })], error('OddError', 'Unknown service error')],
    [
      'no end',
      [lines({ type: 'text-delta', delta: 'Hi' })],
      error('APIError', GENERIC),
      ['Ostrel assistant stream ended without message-stop'],
    ],
    ['no body', [answer(204)], error('APIError', GENERIC), ['Ostrel assistant response carried no body stream']],
    [
      'a line that was cut within what somebody had said',
      [lines('{"type":"text-delta","delta":"You said tulip')],
      error('connection_error', GENERIC),
      [
        'Ostrel assistant request failed',
        { error: 'Ostrel assistant service sent a malformed NDJSON line: 44 characters' },
      ],
    ],
    ['a line without a type', [lines({ type: 7 })], error('connection_error', GENERIC)],
    ['a line that is no object', [lines('null')], error('connection_error', GENERIC)],
    [
      'a cut',
      [cut('{"type":"message-start"}\n')],
      error('connection_error', GENERIC),
      ['Ostrel assistant request failed', { error: 'other side closed' }],
    ],
    ['an error of the service', [answer(503, own)], error('ServiceUnavailableError', 'Back at noon', 503)],
    ['its refusal', [answer(403, { type: 'Forbidden', title: 'No' })], error('Forbidden', 'No', 403)],
    ['426', [answer(426)], error('UpgradeRequiredError', UPGRADE, 426)],
    ['401 twice', [answer(401)], error('NotAuthorized', SIGN_IN, 401)],
    ['401 twice, explained', [answer(401, { ...own, type: 'Expired' })], error('Expired', 'Back at noon', 401)],
    [
      '503 from a proxy that quotes the chat',
      [answer(503, 'You said tulip'.repeat(500))],
      error('ServiceUnavailableError', GENERIC, 503),
      ['Ostrel assistant service returned a non-contract error', { status: 503, body: '1000 characters' }],
    ],
    ['500', [answer(500, '<html>')], error('APIError', GENERIC, 500)],
    ['a redirect', [answer(302, '', { location: 'https://files.example' })], error('APIError', GENERIC, 302)],
    [
      'silence',
      [fallSilent],
      error('timeout', STALLED),
      ['Ostrel assistant stream stalled', { idleTimeoutMs: 90_000 }],
    ],
    [
      'silence in an error',
      [
        (response) => {
          // The body is begun but never finished, so this shows that the idle limit also holds
          // while an error is being read.
          response.writeHead(500).write('{');
          return fallSilent();
        },
      ],
      error('timeout', STALLED),
    ],
  ])('ends well with %s', async (_, answers, result, log) => {
    await services.answer(...answers);
    expect(await stream()).toEqual(result);
    // A row with a log expects exactly that one warning; a row without one leaves the warnings
    // unchecked.
    if (log) expect(warnings()).toEqual([log]);
  });

  it('may take its time as long as something comes', async () => {
    await services.answer(async (response) => {
      for (const text of ['a', 'b', 'c']) {
        response.write(`${JSON.stringify({ type: 'text-delta', delta: text })}\n`);
        // The piece must have been read before the clock moves on, or the time would count against
        // the silence before it.
        await vi.waitFor(() => expect(events.at(-1)).toMatchObject({ text }));
        // Three times 60 seconds are twice the limit of 90, but no single silence is longer than
        // 60.
        vi.advanceTimersByTime(60_000);
      }
      response.end(ndjson(...LINES));
    });
    expect(await stream()).toEqual(DONE);
  });

  it('waits no longer because the head of the answer came', async () => {
    await services.answer(async (response) => {
      // 60 seconds before the head and 30 after it make exactly the 90 of the limit. If the head
      // started the count anew, only 30 would have passed and the answer would be `DONE`.
      vi.advanceTimersByTime(60_000);
      response.writeHead(200).flushHeaders();
      // Lets the head arrive first; otherwise the test would say nothing about its effect.
      await wait(50);
      vi.advanceTimersByTime(30_000);
      response.end(ndjson(...LINES));
    });
    expect(await stream()).toEqual(error('timeout', STALLED));
  });

  it('can be cancelled at any moment, and is not sent when that came first', async () => {
    const cancelled = error('cancelled', 'Request cancelled');
    const handle = new AbortController();
    // Sends one line and stays open, so the request is still running when the test aborts it.
    await services.answer((response) => response.write('{"type":"block-start"}\n'));
    const running = stream({}, handle.signal);
    await vi.waitFor(() => expect(events).toHaveLength(1));
    handle.abort();
    expect(await running).toEqual(cancelled);
    // The signal is aborted already, so this call must end without a request: the cloud still
    // counts just the one from before.
    expect(await stream({}, handle.signal)).toEqual(cancelled);
    expect(await received()).toHaveLength(1);
    // A cancel is the person's own wish and leaves no warning.
    expect(warnings()).toEqual([]);
  });
});

describe('a request to the assistant', () => {
  beforeEach(async () => {
    // A good answer for the whole group; tests that need another one set it themselves.
    await services.answer(answer(200, ndjson(...LINES)));
  });

  it('carries exactly what the service reads, in its spelling', async () => {
    const schema = { type: 'object' };
    const toolUse = { type: 'tool_use', id: 't1', name: 'add_step', input: { a: 1 } };
    const toolResult = { type: 'tool_result', tool_use_id: 't1', content: '{}' };
    // What must not be sent is part of the input: `maxTokens`, the thinking blocks, and the third
    // message, which holds nothing else and so vanishes whole. Four messages become three.
    await stream({
      maxTokens: 4096,
      tools: [{ name: 'add_step', description: 'Adds', input_schema: schema }],
      messages: [
        { role: 'user', content: 'Hello' },
        { role: 'assistant', content: [{ type: 'thinking', thinking: '…' }, { type: 'text', text: 'Hm' }, toolUse] },
        { role: 'assistant', content: [{ type: 'thinking', thinking: '…' }] },
        { role: 'user', content: [toolResult, { ...toolResult, is_error: true }] },
      ],
    });
    const { method, url, headers, body } = (await received())[0]!;
    expect([method, url]).toEqual(['POST', '/ostrel-orvend-wizard/messages']);
    expect(headers).toMatchObject({
      'content-type': 'application/json',
      accept: 'application/x-ndjson',
      authorization: 'Bearer token-1',
      'x-app-version': '4.2.0',
    });
    // On the wire, `tool_use_id` turns into `toolUseId`, `is_error` into `isError` and
    // `input_schema` into `inputSchema`. `isError` is sent only for the result that has it.
    const wireResult = { type: 'tool_result', toolUseId: 't1', content: '{}' };
    // Compares the text and not the parsed object, so an additional member or another order of
    // members fails the test too.
    expect(body).toBe(
      JSON.stringify({
        messages: [
          { role: 'user', content: 'Hello' },
          { role: 'assistant', content: [{ type: 'text', text: 'Hm' }, toolUse] },
          { role: 'user', content: [wireResult, { ...wireResult, isError: true }] },
        ],
        tools: [{ name: 'add_step', description: 'Adds', inputSchema: schema }],
        blocks: [],
        currentWorkflow: { name: '' },
        executionMode: 'hybrid',
      }),
    );
  });

  it('comes once more, the same, after a refused token', async () => {
    await services.answer(answer(401), answer(200, ndjson(...LINES)));
    expect(await stream()).toEqual(DONE);
    const sent = (await received()).map(({ method, url, headers, body }) => ({ method, url, headers, body }));
    const [first, second] = sent;
    // The repeated request may differ in its token alone; method, address, body and all other
    // headers are the same.
    expect(second).toEqual({ ...first, headers: { ...first?.headers, authorization: 'Bearer token-2' } });
    // One refused token leads to one invalidation and one refresh.
    expect([session.invalidated, session.refreshes]).toEqual([1, 1]);
  });

  it('goes nowhere without a session and a secure address', async () => {
    // An empty address, one that can't be parsed, one that isn't for the web, and the right host
    // without encryption are all treated as not configured.
    for (const base of ['', 'nothing', 'file:///tmp', `http://${services.cloud.servicesHost}`]) {
      session.base = base;
      expect(await stream()).toEqual(error('NotConfigured', NOT_CONFIGURED));
      expect(await provider.testConnection()).toEqual({ ok: false, error: NOT_CONFIGURED });
    }
    // The address is still the last one of the loop, yet the person is asked to sign in: the
    // missing session is noticed before the address is judged.
    session.token = null;
    expect(await stream()).toEqual(error('NotAuthorized', SIGN_IN));
    expect(await provider.testConnection()).toEqual({ ok: false, error: SIGN_IN });
    expect(await received()).toEqual([]);
  });

  it('asks nobody to sign in again whose session only waits for the network', async () => {
    vi.spyOn(session, 'isSignedOut').mockReturnValue(false);
    // The refresh brings no token, as when the network is away.
    session.renewed = null;
    await services.answer(answer(401));
    // The first attempt is refused with 401 and gets no new token; the second finds none to send.
    // Both end as a connection error without a status, and the single recorded request shows that
    // nothing was sent after the first.
    for (let attempt = 0; attempt < 2; attempt++) expect(await stream()).toEqual(error('connection_error', GENERIC));
    expect(await provider.testConnection()).toEqual({ ok: false, error: GENERIC });
    expect(await received()).toHaveLength(1);
  });

  it('follows the environment in a development build alone', async () => {
    // The spaces around both values must be trimmed before use.
    vi.stubEnv('OSTREL_ASSISTANT_API_URL', ` https://${services.cloud.servicesHost}/x `);
    vi.stubEnv('OSTREL_ASSISTANT_TOKEN', ' developer ');
    session.base = '';
    // The variables are set, but this provider may not use them, and the session has no address.
    expect(await stream()).toEqual(error('NotConfigured', NOT_CONFIGURED));
    // The permission is given to the constructor, so a new provider is needed.
    provider = newProvider(true);
    expect(await stream()).toEqual(DONE);
    expect(await received()).toMatchObject([{ headers: { authorization: 'Bearer developer' } }]);

    await services.answer(answer(401));
    // A developer's token can't be renewed, so a 401 stands at once and keeps its status. The
    // count of two is one request from before and one now, with no second try.
    expect(await stream()).toEqual(error('NotAuthorized', SIGN_IN, 401));
    expect(await received()).toHaveLength(2);
    // A blank variable counts as unset, which leads back to the session's empty address.
    vi.stubEnv('OSTREL_ASSISTANT_API_URL', ' ');
    expect(await stream()).toEqual(error('NotConfigured', NOT_CONFIGURED));
  });
});

describe('the connection test', () => {
  // Failures answer with the same words as in a conversation, but without a type or status.
  it.each<[string, Answer[], object]>([
    ['200', [answer(200, { minAppVersion: '1.0.0' })], { ok: true }],
    ['a renewed token', [answer(401), answer(200)], { ok: true }],
    ['503', [answer(503)], { ok: false, error: GENERIC }],
    ['426', [answer(426)], { ok: false, error: UPGRADE }],
    ['a closed connection', [(response) => response.destroy()], { ok: false, error: GENERIC }],
  ])('reads %s', async (_, answers, result) => {
    await services.answer(...answers);
    expect(await provider.testConnection()).toEqual(result);
    // Looks at the first request alone, since after a refused token the next one carries another.
    expect((await received())[0]).toMatchObject({
      method: 'GET',
      url: '/ostrel-orvend-wizard/status',
      headers: { accept: 'application/json', authorization: 'Bearer token-1', 'x-app-version': '4.2.0' },
    });
  });
});
