import type { AnalyticsEventName } from './event-names';
import type { AnalyticsEventState, AnalyticsPrincipal, EventProperties } from './wire-format';

/** All that a module needs to raise events. */
export interface EventSink {
  /** Never fails and needs no waiting. Without a state the event counts as succeeded. */
  track(name: AnalyticsEventName, context?: string | EventProperties, state?: AnalyticsEventState): Promise<void>;
}

export interface AuthTransitionSink extends EventSink {
  /** Names the person on every event raised from now on; earlier ones keep theirs. */
  setPrincipal(principal: AnalyticsPrincipal | null): void;
}
