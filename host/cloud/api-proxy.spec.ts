/*
 * Puts `ApiProxy` in front of a local https service and checks how calls, uploads, downloads and
 * the connection check end. A test first lays down the service's answers with `services.answer`,
 * then calls the proxy with a request from `get`, and compares the result with what the service
 * received, the events tracked and the files left in the temporary folder. A single answer serves
 * repeated requests, as the endless redirects show. The fake `session` supplies the token and its
 * renewal, and tests change its fields to play a sign-out or a lost network.
 */
import { createHash, randomBytes } from 'node:crypto';
import {
  appendFileSync,
  existsSync,
  readFileSync,
  readdirSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import type { ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { text } from 'node:stream/consumers';
import { brotliCompressSync, deflateSync, gzipSync } from 'node:zlib';
import type { ApiCallRequest } from '@orvend/bridge-contract';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { answer, silence } from '../../platform/cloud/testing/answer';
import type { Answer } from '../../platform/cloud/testing/answer';
import { publish } from '../../platform/cloud/testing/publish';
import { useCloud } from '../../platform/cloud/testing/use-cloud';
import { logger } from '../tools/logger';
import { analytics } from '../analytics';
import { useTempFolder } from '../testing/temp-folder';
import { ApiProxy } from './api-proxy';
import { streamResponseToFile } from './download';
import { Session } from './testing/session';

const inFolder = useTempFolder();
/**
 * The lookup of these tests. Two names lead to a public address and one to a private one; a name
 * that is missing here resolves to nothing.
 */
const ADDRESSES = new Map([
  ['files.example', '93.184.216.34'],
  ['cdn.example', '93.184.216.34'],
  ['private.example', '10.0.0.5'],
]);

const services = useCloud();
const received = () => services.cloud.control.requests();
let origin: string;
let session: Session;
let proxy: ApiProxy;
let track: ReturnType<typeof spyOnEvents>;

const spyOnEvents = () => vi.spyOn(analytics(), 'track');
/**
 * Puts the name and the properties of an event into one object, so a test can compare both at
 * once.
 */
const events = () => track.mock.calls.map(([name, properties]) => ({ name, ...(properties as object) }));

beforeEach(async () => {
  const { cloud } = services;
  await cloud.control.forgetRequests();
  // The answer for tests that lay down none of their own.
  await services.answer(answer(200, 'fine'));
  origin = `https://${cloud.servicesHost}`;
  session = new Session(cloud.apiBaseUrl);
  // The guard allows paths in the temporary folder alone, so `/etc/hosts` can serve as a forbidden
  // one.
  const allows = async (path: unknown): Promise<boolean> => String(path).startsWith(inFolder());
  const paths = { allows, covers: allows };
  // An unknown name gets an empty address, which the filter removes, so the proxy sees an empty
  // list and not an error.
  const lookup = async (name: string) => [{ address: ADDRESSES.get(name) ?? '', family: 4 }].filter((at) => at.address);
  // Made anew for each test, because a proxy remembers a refused token over several calls and
  // would carry its pause into the next test.
  proxy = new ApiProxy(session, paths, { lookup, localServices: services.localServices });
  track = spyOnEvents();
  // Keeps warnings and errors out of the output; `logged` still reads what was passed to them.
  for (const level of ['warn', 'error'] as const) vi.spyOn(logger, level).mockReturnValue();
});
afterEach(() => vi.restoreAllMocks());

const get = (path: string, more: Partial<ApiCallRequest> = {}): ApiCallRequest => ({
  url: path.includes(':') ? path : origin + path,
  method: 'GET',
  ...more,
});
/**
 * Leaves the response open on purpose: the headers and a piece of the body arrive, and then
 * nothing more.
 */
const halfAnAnswer = (response: ServerResponse) => response.writeHead(200).write('half');
const logged = (level: 'warn' | 'error') => vi.mocked(logger[level]).mock.calls;

/**
 * The table below uses it to tell a foreign page from an answer. As `text/html` with status 200 or
 * 403 it counts as a lost connection, with 502 it stays the gateway's own answer, and the bare
 * text `OK` under the same type is accepted.
 */
const PAGE = '<!doctype html><title>Welcome to Hotel Bellevue</title>';
/** Everything that may come in place of an answer, and how a call with the token then ends. */
const STRANGE_ANSWERS: [what: string, answers: Answer[], end: object | string][] = [
  ['an answer', [answer(200, { result: 1 })], { status: 200, body: '{"result":1}', ok: true }],
  ['nothing to say', [answer(204)], { status: 204, body: '', ok: true }],
  ['a text that begins with a byte order mark', [answer(200, '\uFEFF{}')], { status: 200, body: '{}', ok: true }],
  ...[304, 400, 403, 404, 413, 426, 429, 500, 502, 503, 504, 511].map((status): (typeof STRANGE_ANSWERS)[number] => [
    `status ${status}`,
    [answer(status, status === 304 ? '' : 'no')],
    { status, body: status === 304 ? '' : 'no', ok: false },
  ]),
  ['the web page of a hotel', [answer(200, PAGE, { 'content-type': 'text/html' })], 'A web page came'],
  ['a page that blocks the service', [answer(403, PAGE, { 'content-type': 'text/html' })], 'A web page came'],
  ['a page of its own gateway', [answer(502, PAGE, { 'content-type': 'text/html' })], { status: 502, ok: false }],
  ['a text that says to be a page', [answer(200, 'OK', { 'content-type': 'text/html' })], { body: 'OK', ok: true }],
  ['a PDF', [answer(200, '%PDF', { 'content-type': 'application/pdf' })], { status: 200, body: 'JVBERg==', ok: true }],
  ['a redirect to nowhere', [answer(302, 'moved')], { status: 302, body: 'moved', ok: false }],
  ['endless redirects', [answer(307, '', { location: '/again' })], { status: 0, body: 'Too many redirects (max 3)' }],
  [
    'a redirect to another host',
    [answer(302, '', { location: 'https://files.example/' })],
    { status: 0, headers: {}, body: 'Host not allowed: files.example', ok: false },
  ],
  [
    'a redirect to plain http',
    [answer(302, '', { location: 'http://127.0.0.1/' })],
    { status: 0, body: 'Only https requests are permitted' },
  ],
  ['a redirect that is no address', [answer(302, '', { location: 'https://' })], { status: 0, body: 'Invalid URL' }],
  ['a closed connection', [(response) => response.destroy()], 'other side closed'],
  [
    'a cut answer',
    [(response) => response.writeHead(200).write('half', () => response.destroy())],
    'other side closed',
  ],
  [
    'a length that is too large',
    [(response) => response.writeHead(200, { 'content-length': 9, connection: 'close' }).end('short')],
    'length does not match',
  ],
  [
    'a length that is too small',
    [(response) => response.socket?.end('HTTP/1.1 200 OK\r\ncontent-length: 2\r\n\r\nlonger')],
    { status: 200, body: 'lo', ok: true },
  ],
  ['huge headers', [answer(200, '', { 'x-huge': 'x'.repeat(20_000) })], 'Headers Overflow Error'],
  ['no HTTP at all', [(response) => response.socket?.end('SSH-2.0-OpenSSH_9.7\r\n')], 'Expected HTTP/'],
];

describe('a call with the token', () => {
  // An object is the answer that the call resolves to, a text is part of the message with which it
  // rejects. A binary answer comes back as base64, so `%PDF` becomes `JVBERg==`.
  it.each(STRANGE_ANSWERS)('ends well with %s', async (_, answers, end) => {
    await services.answer(...answers);
    const call = proxy.call(get('/x'));
    if (typeof end === 'string') {
      // The code matters as much as the message, since it lets the caller treat all of these as a
      // failed connection.
      await expect(call).rejects.toMatchObject({ code: 'no-connection', message: expect.stringContaining(end) });
    } else expect(await call).toMatchObject(end);
    const isOk = typeof end === 'object' && 'ok' in end && end.ok === true;
    // A rejected call reports status 0 even when a status did arrive: the hotel page came with 200
    // and the blocking page with 403, and both are tracked as having none.
    const status = typeof end === 'object' && 'status' in end ? end.status : 0;
    const event = { name: 'ApiCallFailed', http_status: status, had_http_status: status !== 0, operation: 'other' };
    // A call that ends well tracks nothing, any other end tracks exactly one event.
    expect(events()).toEqual(isOk ? [] : [event]);
  });

  it.each([
    ['silence', silence],
    ['half an answer', halfAnAnswer],
  ])('ends when its time is up after %s', async (_, nothingMore) => {
    await services.answer(nothingMore);
    const own = { status: 0, headers: {}, body: 'Request timed out after 300ms', ok: false };
    // Half an answer ends like silence: the piece that did arrive is dropped and does not appear
    // in the body.
    const end = { ...own, failure: 'no-answer-in-time' };
    expect(await proxy.call(get('/x', { timeoutMs: 300 }))).toEqual(end);
    const file = { skipAuth: true, downloadToFilePath: inFolder('a.pdf') };
    expect(await proxy.call(get('/x', { timeoutMs: 300, ...file }))).toEqual(end);
    // The download had perhaps begun to write, so its unfinished file must be gone too.
    expect(readdirSync(inFolder())).toEqual([]);
  });

  it('waits for an answer that arrives slowly', async () => {
    await services.answer(async (response) => {
      // Six pieces with 100 ms after each take about 600 ms, twice the limit of 300 ms. The limit
      // therefore runs from one piece to the next and not over the whole call.
      for (let piece = 0; piece < 6; piece++) {
        response.write('x');
        await new Promise((resolve) => setTimeout(resolve, 100));
      }
      response.end();
    });
    expect(await proxy.call(get('/x', { timeoutMs: 300 }))).toMatchObject({ body: 'xxxxxx', ok: true });
  });

  it.each([false, true])('ends as soon as its run is stopped (a download: %s)', async (skipAuth) => {
    await services.answer(silence);
    const call = proxy.call(get('/x', { requestId: 'r', skipAuth }));
    // Cancelling earlier would stop a call that has not reached the service, and would not prove
    // that an open request is dropped.
    await vi.waitFor(async () => expect(await received()).toHaveLength(1));
    proxy.cancelAsync('r');
    expect(await call).toMatchObject({ status: 0, body: 'Request aborted' });
  });

  it('sends what the page built, with the token in place of its own', async () => {
    // The page sends an empty authorization header, which must not displace the token or arrive
    // beside it.
    const headers = { authorization: '', 'X-Kind': 'a' };
    await proxy.call(get('/x?y=1', { method: 'POST', headers, body: 'text' }));
    expect(await received()).toMatchObject([
      { method: 'POST', url: '/x?y=1', body: 'text', headers: { authorization: 'Bearer token-1', 'x-kind': 'a' } },
    ]);
  });

  it.each([
    ['no address', 'Invalid request URL'],
    ['http://127.0.0.1/', 'Only https requests are permitted'],
    ['https://127.0.0.1/', 'Host not allowed: 127.0.0.1'],
    ['https://api.example:8443/', 'Host not allowed: api.example:8443'],
  ])('goes to the configured host and port alone: %s', async (url, refusal) => {
    expect(await proxy.call({ url, method: 'GET' })).toEqual({ status: 0, headers: {}, body: refusal, ok: false });
    // With a base that is no address no host is allowed, not even the one that was right before.
    session.base = 'nothing';
    expect(await proxy.call(get('/x'))).toMatchObject({
      status: 0,
      body: `Host not allowed: ${services.cloud.servicesHost}`,
    });
    // A refusal that came after the request would already have given the token away.
    expect(await received()).toEqual([]);
  });

  it('follows a redirect on the same host with everything it was sent with', async () => {
    // A 303 commonly turns a POST into a GET without a body. Here the method, the form and the
    // token are kept, and the relative location is resolved against `/a/b` to `/a/next?a=1`.
    await services.answer(answer(303, '', { location: 'next?a=1' }), answer(200, 'there'));
    const form = { isFormData: true, formDataEntries: [{ key: 'method', value: 'flatten' }] };
    expect(await proxy.call(get('/a/b', { method: 'POST', ...form }))).toMatchObject({ body: 'there', ok: true });
    const [first, second] = await received();
    expect(second).toMatchObject({ method: 'POST', url: '/a/next?a=1', headers: { authorization: 'Bearer token-1' } });
    // Only the lengths are compared, so a new boundary of equal length in the second body would do
    // no harm.
    expect(String(second?.body).length).toBe(String(first?.body).length);
  });

  it('is not made by somebody who is signed out', async () => {
    session.token = null;
    const refusal = { status: 401, headers: {}, body: 'Not signed in', ok: false };
    // Both cases have no token and the same 401, so only `failure` tells the caller whether the
    // person has to sign in again or the call can simply be repeated.
    expect(await proxy.call(get('/x'))).toEqual({ ...refusal, failure: 'signed-out' });
    // The session is good, and could only not be renewed.
    vi.spyOn(session, 'isSignedOut').mockReturnValue(false);
    expect(await proxy.call(get('/x'))).toEqual({ ...refusal, failure: 'not-sent' });
    expect(await received()).toEqual([]);
  });

  it('writes no secret and no document into the log', async () => {
    await services.answer(answer(500, 'secret of a document'));
    await proxy.call(get('/x?token=abc'));
    // The value in the query is blanked and the body of the answer is left out; address, method
    // and status remain to find the cause.
    expect(logged('error')).toEqual([
      ['API call returned non-OK status', { url: `${origin}/x?token=[REDACTED]`, method: 'GET', status: 500 }],
    ]);
  });
});

describe('a refused token', () => {
  // The service accepts one token and answers 401 to all others, so the test decides how many
  // renewals it takes.
  const onlyAccept = (token: string) =>
    services.answer((response, { headers }) =>
      response.writeHead(headers.authorization === `Bearer ${token}` ? 200 : 401).end(),
    );

  it('is renewed once, for all calls that it was refused to', async () => {
    await onlyAccept('token-2');
    // All three calls go out with the first token and are refused, but they have to share one
    // renewal.
    const answers = await Promise.all([1, 2, 3].map((n) => proxy.call(get(`/${n}`))));
    expect(answers.map(({ status }) => status)).toEqual([200, 200, 200]);
    expect(session.refreshes).toBe(1);
    expect(events()).toEqual([]);
  });

  it('is sent no second time when there is no other', async () => {
    await onlyAccept('token-2');
    // The renewal brings either the very token that was refused or none at all. In both cases
    // sending again would be pointless, and the 401 is handed on.
    for (const renewed of ['token-1', null]) {
      Object.assign(session, { token: 'token-1', renewed });
      const failure = renewed === null ? { failure: 'signed-out' } : {};
      expect(await proxy.call(get('/x'))).toMatchObject({ status: 401, ok: false, ...failure });
    }
    // The person's account is not to blame, nor the session: the network fails just now.
    Object.assign(session, { token: 'token-1', isSignedOut: () => false });
    expect(await proxy.call(get('/x'))).toMatchObject({ status: 401, failure: 'not-sent' });
    // Three calls with one request each, so none was repeated.
    expect(await received()).toHaveLength(3);
  });

  it('starts a pause when the new one is refused as well', async () => {
    await onlyAccept('token-9');
    const exchanges = async (): Promise<number> => {
      await services.cloud.control.forgetRequests();
      // Each renewal would bring a token not seen before, such as `token-1+` after `token-1`, and
      // the service refuses them all. The number of requests thus shows whether a renewal was
      // tried.
      session.renewed = `${session.token ?? ''}+`;
      await proxy.call(get('/x'));
      return (await received()).length;
    };
    // The first call is sent, renewed and sent again, which makes two requests. The second falls
    // into the pause and is sent once, without a renewal.
    expect([await exchanges(), await exchanges()]).toEqual([2, 1]);
    proxy.invalidateToken();
    // Invalidating the token ends the pause, so the same pattern of two and one begins again. The
    // last number shows that the session was told once.
    expect([await exchanges(), await exchanges(), session.invalidated]).toEqual([2, 1, 1]);

    const now = performance.now();
    // Moves the monotonic clock just past 30 seconds, after which a renewal is tried again.
    vi.spyOn(performance, 'now').mockReturnValue(now + 30_001);
    expect(await exchanges()).toBe(2);
  });
});

describe('an upload', () => {
  const upload = (...formDataEntries: NonNullable<ApiCallRequest['formDataEntries']>) =>
    proxy.call(
      get('/conversions', { method: 'POST', isFormData: true, formDataEntries, headers: { Authorization: '' } }),
    );

  it('sends fields, bytes and files in their order', async () => {
    // Curly quotes and the umlaut go into the file name as they are. The plain quote and the line
    // break in the third entry are escaped as `%22` and `%0A`, since they would otherwise end the
    // name or the header.
    const path = inFolder('Rechnung “März”.pdf');
    writeFileSync(path, 'content');
    writeFileSync(inFolder('empty'), '');
    // A file can come from a path or as bytes, and its name is taken from the path or from
    // `value`. An entry marked as a file that has neither is sent as a plain field.
    await upload(
      { key: 'method', value: 'to-pdf' },
      { key: 'file', value: '', isFile: true, filePath: path, contentType: 'application/pdf' },
      { key: 'b', value: 'a"b\n.bin', isFile: true, fileBytes: [65, 66] },
      { key: 'c', value: '', isFile: true, filePath: inFolder('empty') },
      { key: 'd', value: 'plain', isFile: true },
    );
    const { headers, body: sent } = (await received())[0]!;
    const body = String(sent);
    const boundary = /boundary=(.*)/.exec(headers['content-type'] ?? '')?.[1] ?? '?';
    expect(headers).toMatchObject({
      authorization: 'Bearer token-1',
      'content-length': String(Buffer.byteLength(body)),
    });
    // A part without a type has no `Content-Type` line at all, but the empty line before its
    // content must remain.
    const part = (disposition: string, content: string, type = '') =>
      `--${boundary}\r\nContent-Disposition: form-data; ${disposition}\r\n${type && `Content-Type: ${type}\r\n`}\r\n${content}\r\n`;
    expect(body).toBe(
      part('name="method"', 'to-pdf') +
        part('name="file"; filename="Rechnung “März”.pdf"', 'content', 'application/pdf') +
        part('name="b"; filename="a%22b%0A.bin"', 'AB', 'application/octet-stream') +
        part('name="c"; filename="empty"', '', 'application/octet-stream') +
        part('name="d"', 'plain') +
        `--${boundary}--\r\n`,
    );
  });

  it('is refused before anything is sent when a file is too large, missing or out of bounds', async () => {
    const large = inFolder('scan.pdf');
    const limit = inFolder('limit.pdf');
    writeFileSync(large, '');
    writeFileSync(limit, '');
    // Lengthens an empty file to its size without writing the content. The limit is 100 ×
    // 1,048,576 = 104,857,600 bytes, so this one is a single byte too large, and the message
    // rounds it up to 101 MB.
    truncateSync(large, 104_857_601);
    truncateSync(limit, 104_857_600);
    const file = (filePath: string) => upload({ key: 'file', value: '', isFile: true, filePath });
    await expect(file(large)).rejects.toMatchObject({
      code: 'file-too-large',
      message: '“scan.pdf” is 101 MB — too large to upload (the limit is 100 MB).',
    });
    // None of these may pass for a lost connection.
    symlinkSync('loop.pdf', inFolder('loop.pdf'));
    // A link that leads to itself and a path outside the guard's bounds both count as unreadable;
    // a missing file keeps the system's own code.
    for (const [path, code] of [
      [inFolder('missing.pdf'), 'ENOENT'],
      [inFolder('loop.pdf'), 'unreadable'],
      ['/etc/hosts', 'unreadable'],
    ] as const) {
      await expect(file(path)).rejects.toMatchObject({ code });
    }
    expect(await received()).toEqual([]);
    const failure = { name: 'ApiCallFailed', http_status: 0, had_http_status: false, operation: 'submit' };
    // The file that is too large and the three in the loop are tracked once each, although nothing
    // was sent.
    expect(events()).toEqual(Array(4).fill(failure));

    // A file of exactly the limit passes. The body is longer than the file, since the form's own
    // lines come on top.
    expect(await file(limit)).toMatchObject({ ok: true });
    expect(String((await received())[0]?.body).length).toBeGreaterThan(104_857_600);
  });

  it('says whether the service can have begun when the connection fails, since that could be paid for twice', async () => {
    const large = inFolder('large.pdf');
    // Large enough that much of the body is still unsent when the service cuts the connection at
    // the first piece.
    writeFileSync(large, randomBytes(40_000_000));
    const file = { key: 'file', value: '', isFile: true, filePath: large };
    await services.answer((_, request) => request.once('data', () => request.destroy()));
    await expect(upload(file)).rejects.toMatchObject({ code: 'not-sent' });
    // Here the service has read the whole body before it hangs up. It may have begun to work, so
    // the failure must not claim that nothing was sent.
    await services.answer((response, request) => request.resume().once('end', () => response.destroy()));
    await expect(upload(file)).rejects.toMatchObject({ code: 'no-connection' });
    // The service neither reads nor answers, so the upload comes to a standstill with part of the
    // file unsent when the time is up.
    await services.answer(() => undefined);
    const stuck = get('/x', { method: 'POST', isFormData: true, formDataEntries: [file], timeoutMs: 300 });
    expect(await proxy.call(stuck)).toMatchObject({
      status: 0,
      body: 'Request timed out after 300ms',
      failure: 'not-sent',
    });
    origin = 'https://127.0.0.1:1';
    // The base has to move along with the origin, or the call would be refused for its host before
    // any connection is tried.
    session.base = origin;
    await expect(upload({ key: 'method', value: 'flatten' })).rejects.toMatchObject({ code: 'not-sent' });
  });

  it.each([
    ['somebody cuts off', (path: string) => truncateSync(path, 10)],
    ['somebody is still copying', (path: string) => appendFileSync(path, 'more')],
  ])('never passes off as the whole a part of a file that %s', async (_, change) => {
    const path = inFolder('changing.pdf');
    // The size leaves time for the change: the file is altered when the request arrives, while the
    // rest is still being read.
    writeFileSync(path, randomBytes(40_000_000));
    let arrived = '';
    await services.answer(async (_, request) => {
      change(path);
      // An upload that is broken off makes reading fail on the service's side. Had the proxy ended
      // the body properly, the service would take the part for the whole document.
      arrived = await text(request).catch(() => '(cut off)');
    });
    const sent = upload({ key: 'file', value: '', isFile: true, filePath: path });
    await expect(sent).rejects.toMatchObject({ code: 'EBUSY' });
    await vi.waitFor(() => expect(arrived).toBe('(cut off)'));
  });
});

describe('a download', () => {
  // Hides the global `fetch` inside this block. The target lies in a folder that does not exist
  // yet, so the proxy has to create it.
  const fetch = (url: string, more: Partial<ApiCallRequest> = {}) =>
    proxy.call(get(url, { skipAuth: true, expectBinary: true, downloadToFilePath: inFolder('new/a.pdf'), ...more }));
  const files = () => (existsSync(inFolder('new')) ? readdirSync(inFolder('new')) : []);

  it('fills a new file with exactly the bytes of the answer, and carries no token', async () => {
    const bytes = randomBytes(3_000_000);
    await services.answer((response) => response.writeHead(200, { 'x-a': 'b' }).end(bytes));
    // The bytes go to the file, so the body of the answer stays empty.
    expect(await fetch('/a')).toMatchObject({ status: 200, headers: { 'x-a': 'b' }, body: '', ok: true });
    const hash = (data: Buffer) => createHash('sha256').update(data).digest('hex');
    expect(hash(readFileSync(inFolder('new/a.pdf')))).toBe(hash(bytes));
    // Nothing else lies in the folder, so no partial file under another name was left behind.
    expect(files()).toEqual(['a.pdf']);
    expect((await received())[0]?.headers).not.toHaveProperty('authorization');
  });

  it('takes nothing along to a stranger', async () => {
    writeFileSync(inFolder('a.pdf'), 'document');
    const file = { key: 'file', value: '', isFile: true, filePath: inFolder('a.pdf') };
    // A download carries no token and may go to any public host. A method other than GET, a body
    // or a form is therefore refused, the file on disk included.
    const attempts = [{ method: 'POST' }, { body: 'text' }, { isFormData: true, formDataEntries: [file] }];
    for (const more of attempts) expect(await fetch('/a', more)).toMatchObject({ status: 0, ok: false });
    expect(await received()).toEqual([]);
    await services.answer(answer(200, 'bytes'));
    // Headers of the page do not stop the download, they are left out of it.
    await fetch('/a', { headers: { 'x-smuggled': 'text' } });
    expect((await received())[0]?.headers).not.toHaveProperty('x-smuggled');
  });

  it('is the only answer that may be long', async () => {
    const megabytes = function* (): Generator<Buffer> {
      for (;;) yield Buffer.alloc(1024 * 1024, ' ');
    };
    const endless = (status: number) => (response: ServerResponse) =>
      void Readable.from(megabytes()).pipe(response.writeHead(status));
    await services.answer(endless(200), endless(500), endless(500));
    // A good answer that is too long is refused as a whole, since a shortened one could pass for
    // the result.
    await expect(proxy.call(get('/a'))).rejects.toMatchObject({ code: 'result-too-large' });
    for (const call of [proxy.call(get('/a')), fetch('/a')]) {
      // Errors are cut instead, to 1,048,576 characters, because their beginning is enough to
      // report them. This holds for a failed download as well.
      expect((await call).body).toHaveLength(1024 * 1024);
    }
  });

  // The name of an encoding counts regardless of case. A list names the encodings in the order
  // they were applied, so `deflate, gzip` is unpacked from gzip first.
  it.each<[string, (data: Buffer) => Buffer]>([
    ['gzip', gzipSync],
    ['BR', brotliCompressSync],
    ['deflate, gzip', (data) => gzipSync(deflateSync(data))],
  ])('unpacks what a server has packed unasked: %s', async (encoding, pack) => {
    const packed = pack(Buffer.from('a document'));
    const head = { 'content-encoding': encoding };
    // One answer for each call below, in order: a plain call, a download, a download whose packed
    // data lacks its last four bytes, and an answer that names an encoding but has no body.
    await services.answer(
      (response) => response.writeHead(200, head).end(packed),
      (response) => response.writeHead(200, head).end(packed),
      (response) => response.writeHead(200, head).end(packed.subarray(0, -4)),
      (response) => response.writeHead(200, { ...head, 'content-length': 0 }).end(),
    );
    expect(await proxy.call(get('/a'))).toMatchObject({ ok: true, body: 'a document' });
    expect(await fetch('/a')).toMatchObject({ ok: true });
    expect(readFileSync(inFolder('new/a.pdf'), 'utf8')).toBe('a document');
    // Most of the content could be unpacked here, yet the missing end has to count as a failure,
    // and `b.pdf` must not remain.
    await expect(fetch('/a', { downloadToFilePath: inFolder('new/b.pdf') })).rejects.toThrow();
    expect(await proxy.call(get('/a'))).toMatchObject({ ok: true, body: '' });
    expect(files()).toEqual(['a.pdf']);
  });

  it('reaches any public host, at the address that was found public', async () => {
    const reached = publish(services.cloud);
    await services.answer(answer(302, '', { location: 'https://cdn.example/b' }), answer(200, 'bytes'));
    expect(await fetch('https://files.example/a')).toMatchObject({ ok: true });
    // The host header keeps the name although the connection is made to an address. Unlike a call
    // with the token, a download may follow a redirect to another host.
    expect((await received()).map(({ headers, url }) => `${headers['host'] ?? ''}${url}`)).toEqual([
      'files.example/a',
      'cdn.example/b',
    ]);
    // The connection has to use the address that was checked. A second lookup could give another
    // one, perhaps a private one.
    expect(reached).toEqual({ 'files.example': ['93.184.216.34'], 'cdn.example': ['93.184.216.34'] });
  });

  // In a hotel's network, every name may lead to its own page; a redirect that arrives is the service's.
  it.each([
    ['http://files.example/', 'Only https requests are permitted', undefined, undefined],
    ['https://127.0.0.1/', 'Blocked host: 127.0.0.1 is a private or reserved address', undefined, undefined],
    [
      'https://private.example/',
      'Blocked host: private.example resolves to a private or reserved address',
      'no-connection',
      undefined,
    ],
    ['https://nowhere.example/', 'Could not resolve host: nowhere.example', 'no-connection', 'no-connection'],
  ])('is refused from %s, asked for or redirected to', async (url, body, failure, failureOfRedirect) => {
    const refused = { status: 0, headers: {}, body, ok: false };
    // An undefined `failure` equals a missing one in `toEqual`, so those rows expect an answer
    // without any.
    expect(await fetch(url)).toEqual({ ...refused, failure });
    await services.answer(answer(302, '', { location: url }));
    expect(await fetch('/a')).toEqual({ ...refused, failure: failureOfRedirect });
    // The only request is the one for `/a` that was answered with the redirect. The refused
    // address itself was not contacted, whether asked for or redirected to.
    expect(await received()).toHaveLength(1);
    expect(files()).toEqual([]);
  });

  // Success takes more than a status in the 200s: 202 and 206 fail, and so does a 200 without
  // content. The 206 begins like a PDF and is still only a part of one.
  it.each<[string, Answer[], object | string]>([
    ['an error', [answer(404, 'gone')], { status: 404, body: 'gone', ok: false }],
    ['an answer without a result', [answer(202, 'later')], { status: 202, body: 'later', ok: false }],
    ['an empty answer', [answer(200)], { status: 200, body: '', ok: false }],
    ['a part of the answer', [answer(206, '%PDF-1.7 and a half')], { status: 206, ok: false }],
    ['endless redirects', [answer(302, '', { location: '/a' })], { status: 0, body: 'Too many redirects (max 3)' }],
    ['a cut', [(response) => response.writeHead(200).write('half', () => response.destroy())], 'other side closed'],
    ['a page in its place', [answer(200, PAGE, { 'content-type': 'text/html' })], 'A web page came'],
    [
      'a length that is too large',
      [(response) => response.writeHead(200, { 'content-length': 9, connection: 'close' }).end('short')],
      'length does not match',
    ],
  ])('leaves no file after %s', async (_, answers, end) => {
    await services.answer(...answers);
    const call = fetch('/a', { downloadKind: 'pdf' });
    if (typeof end === 'string') await expect(call).rejects.toThrow(end);
    else expect(await call).toMatchObject(end);
    expect(files()).toEqual([]);
    expect(events()).toMatchObject([{ name: 'ApiCallFailed', operation: 'download' }]);
  });

  // A PDF may have some text before its mark, as in the second row, but not when that text is a
  // web page or JSON that merely mentions the mark. A kind without a mark, such as `txt`, accepts
  // any content.
  it.each([
    ['pdf', '%PDF-1.7\n…', true],
    ['pdf', 'Scanned by Me\n%PDF-1.4\n…', true],
    ['pdf', '<!doctype html><title>Blocked: letter.pdf</title>%PDF-', false],
    ['pdf', '\n{"error":"%PDF- expected"}', false],
    ['pdf', 'Please sign in to this network', false],
    ['docx', 'PK\x03\x04…', true],
    ['docx', '%PDF-1.7', false],
    ['png', 'GIF89a', false],
    ['jpeg', '<svg/>', false],
    ['txt', 'any text', true],
  ])('keeps a %s only if it begins like one: %j', async (downloadKind, content, ok) => {
    // Sends three characters first, so `%PDF-` arrives split as `%PD` and `F-`. The check has to
    // gather enough bytes before it decides.
    await services.answer((response) => response.write(content.slice(0, 3), () => response.end(content.slice(3))));
    expect(await fetch('/a', { downloadKind })).toMatchObject({ status: 200, body: '', ok });
    expect(files()).toEqual(ok ? ['a.pdf'] : []);
  });

  it('never touches a file that is there, not even one that came meanwhile', async () => {
    const target = inFolder('a.pdf');
    await services.answer(
      (response) => {
        // The file appears while the answer is under way, after any check made before the request.
        // Only a last step that refuses to overwrite protects it.
        writeFileSync(target, 'precious');
        response.end('new');
      },
      (response) => response.writeHead(200).write('half', () => response.destroy()),
    );
    await expect(fetch('/a', { downloadToFilePath: target })).rejects.toThrow('Destination already exists');
    // Now the download itself fails, and its cleanup may remove only what it made, not the file at
    // the target.
    await expect(fetch('/a', { downloadToFilePath: target })).rejects.toThrow('other side closed');
    expect([readFileSync(target, 'utf8'), readdirSync(inFolder())]).toEqual(['precious', ['a.pdf']]);
  });

  it('lets go of the connection when the file can not be made', async () => {
    // A plain file takes the name of the folder that the download needs, so creating the target
    // fails with `ENOTDIR`.
    writeFileSync(inFolder('new'), '');
    const left = vi.fn<() => void>();
    // The service would leave this answer open, so a close event shows that the proxy has let go
    // of the connection.
    await services.answer((response) => halfAnAnswer(response.on('close', left)));
    await expect(fetch('/a')).rejects.toMatchObject({
      code: 'no-room-to-work',
      message: expect.stringContaining('ENOTDIR'),
    });
    await vi.waitFor(() => expect(left).toHaveBeenCalled());
  });

  it('asks the guard about its target before anything is sent', async () => {
    // The guard's refusal must come before the request, as the second check shows.
    await expect(fetch('/a', { downloadToFilePath: '/etc/a.pdf' })).rejects.toThrow('File path not allowed');
    expect(await received()).toEqual([]);
  });

  it('ends beyond 500 MB', async () => {
    // The same buffer of one megabyte is used 501 times, so the stream exceeds the limit with its
    // last piece without taking up that much memory.
    const body = Readable.from(Array<Buffer>(501).fill(Buffer.alloc(1024 * 1024)));
    const download = streamResponseToFile(body, inFolder('a.pdf'), new AbortController().signal);
    await expect(download).rejects.toThrow('Download exceeds the 500 MB limit');
    expect(files()).toEqual([]);
  });
});

describe('the connection check', () => {
  // A null stands for success. The second row needs two answers, because the check renews a
  // refused token just as other calls do.
  it.each<[string, Answer[], string | null]>([
    ['200', [answer(200)], null],
    ['a token that had to be renewed', [answer(401), answer(200)], null],
    ['401', [answer(401)], 'Signed in, but this account is not authorized for the Ostrel API.'],
    ['403', [answer(403)], 'Signed in, but this account is not authorized for the Ostrel API.'],
    ['500', [answer(500)], 'Connection check failed (HTTP 500)'],
    ['endless redirects', [answer(302, '', { location: '/a' })], 'Too many redirects (max 3)'],
  ])('reads %s', async (_, answers, error) => {
    await services.answer(...answers);
    expect(await proxy.verifyConnection()).toEqual({
      success: error === null,
      answered: error !== 'Too many redirects (max 3)',
      error,
    });
    expect((await received())[0]).toMatchObject({ url: '/health', headers: { accept: 'application/json' } });
    // A failed check is reported to its caller and is not tracked as a failed call.
    expect(events()).toEqual([]);
  });

  it('says what is missing', async () => {
    const errors = [];
    for (const base of ['', 'nothing', 'http://127.0.0.1']) {
      session.base = base;
      errors.push((await proxy.verifyConnection()).error);
    }
    // The base is still the last invalid one of the loop, yet the error speaks of the sign-in, so
    // the session is looked at before the address.
    session.token = null;
    errors.push((await proxy.verifyConnection()).error);
    // The session only waits for the network.
    vi.spyOn(session, 'isSignedOut').mockReturnValue(false);
    errors.push((await proxy.verifyConnection()).error);
    expect(errors).toEqual([
      'No API URL is configured.',
      'API URL is not valid.',
      'API URL is not valid.',
      'Not signed in.',
      'Connection check failed.',
    ]);
    // A certificate of the local services' own authority counts only for their host, not for others.
    const stranger = new ApiProxy(
      new Session(origin),
      { allows: async () => true, covers: async () => true },
      { localServices: null },
    );
    // Failures of the connection itself reject, unlike the cases above, which come back as a
    // result with an error text.
    await expect(stranger.verifyConnection()).rejects.toThrow('unable to verify the first certificate');
    const nobody = new ApiProxy(new Session('https://127.0.0.1:1'), {
      allows: async () => true,
      covers: async () => true,
    });
    await expect(nobody.verifyConnection()).rejects.toThrow('ECONNREFUSED');
  });
});
