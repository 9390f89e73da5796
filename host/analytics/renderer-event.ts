import * as z from 'zod';
import { AnalyticsEventName } from './event-names';
import { AnalyticsEventState } from './wire-format';

type PropertyValue = string | number | boolean;

export interface RendererEvent {
  name: AnalyticsEventName;
  state?: AnalyticsEventState;
  properties?: Record<string, PropertyValue>;
}

const MAX_PROPERTIES = 32;
/** In UTF-16 code units. */
const MAX_VALUE_LENGTH = 200;
const KEY_PATTERN = /^[a-z][a-z0-9_]{0,48}$/;

/** The outcomes as the page words them; there is no word for Unknown. */
const WIRE_STATES = {
  requested: AnalyticsEventState.Requested,
  succeeded: AnalyticsEventState.Succeeded,
  failed: AnalyticsEventState.Failed,
  cancelled: AnalyticsEventState.Cancelled,
} as const;

/** An event with an unknown outcome is dropped, or it would count as a success; unusable properties are left out. */
const Message = z.object({
  name: z.enum(AnalyticsEventName),
  state: z.enum(['requested', 'succeeded', 'failed', 'cancelled']).optional(),
  properties: z.record(z.string(), z.unknown()).catch({}),
});

/** Null for a message that is no valid event. */
export function parseRendererEvent(message: unknown): RendererEvent | null {
  const { data } = Message.safeParse(message);
  if (!data) return null;
  const properties = cleanProperties(data.properties);
  return {
    name: data.name,
    ...(data.state && { state: WIRE_STATES[data.state] }),
    ...(Object.keys(properties).length > 0 && { properties }),
  };
}

function cleanProperties(given: Record<string, unknown>): Record<string, PropertyValue> {
  const kept: [string, PropertyValue][] = [];
  for (const [key, value] of Object.entries(given)) {
    if (kept.length === MAX_PROPERTIES) break;
    const clean = KEY_PATTERN.test(key) ? sanitiseValue(value) : undefined;
    if (clean !== undefined) kept.push([key, clean]);
  }
  return Object.fromEntries(kept);
}

function sanitiseValue(value: unknown): PropertyValue | undefined {
  if (typeof value === 'boolean') return value;
  if (typeof value === 'number') return Number.isFinite(value) ? value : undefined;
  // eslint-disable-next-line no-control-regex
  return typeof value === 'string' ? value.slice(0, MAX_VALUE_LENGTH).replace(/[\x00-\x1f\x7f]/g, ' ') : undefined;
}
