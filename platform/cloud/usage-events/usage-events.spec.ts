/*
 * Posts batches to running services and checks the status and what is kept. The tests share one
 * data folder, and the first compares everything stored, so a test that adds accepted batches
 * before it would break it.
 */
import { describe, expect, it } from 'vitest';
import { useCloud } from '../testing/use-cloud';

const ID = 'c0edabd3-6191-4506-8932-d09d3f4190e1';
const EVENT = { eventId: ID, eventName: 'Run', eventState: 1, eventTime: '2026-07-29T10:20:30.004Z', sessionId: ID };
const SOURCE = { environmentName: 'dev', product: 'Orvend', productVersion: '1.2.3', device: ID };

describe('usage events', () => {
  const services = useCloud();

  async function post(body: object): Promise<number> {
    const headers = { 'content-type': 'application/json' };
    const { usageEventsUrl } = services.cloud;
    const answer = await services.send(usageEventsUrl, { method: 'POST', headers, body: JSON.stringify(body) });
    // Reads the rest of the answer away, so that its connection is free again.
    await answer.body.dump();
    return answer.statusCode;
  }

  it('are kept as they came, over a restart too', async () => {
    // This userId is beyond the integers that a number holds exactly; as a text it comes back
    // unchanged.
    const principal = { userId: '-9007199254740993', apiClient: 'client', subjectKind: 'user' };
    // The second batch repeats an event and has an unknown member, "later": both must survive.
    const batches = [
      { source: SOURCE, events: [EVENT] },
      { source: SOURCE, events: [{ ...EVENT, eventContext: '{"a":1}', principal, later: true }, EVENT] },
    ];
    for (const batch of batches) expect(await post(batch)).toBe(202);
    await services.restart();
    expect(await services.cloud.control.usageBatches()).toEqual(batches);
  });

  it.each([
    [{ events: [EVENT] }],
    [{ source: SOURCE, events: [] }],
    [{ source: SOURCE, events: [{ ...EVENT, eventContext: '' }] }],
    [{ source: SOURCE, events: [{ ...EVENT, principal: null }] }],
    [{ source: SOURCE, events: [{ ...EVENT, eventTime: '2026-07-29T10:20:30Z' }] }],
  ])('are refused when malformed: %j', async (batch) => {
    expect(await post(batch)).toBe(400);
  });
});
