import type { AnalyticsEventName } from './event-names';

export const AnalyticsEventState = {
  /** Part of the ingress's format; this application never sends it. */
  Unknown: 0,
  Requested: 1,
  Succeeded: 2,
  Failed: 3,
  Cancelled: 4,
} as const;
export type AnalyticsEventState = (typeof AnalyticsEventState)[keyof typeof AnalyticsEventState];

/** The deployment of the ingress that a process reports to. */
export type AnalyticsEnvironment = 'dev' | 'prod';

export interface AnalyticsSource {
  environmentName: AnalyticsEnvironment;
  product: string;
  productVersion: string;
  /** The installation's identifier. */
  device: string;
}

export interface AnalyticsPrincipal {
  userId?: string;
  accountId?: string;
  apiClient: string;
  subjectKind: 'user';
}

/** An optional member without a value is left out: the ingress refuses null and the empty text. */
export interface AnalyticsEvent {
  /** Lets the ingress recognise an event that was sent twice. */
  eventId: string;
  eventName: AnalyticsEventName;
  eventState: AnalyticsEventState;
  /** When the event was raised, not when it was sent. */
  eventTime: string;
  /** Identifies the launch in which the event was raised. */
  sessionId: string;
  eventContext?: string;
  principal?: AnalyticsPrincipal;
}

export interface AnalyticsBatch {
  source: AnalyticsSource;
  events: AnalyticsEvent[];
}

/** Counts, codes, durations, flags and own identifiers; never a name, a path or anything a person typed. */
export type EventProperties = Readonly<Record<string, string | number | boolean | undefined>>;

export function toEventContext(context: string | EventProperties = ''): string | undefined {
  if (typeof context === 'string') return context || undefined;
  const text = JSON.stringify(context);
  return text === '{}' ? undefined : text;
}

export const toEventTime = (instant: number): string => new Date(instant).toISOString();
