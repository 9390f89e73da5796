/*
 * Exercises the running local services over real connections and orders faults through the control
 * route, as a separate process would. The tests share one sign-in and one control client, both
 * made in `beforeAll`. Most order a fault first and then send health requests, since a rule
 * affects only requests that arrive after it.
 */
import { chmod, stat } from 'node:fs/promises';
import { beforeAll, describe, expect, it } from 'vitest';
import { connectControl } from '.';
import type { CloudControl, Misbehaviour } from '.';
import { useCloud } from './testing/use-cloud';

describe('local services', () => {
  const services = useCloud({ linkScheme: 'test.scheme', controlRoute: true });
  let control: CloudControl;
  let headers: { authorization: string };
  beforeAll(async () => {
    control = connectControl(services.cloud.issuer);
    headers = await services.signIn();
  });

  async function health(limits: { headersTimeout?: number } = {}) {
    const answer = await services.send('/health', { headers, ...limits });
    return { status: answer.statusCode, headers: answer.headers, text: await answer.body.text() };
  }

  it('serve the redirect page with the scheme of their deployment', async () => {
    const page = await (await fetch(services.cloud.redirectPage)).text();
    // Single quotes keep `${query}` literal: the page's own script fills it in, and only the
    // scheme is replaced on serving.
    expect(page).toContain('`test.scheme:/callback${query}`');
  });

  it('let nobody else into their data, whoever could enter before', async () => {
    await chmod(services.dataFolder, 0o755);
    await services.restart();
    expect((await stat(services.dataFolder)).mode & 0o777).toBe(0o700);
  });

  it('misbehave as told, for as many requests as told, and log all of them', async () => {
    await control.forgetRequests();
    // The first request uses up the pass, the second and third the two strikes, and the fourth
    // finds the rule spent: 200, 503, 503, 200.
    await control.misbehave('documents.health', { kind: 'answer', status: 503 }, { after: 1, times: 2 });
    const answers = [await health(), await health(), await health(), await health()];
    expect(answers.map(({ status }) => status)).toEqual([200, 503, 503, 200]);
    const log = await control.requests('documents.health');
    expect(log.map(({ status }) => status)).toEqual([200, 503, 503, 200]);
    expect(log[0]).toMatchObject({ method: 'GET', url: '/health', headers });
  });

  it.each<[Misbehaviour, string]>([
    [{ kind: 'hang-up' }, 'UND_ERR_SOCKET'],
    [{ kind: 'cut', afterBytes: 4 }, 'UND_ERR_SOCKET'],
    [
      { kind: 'answer', status: 200, headers: { 'content-length': '99' }, body: 'short' },
      'UND_ERR_RES_CONTENT_LENGTH_MISMATCH',
    ],
  ])('can break an exchange: %j', async (how, code) => {
    // `all` doesn't block later control calls, because the control route is handled before the
    // fault rules.
    await control.misbehave('all', how);
    // `health` also reads the body, so a connection that breaks after the headers rejects here
    // too.
    const failure = await health().catch((error: unknown) => error);
    expect(failure).toMatchObject({ code });
  });

  it('can say nothing at all', async () => {
    await control.misbehave('documents.health', { kind: 'silence' });
    await expect(health({ headersTimeout: 300 })).rejects.toMatchObject({ code: 'UND_ERR_HEADERS_TIMEOUT' });
  });

  it('answer late, or with a web page', async () => {
    // Earlier rules win, so without `times: 1` this delay would also take the request meant for
    // the web page below.
    await control.misbehave('documents.health', { kind: 'delay', ms: 120 }, { times: 1 });
    const start = performance.now();
    expect((await health()).status).toBe(200);
    // The bound lies 20 ms under the ordered delay, which leaves room for imprecise timers.
    expect(performance.now() - start).toBeGreaterThan(100);

    const page = { 'content-type': 'text/html' };
    await control.misbehave('documents.health', { kind: 'answer', status: 200, headers: page, body: '<h1>Hotel</h1>' });
    expect(await health()).toMatchObject({ status: 200, headers: page, text: '<h1>Hotel</h1>' });
  });
});
