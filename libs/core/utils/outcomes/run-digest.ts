import type { RunEvent } from '../models/run-event';
import { DocumentEvents } from './run-documents';
import { StepTallies } from './step-tallies';

/**
 * What a run's record is made from. It takes the events as they come: the end of a run with ten thousand documents would
 * otherwise go through all of them, and the page stand still meanwhile.
 */
export class RunDigest {
  readonly documents = new DocumentEvents();
  readonly steps = new StepTallies();

  static of(events: Iterable<RunEvent>): RunDigest {
    const digest = new RunDigest();
    for (const event of events) digest.take(event);
    return digest;
  }

  take(event: RunEvent): void {
    this.documents.take(event);
    this.steps.take(event);
  }
}
