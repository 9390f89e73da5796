import type { Clause } from './reading/clauses';
import type { Term } from './reading/terms';

/** What was read in a message. */
export interface Message {
  readonly text: string;
  /** Questions that it answers already. */
  readonly settled: readonly string[];
  readonly clauses: readonly Clause[];
  readonly terms: readonly Term[];
}
