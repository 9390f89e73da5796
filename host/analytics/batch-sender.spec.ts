/*
 * Posts batches through the sender to the test cloud, then reads over the cloud's control what
 * arrived there. Before each test the recorded requests are forgotten and a new sender is built
 * from the cloud's host, issuer and certificate authority. A misbehaviour has to be set up before
 * the send that should meet it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { useCloud } from '../../platform/cloud/testing/use-cloud';
import { batchSender } from './batch-sender';
import type { BatchSender } from './batch-sender';
import { record } from './testing/records';

/**
 * The é takes two bytes in UTF-8, so a body measured in characters would not arrive whole.
 */
const { source, event } = record('c0edabd3-6191-4506-8932-d09d3f4190e1', {}, { eventContext: '{"text":"é"}' });
const batch = { source, events: [{ ...event, sessionId: event.eventId }] };

describe('a batch', () => {
  const services = useCloud();
  let cloud: typeof services.cloud;
  let send: BatchSender;
  beforeEach(async () => {
    ({ cloud } = services);
    await cloud.control.forgetRequests();
    const { servicesHost: host, issuer: identityOrigin, certificateAuthority } = cloud;
    send = batchSender(cloud.usageEventsUrl, { host, identityOrigin, certificateAuthority });
  });
  afterEach(() => void vi.restoreAllMocks());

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
    // With times: 1 only the first post is redirected. The second reaches the ingress, so the 202
    // comes with one more stored batch.
    for (const status of [302, 307]) {
      const headers = { location: cloud.usageEventsUrl };
      await cloud.control.misbehave('usage-events.batch', { kind: 'answer', status, headers }, { times: 1 });
      const before = (await cloud.control.usageBatches()).length;
      expect(await send(batch)).toBe(202);
      expect(await cloud.control.usageBatches()).toHaveLength(before + 1);
    }
    // Without a limit each post is redirected: after the first one and five hops the sender gives
    // up and answers the last status.
    await cloud.control.misbehave('usage-events.batch', {
      kind: 'answer',
      status: 302,
      headers: { location: cloud.usageEventsUrl },
    });
    expect(await send(batch)).toBe(302);
  });

  it('fails when nobody answers in time, or nobody trustworthy', async () => {
    const limit = vi.spyOn(AbortSignal, 'timeout');
    // Null, unlike undefined, doesn't bring in the default local services, so the cloud's own
    // authority is unknown to the connection.
    await expect(batchSender(cloud.usageEventsUrl, null)(batch)).rejects.toThrow('certificate');
    expect(limit).toHaveBeenCalledExactlyOnceWith(10_000);
    // Made after the count above, as this call goes through the spy too.
    const soon = AbortSignal.timeout(100);
    limit.mockReturnValue(soon);
    await cloud.control.misbehave('usage-events.batch', { kind: 'silence' });
    await expect(send(batch)).rejects.toThrow('timeout');
  });
});
