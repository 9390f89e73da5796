import { AnalyticsEventName } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { AnalyticsEventName as HostEventName } from '../../host/analytics';

describe('the names of usage events', () => {
  it('are the same in the page and in the main process, in the same order', () => {
    expect(Object.entries(AnalyticsEventName)).toEqual(Object.entries(HostEventName));
    expect(Object.keys(AnalyticsEventName)).toHaveLength(44);
  });

  it('go over the wire as they stand in the code', () => {
    for (const [member, wireName] of Object.entries(HostEventName)) {
      expect(wireName).toBe(member);
      expect(wireName).toMatch(/^([A-Z][a-z]+)+$/);
    }
  });
});
