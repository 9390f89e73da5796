import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startCloud } from '../../platform/cloud';
import type { Cloud } from '../../platform/cloud';
import { batchSender } from './batch-sender';
import type { BatchSender } from './batch-sender';
import { record } from './testing/records';

const { source, event } = record('c0edabd3-6191-4506-8932-d09d3f4190e1', {}, { eventContext: '{"text":"é"}' });
const batch = { source, events: [{ ...event, sessionId: event.eventId }] };

describe('a batch', () => {
  let cloud: Cloud;
  let send: BatchSender;
  const localServices = () => ({
    host: cloud.servicesHost,
    identityOrigin: cloud.issuer,
    certificateAuthority: cloud.certificateAuthority,
  });

  beforeAll(async () => {
    const dataFolder = await mkdtemp(join(tmpdir(), 'batch-sender-'));
    cloud = await startCloud({ dataFolder, staticFolder: 'static' });
    return async () => {
      await cloud.close();
      await rm(dataFolder, { recursive: true });
    };
  });
  beforeEach(async () => {
    await cloud.control.forgetRequests();
    send = batchSender(cloud.usageEventsUrl, localServices());
  });
  afterEach(async () => {
    vi.restoreAllMocks();
    await cloud.control.behave();
  });

  it('arrives as it is, without a token', async () => {
    expect(await send(batch)).toBe(202);
    expect(await cloud.control.usageBatches()).toEqual([batch]);
    const [request] = await cloud.control.requests();
    expect(Object.keys(request?.headers ?? {}).toSorted()).toEqual([
      'connection',
      'content-length',
      'content-type',
      'host',
    ]);
    expect(request?.headers['content-type']).toBe('application/json');
  });

  it('goes along with a redirect, so that nothing else can answer for it', async () => {
    for (const status of [302, 307]) {
      const headers = { location: cloud.usageEventsUrl };
      await cloud.control.misbehave('usage-events.batch', { kind: 'answer', status, headers }, { times: 1 });
      const before = (await cloud.control.usageBatches()).length;
      expect(await send(batch)).toBe(202);
      expect(await cloud.control.usageBatches()).toHaveLength(before + 1);
    }
    await cloud.control.misbehave('usage-events.batch', {
      kind: 'answer',
      status: 302,
      headers: { location: cloud.usageEventsUrl },
    });
    expect(await send(batch)).toBe(302);
  });

  it('fails when nobody answers in time, or nobody trustworthy', async () => {
    const limit = vi.spyOn(AbortSignal, 'timeout');
    await expect(batchSender(cloud.usageEventsUrl, null)(batch)).rejects.toThrow('certificate');
    expect(limit).toHaveBeenCalledExactlyOnceWith(10_000);
    const soon = AbortSignal.timeout(100);
    limit.mockReturnValue(soon);
    await cloud.control.misbehave('usage-events.batch', { kind: 'silence' });
    await expect(send(batch)).rejects.toThrow('timeout');
  });
});
