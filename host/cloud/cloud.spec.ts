/*
 * Runs the proxy, the sign-in and the assistant's client against a cloud that the tests control
 * through `cloud.control`. Before each test a refresh token is stored, the services are built on
 * top of it and a three-page document is written to a temporary folder. The tests then make the
 * cloud misbehave, send a request through `ApiProxy` or `LlmClient`, and check the answer, the
 * files left on disk or the requests that the cloud recorded. The last test stands apart and
 * measures memory and waiting times during large transfers.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import type { ApiCallResponse } from '@orvend/bridge-contract';
import { PDFDocument } from '@cantoo/pdf-lib';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { transferDocuments } from '../../e2e/stress/cloud-memory';
import type { Cloud, Misbehaviour } from '../../platform/cloud';
import { useCloud } from '../../platform/cloud/testing/use-cloud';
import { AuthManager } from '../auth';
import { OpenIdModule } from '../auth/oidc-module';
import { logger } from '../tools/logger';
import { SecretStore } from '../secrets/secret-store';
import { FakeKeyStore } from '../testing/fake-key-store';
import { useTempFolder } from '../testing/temp-folder';
import { ApiProxy } from './api-proxy';
import { LlmClient } from './llm-client';
import { OstrelProvider } from './ostrel-provider';

const REFRESH_TOKEN_KEY = 'dkynr-falkfbd-wvzug';
const inFolder = useTempFolder();

describe('the road to the cloud', () => {
  let cloud: Cloud;
  let auth: AuthManager;
  let proxy: ApiProxy;
  let provider: OstrelProvider;

  const services = useCloud();
  beforeEach(async () => {
    cloud = services.cloud;
    const { refreshToken } = await cloud.control.tokensFor({ name: 'Ada', email: 'ada@example.com' });
    const secrets = new SecretStore(inFolder('secrets'), new FakeKeyStore());
    // Has to be stored before `auth.initialize()` below, since no test signs in by itself.
    await secrets.set(REFRESH_TOKEN_KEY, refreshToken);
    // Answers with the API address whichever setting is asked for.
    const settings = { get: () => cloud.apiBaseUrl };
    const oidcModule = new OpenIdModule(cloud.issuer, cloud.clientId, cloud.issuer);
    auth = new AuthManager(secrets, settings, { oidcModule, openExternal: async () => undefined });
    await auth.initialize();
    const { localServices } = services;
    // Limits uploads and downloads to the temporary folder, so a test that reads or writes
    // elsewhere is refused.
    const allows = async (path: unknown): Promise<boolean> => String(path).startsWith(inFolder());
    proxy = new ApiProxy(auth, { allows, covers: allows }, { localServices });
    provider = new OstrelProvider('1.0.0', auth, { localServices });
    // Keeps the failures that the tests provoke out of the output; `restoreAllMocks` undoes it
    // after each test.
    for (const level of ['warn', 'error'] as const) vi.spyOn(logger, level).mockReturnValue();

    const document = await PDFDocument.create();
    // Each page has its own width, which tells after a deletion which pages are left.
    for (const width of [100, 200, 300]) document.addPage([width, 500]);
    writeFileSync(inFolder('Übung “1”.pdf'), await document.save());
  });
  afterEach(() => {
    auth.dispose();
    vi.restoreAllMocks();
  });

  const step = {
    url: '',
    method: 'POST',
    headers: { Authorization: '' },
    isFormData: true,
    requestId: 'async-1',
  };
  /** Deletes the second page of a document, with the same request as a workflow's run. */
  const deletePage = (kind: 'call' | 'callAsync', onProgress?: (progress: number) => void): Promise<ApiCallResponse> =>
    proxy[kind](
      {
        ...step,
        url: `${cloud.apiBaseUrl}/transformations`,
        formDataEntries: [
          { key: 'method', value: 'delete-pages' },
          { key: 'params', value: '{"pageIndices":[1]}' },
          { key: 'file', value: '', isFile: true, filePath: inFolder('Übung “1”.pdf') },
        ],
      },
      onProgress,
    );
  // Takes the address of the result from the JSON body of a successful answer, so it can't be used
  // on a failed one. The download goes to `path`, and the body of its answer stays empty.
  const fetchResult = (answer: ApiCallResponse, path = inFolder('results/1.pdf')): Promise<ApiCallResponse> => {
    const { result } = JSON.parse(answer.body) as { result: { file: { URL: string } } };
    const request = { url: result.file.URL, method: 'GET', skipAuth: true, expectBinary: true };
    return proxy.call({ ...request, downloadToFilePath: path });
  };

  it.each(['call', 'callAsync'] as const)('brings a document there and its result back (%s)', async (kind) => {
    expect(await proxy.verifyConnection()).toEqual({ success: true, answered: true, error: null });
    // The job lasts a while, so that `callAsync` has something to wait for before its result is
    // there.
    await cloud.control.misbehave('documents.submit', { kind: 'job', takesMs: 400 });
    const progress: number[] = [];
    const answer = await deletePage(kind, (value) => progress.push(value));
    expect(answer).toMatchObject({ status: 200, ok: true });
    expect(await fetchResult(answer)).toMatchObject({ ok: true, body: '' });
    const pages = (await PDFDocument.load(readFileSync(inFolder('results/1.pdf')))).getPages();
    // Widths 100, 200 and 300 without index 1 leave 100 and 300, in their old order.
    expect(pages.map((page) => page.getWidth())).toEqual([100, 300]);
    // `at(-1)` of an empty list is undefined, so for `call` this proves that no progress was
    // reported at all; for `callAsync` the last report must be 1.
    expect(progress.at(-1)).toBe(kind === 'callAsync' ? 1 : undefined);
  });

  // `toMatchObject` compares only the fields given here. A failed job still has status 200, so
  // callers must go by `ok` and not by the status.
  it.each<[string, Misbehaviour, object]>([
    [
      'fails',
      { kind: 'job', outcome: 'failed' },
      { status: 200, ok: false, body: expect.stringContaining('JobFailed') },
    ],
    ['ends without a word', { kind: 'job', end: 'bare-redirect' }, { status: 200, ok: true }],
    ['points elsewhere', { kind: 'job', statusLocation: 'https://a.example' }, { body: 'Invalid job status URL' }],
    ['hides its result', { kind: 'job', resultLocation: 'https://a.example' }, { body: 'Invalid job result URL' }],
  ])('knows how a job ended that %s', async (_, behaviour, end) => {
    await cloud.control.misbehave('documents.submit', behaviour);
    expect(await deletePage('callAsync')).toMatchObject(end);
  });

  it('renews an expired token once for everybody', async () => {
    await cloud.control.expireAccessTokens();
    // Drops what was recorded during the setup, so that the count below covers only the renewal.
    await cloud.control.forgetRequests();
    // All three start with the same expired token. One token request for three good answers means
    // that the calls share a renewal instead of each making their own.
    const answers = await Promise.all([deletePage('call'), deletePage('callAsync'), deletePage('call')]);
    expect(answers.map(({ ok }) => ok)).toEqual([true, true, true]);
    expect(await cloud.control.requests('identity.token')).toHaveLength(1);
  });

  it('outlives a poll that breaks off, and leaves nothing of a broken download', async () => {
    // Only one poll is cut off. `pollFetch` turns the thrown error into an answer, which lets the
    // polling go on to the next attempt.
    await cloud.control.misbehave('documents.poll', { kind: 'hang-up' }, { times: 1 });
    const answer = await deletePage('callAsync');
    expect(answer.ok).toBe(true);

    await cloud.control.misbehave('documents.download', { kind: 'cut', afterBytes: 100 }, { times: 1 });
    // A broken download rejects, unlike a broken poll. Nothing may exist at the target path
    // afterwards, and the second try below uses that same path again.
    await expect(fetchResult(answer)).rejects.toThrow();
    expect(existsSync(inFolder('results/1.pdf'))).toBe(false);
    expect(await fetchResult(answer)).toMatchObject({ ok: true });
  });

  it('carries a conversation with the assistant', async () => {
    const llm = new LlmClient(provider);
    const request = {
      requestId: 'r1',
      currentWorkflow: { name: '', description: '', steps: [], validationIssues: [] },
      executionMode: 'hybrid' as const,
      messages: [{ role: 'user' as const, content: 'Hello' }],
    };
    expect(await llm.testConnection()).toEqual({ ok: true });
    const stop = { type: 'message-stop', stopReason: 'end_turn', content: [{ type: 'text', text: 'Hi' }] };
    const lines = [{ type: 'message-start' }, { type: 'text-delta', index: 0, delta: 'Hi' }, stop];
    // The first script serves the complete conversation; the pause in the second keeps its answer
    // open long enough to be cancelled.
    await cloud.control.scriptAssistant([{ lines }, { lines, pauseMs: 5000 }]);
    const emit = vi.fn();
    expect(await llm.stream(request, emit)).toEqual({ ok: true, content: stop.content, stopReason: 'end_turn' });
    // Of the three lines only the delta reaches `emit`, with the request's id added; the start and
    // the stop show up at most in the returned result.
    expect(emit.mock.calls).toEqual([[{ requestId: 'r1', type: 'text_delta', text: 'Hi' }]]);

    const stopped = llm.stream(request, emit);
    // Waits until the cloud has the second request, because cancelling earlier would test a
    // request that was never sent.
    await vi.waitFor(async () => expect(await cloud.control.requests('assistant.messages')).toHaveLength(2));
    llm.cancel('r1');
    expect(await stopped).toMatchObject({ error: { type: 'cancelled' } });
  });
});

it('carries large documents in little memory, without holding up anything else', async () => {
  const { grownMegabytes, waits } = await transferDocuments(40);
  // Clearly less than the three documents, however late the memory is tidied up.
  expect(grownMegabytes).toBeLessThan(100);
  // Compared with all of the time, which is longer on a busy machine too; the median, since single requests come late.
  const total = waits.reduce((sum, wait) => sum + wait);
  // With equal waits this holds only for more than 50 of them: 51 waits of 2 ms make 102 in total,
  // and 102 / 50 = 2.04 is just above 2.
  expect(waits[Math.floor(waits.length / 2)]).toBeLessThan(total / 50);
});
