/*
 * Checks that spooled lines survive a round trip, that an unusable line costs only itself, and
 * which records the caps and the grouping let through. Results are compared as event ids joined by
 * spaces, which shows selection and order at once.
 */
import { describe, expect, it } from 'vitest';
import { applyCaps, groupForSending, parseRecords, serialiseRecord } from './spool-records';
import { record } from './testing/records';

const ids = (records: { event: { eventId: string } }[]) => records.map(({ event }) => event.eventId).join(' ');

describe('spooled lines', () => {
  it('come back equal, with members of a later version', () => {
    const written = { ...record('a', {}, { eventContext: '{"text":"é\\n"}' }), later: true };
    // `z.object` strips unknown members from its output, so these survive only while the parser
    // hands back the value it checked.
    Object.assign(written.event, { later: [1] });
    const line = serialiseRecord(written);
    // The closing line break must be the only one, since `parseRecords` splits there.
    expect(line.indexOf('\n')).toBe(line.length - 1);
    expect(parseRecords(line)).toEqual([written]);
  });

  it.each([
    '',
    '   ',
    'not json',
    '[]',
    'null',
    '{"source":{"environmentName":"dev","productVersion":"1"}}',
    '{"event":{"eventId":"x","eventName":"Run"}}',
    '{"source":{"environmentName":"dev"},"event":{"eventId":"x","eventName":"Run"}}',
    '{"source":{"environmentName":"dev","productVersion":"1"},"event":{"eventName":"Run"}}',
    serialiseRecord(record('torn')).slice(0, 60),
  ])('are skipped when unusable, alone: %j', (line) => {
    expect(ids(parseRecords(`${serialiseRecord(record('a'))}${line}\n${serialiseRecord(record('b'))}`))).toBe('a b');
  });
});

describe('the limits of the spool', () => {
  const now = Date.parse('2026-08-11T12:00:00.000Z');
  const at = (id: string, eventTime: string, eventContext = '') => record(id, {}, { eventTime, eventContext });
  // The bytes of "c" or "e": a limit of twice this is filled exactly by those two, with no room
  // for "b".
  const size = Buffer.byteLength(serialiseRecord(at('a', '2026-08-11T10:00:00.000Z', 'é')));
  const wide = { maxEvents: 1000, maxBytes: 1_000_000, ttlMs: 7 * 86_400_000, now };

  it.each([
    ['age', { ...wide }, 'b c d e', 1, 0],
    ['count', { ...wide, maxEvents: 2 }, 'd e', 1, 2],
    // "d" is too large, yet the smaller and older "c" still fits.
    ['size', { ...wide, maxBytes: 2 * size }, 'c e', 1, 2],
  ])('by %s cost the oldest', (_, caps, kept, droppedExpired, droppedOverflow) => {
    // Oldest first, since `applyCaps` fills up from the end. "c" is exactly seven days old and
    // stays: only a greater age expires.
    const records = [
      at('a', '2026-07-01T00:00:00.000Z', 'é'),
      at('b', 'not a date', 'é'),
      at('c', '2026-08-04T12:00:00.000Z', 'é'),
      at('d', '2026-08-11T10:00:00.000Z', 'é'.repeat(size)),
      at('e', '2026-08-11T10:00:00.000Z', 'é'),
    ];
    const result = applyCaps(records, caps);
    expect([ids(result.kept), result.droppedExpired, result.droppedOverflow]).toEqual([
      kept,
      droppedExpired,
      droppedOverflow,
    ]);
  });
});

it('a batch has one source and keeps the order', () => {
  const records = [
    record('a', { productVersion: '1' }),
    record('b', { productVersion: '2' }),
    record('c', { productVersion: '1' }),
    record('d', { productVersion: '1', device: 'another' }),
    record('e', { productVersion: '1' }),
  ];
  const batches = (size: number) => groupForSending(records, size).map((group) => ids(group.records));
  // "a", "c" and "e" share a source, so "e" goes ahead of "b"; "d" differs from them only in its
  // device.
  expect(batches(2)).toEqual(['a c', 'e', 'b', 'd']);
  // Zero is raised to one, as dividing by it would give an infinite length.
  expect(batches(0)).toEqual(['a', 'c', 'e', 'b', 'd']);
  expect(groupForSending([], 2)).toEqual([]);
});
