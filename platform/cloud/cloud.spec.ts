import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Agent, request } from 'undici';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { connectControl, startCloud } from '.';
import type { Cloud, CloudControl, Misbehaviour } from '.';

describe('local services', () => {
  let dataFolder: string;
  let cloud: Cloud;
  let control: CloudControl;
  let dispatcher: Agent;
  let headers: { authorization: string };

  beforeAll(async () => {
    dataFolder = await mkdtemp(join(tmpdir(), 'cloud-'));
    cloud = await startCloud({ dataFolder, staticFolder: 'static', linkScheme: 'test.scheme', controlRoute: true });
    control = connectControl(cloud.issuer);
    dispatcher = new Agent({ connect: { ca: cloud.certificateAuthority } });
    headers = {
      authorization: `Bearer ${(await control.tokensFor({ name: 'Ada', email: 'a@b.example' })).accessToken}`,
    };
  });

  afterEach(() => control.behave());

  afterAll(async () => {
    await dispatcher.destroy();
    await cloud.close();
    await rm(dataFolder, { recursive: true });
  });

  async function health() {
    const answer = await request(`https://${cloud.servicesHost}/health`, { dispatcher, headers, headersTimeout: 300 });
    return { status: answer.statusCode, headers: answer.headers, text: await answer.body.text() };
  }

  it('serve the redirect page with the scheme of their deployment', async () => {
    const page = await (await fetch(cloud.redirectPage)).text();
    expect(page).toContain('`test.scheme:/callback${query}`');
  });

  it('misbehave as told, for as many requests as told, and log all of them', async () => {
    await control.forgetRequests();
    await control.misbehave('documents.health', { kind: 'answer', status: 503 }, { after: 1, times: 2 });
    const answers = [await health(), await health(), await health(), await health()];
    expect(answers.map(({ status }) => status)).toEqual([200, 503, 503, 200]);
    const log = await control.requests('documents.health');
    expect(log.map(({ status }) => status)).toEqual([200, 503, 503, 200]);
    expect(log[0]).toMatchObject({ method: 'GET', url: '/health', headers });
  });

  it.each<[Misbehaviour, string]>([
    [{ kind: 'silence' }, 'UND_ERR_HEADERS_TIMEOUT'],
    [{ kind: 'hang-up' }, 'UND_ERR_SOCKET'],
    [{ kind: 'cut', afterBytes: 4 }, 'UND_ERR_SOCKET'],
    [
      { kind: 'answer', status: 200, headers: { 'content-length': '99' }, body: 'short' },
      'UND_ERR_RES_CONTENT_LENGTH_MISMATCH',
    ],
  ])('can break an exchange: %j', async (how, code) => {
    await control.misbehave('all', how);
    const failure = await health().catch((error: unknown) => error);
    expect(failure).toMatchObject({ code });
  });

  it('answer late, or with a web page', async () => {
    await control.misbehave('documents.health', { kind: 'delay', ms: 120 }, { times: 1 });
    const start = performance.now();
    expect((await health()).status).toBe(200);
    expect(performance.now() - start).toBeGreaterThan(100);

    const page = { 'content-type': 'text/html' };
    await control.misbehave('documents.health', { kind: 'answer', status: 200, headers: page, body: '<h1>Hotel</h1>' });
    expect(await health()).toMatchObject({ status: 200, headers: page, text: '<h1>Hotel</h1>' });
  });
});
