import { AnalyticsEventName } from './event-names';
import type { EventSink } from './event-sink';
import { AnalyticsEventState } from './wire-format';

/** For the quit: the page keeps an unfinished set-up in front of the person, so whoever quits now has left it. */
export function reportOnboardingAbandoned(completed: boolean, lastStepIndex: number | null, sink: EventSink): void {
  if (completed) return;
  // An unknown step is left out; 0 is a real one.
  const properties = lastStepIndex === null ? {} : { last_step_index: lastStepIndex };
  void sink.track(AnalyticsEventName.Onboarding, properties, AnalyticsEventState.Cancelled);
}
