import type { ParameterValues } from '@orvend/core-utils';
import { findPasswords, passwordRemover } from '@orvend/core-utils';

/** The members of events that may quote what a service or the engine has said. */
const QUOTING = ['error', 'message', 'reason'];

/** The passwords that a run works with. A service may quote them in what it says about a failure. */
export class Secrets {
  private readonly passwords = new Set<string>();
  private clean = passwordRemover(this.passwords);

  learn(values: ParameterValues): void {
    const known = this.passwords.size;
    findPasswords(values).forEach((password) => this.passwords.add(password));
    if (this.passwords.size > known) this.clean = passwordRemover(this.passwords, '(password)');
  }

  takenOutOf<Event extends object>(event: Event): Event {
    if (this.passwords.size === 0) return event;
    const cleaned = Object.entries(event).flatMap(([name, value]: [string, unknown]): [string, string][] =>
      QUOTING.includes(name) && typeof value === 'string' ? [[name, this.clean(value)]] : [],
    );
    return { ...event, ...Object.fromEntries(cleaned) };
  }
}
