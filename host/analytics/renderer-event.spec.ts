/*
 * Feeds the parser messages as the page might send them, first chosen ones and then random ones.
 * The chosen cases fix which messages are taken, which are dropped and how properties are trimmed.
 * The random ones check that whatever is taken keeps to the same limits on names, states, keys and
 * values.
 */
import fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { AnalyticsEventName } from './event-names';
import { parseRendererEvent } from './renderer-event';

/**
 * Undefined both for a dropped event and for one that is left without properties.
 */
const propertiesOf = (properties: unknown) => parseRendererEvent({ name: 'Run', properties })?.properties;

describe('an event of the page', () => {
  // States become their wire numbers. Properties that are empty or no record, like the list in the
  // last case, are left out without costing the event. The strict comparison would also notice a
  // key that is present but undefined.
  it.each([
    [{ name: 'Run' }, { name: 'Run' }],
    [
      { name: 'Run', state: 'requested' },
      { name: 'Run', state: 1 },
    ],
    [
      { name: 'Run', state: 'succeeded', properties: {} },
      { name: 'Run', state: 2 },
    ],
    [
      { name: 'Run', state: 'failed', properties: { ok: 1 } },
      { name: 'Run', state: 3, properties: { ok: 1 } },
    ],
    [
      { name: 'Run', state: 'cancelled', properties: ['a'] },
      { name: 'Run', state: 4 },
    ],
  ])('%j is taken', (message, event) => {
    expect(parseRendererEvent(message)).toStrictEqual(event);
  });

  // The wire number 2 is no substitute for the word, and names that objects inherit, such as
  // "toString", must not pass for known ones.
  it.each([
    ...[undefined, null, 'Run', 7, ['Run'], {}, { name: 7 }, { name: 'run' }, { name: 'toString' }],
    ...['abandoned', 'SUCCEEDED', 'unknown', '', 2, null, {}, ['succeeded'], 'constructor', 'size'].map((state) => ({
      name: 'Run',
      state,
    })),
  ])('%j is dropped', (message) => {
    expect(parseRendererEvent(message)).toBeNull();
  });

  it('keeps only flat values under proper names, on one line and not too long', () => {
    // Each control character turns into one space. A key may have 49 characters, so the one with
    // 50 is dropped.
    const given = {
      outcome: 'a\0b\nc\x7fd',
      long: 'x'.repeat(500),
      none: '',
      zero: 0,
      off: false,
      ...{ badKey: 1, 'bad-key': 1, Bad: 1, '': 1, _a: 1, ['k'.repeat(50)]: 1 },
      ...{ nan: NaN, infinite: -Infinity, nothing: null, record: {}, list: [1], call: () => 1 },
      ['k'.repeat(49)]: 1,
    };
    expect(propertiesOf(given)).toStrictEqual({
      outcome: 'a b c d',
      long: 'x'.repeat(200),
      none: '',
      zero: 0,
      off: false,
      ['k'.repeat(49)]: 1,
    });
    // Only kept properties count towards the 32: "bad" comes first and is refused, yet k0 to k31
    // all get through.
    const many = Object.fromEntries(Array.from({ length: 50 }, (_, index) => [`k${index}`, index]));
    expect(Object.keys(propertiesOf({ bad: null, ...many }) ?? {})).toEqual(Object.keys(many).slice(0, 32));
  });

  it('gets nothing else through, whatever a broken page sends', () => {
    // Keys of up to 51 characters fall on both sides of the limit.
    const key = fc.oneof(fc.stringMatching(/^[a-z][a-z0-9_]{0,50}$/), fc.string(), fc.constant('__proto__'));
    const value = fc.oneof(fc.string({ unit: 'binary', maxLength: 300 }), fc.double(), fc.boolean(), fc.anything());
    const message = fc.record(
      {
        name: fc.oneof(fc.constantFrom(...Object.values(AnalyticsEventName)), fc.anything()),
        state: fc.oneof(fc.constantFrom('requested', 'succeeded', 'failed', 'cancelled'), fc.anything()),
        properties: fc.oneof(fc.dictionary(key, value, { maxKeys: 50 }), fc.anything()),
        other: fc.anything(),
      },
      { requiredKeys: [] },
    );
    // Counts the accepted messages, as the property would also hold if every message were dropped.
    let taken = 0;
    fc.assert(
      fc.property(fc.oneof({ weight: 9, arbitrary: message }, fc.anything()), (sent) => {
        const event = parseRendererEvent(sent);
        if (event === null) return;
        taken++;
        const { name, state, properties, ...rest } = event;
        expect(rest).toEqual({});
        expect(AnalyticsEventName).toHaveProperty(name, name);
        expect([undefined, 1, 2, 3, 4]).toContain(state);
        // An event without properties gets one valid entry here, so the checks below still run. An
        // empty record that was passed on would fail the next line.
        const entries = Object.entries(properties ?? { none: true });
        expect(entries.length).toBeGreaterThan(0);
        expect(entries.length).toBeLessThanOrEqual(32);
        for (const [kept, text] of entries) {
          // The pattern for the value allows an escaped surrogate, because cutting a text at 200
          // code units can split a pair in two.
          expect(kept).toMatch(/^[a-z][a-z0-9_]{0,48}$/);
          // Numbers that JSON can't express and control characters must not get through.
          expect(JSON.stringify(text)).toMatch(/^(true|false|-?\d[\d.e+-]*|"([^\\]|\\["\\]|\\ud[89a-f]..)*")$/);
          expect(String(text).length).toBeLessThanOrEqual(200);
        }
      }),
      { numRuns: 2_000 },
    );
    expect(taken).toBeGreaterThan(200);
  });
});
