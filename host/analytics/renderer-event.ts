import { isRecord } from '../shapes';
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

const NAMES: ReadonlySet<unknown> = new Set(Object.values(AnalyticsEventName));
const isEventName = (name: unknown): name is AnalyticsEventName => NAMES.has(name);

/** The outcomes as the page words them; there is no word for Unknown. */
const WIRE_STATES: ReadonlyMap<unknown, AnalyticsEventState> = new Map([
  ['requested', AnalyticsEventState.Requested],
  ['succeeded', AnalyticsEventState.Succeeded],
  ['failed', AnalyticsEventState.Failed],
  ['cancelled', AnalyticsEventState.Cancelled],
]);

/** Null for what can't be counted. An unknown outcome loses the event, or it would count as a success. */
export function parseRendererEvent(message: unknown): RendererEvent | null {
  if (!isRecord(message) || !isEventName(message.name)) return null;
  const state = WIRE_STATES.get(message.state);
  if (message.state !== undefined && state === undefined) return null;
  const properties = isRecord(message.properties) ? cleanProperties(message.properties) : {};
  return {
    name: message.name,
    ...(state !== undefined && { state }),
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
