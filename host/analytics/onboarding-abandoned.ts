import { AnalyticsEventName } from './event-names';
import type { EventSink } from './event-sink';
import { AnalyticsEventState } from './wire-format';

/** Called at quit: the page shows an unfinished setup until it is completed, so quitting before that abandons it. */
export function reportOnboardingAbandoned(completed: boolean, lastStepIndex: number | null, sink: EventSink): void {
  if (completed) return;
  // The property is missing when no step was shown; 0 is the first step.
  const properties = lastStepIndex === null ? {} : { last_step_index: lastStepIndex };
  void sink.track(AnalyticsEventName.Onboarding, properties, AnalyticsEventState.Cancelled);
}
