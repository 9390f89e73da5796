import type { ParameterValues } from '@orvend/core-utils';
import { findPasswords, passwordRemover } from '@orvend/core-utils';

/**
 * Names by which something is looked up, compared or opened, and which no service chooses. Everything else that an event
 * says is cleaned, whatever it is called: a member that is missing here costs a name, never a password.
 */
const NAMES: ReadonlySet<string> = new Set([
  'type',
  'timestampUtc',
  'action',
  'reviewType',
  'failureKind',
  'reasonKind',
  'reasonId',
  'blockId',
  'stepName',
  'fileName',
  'filePath',
  'outputPaths',
  'excludedPaths',
]);

/** The passwords that a run works with. A service may quote them in what it says about a failure. */
export class Secrets {
  private readonly passwords = new Set<string>();
  /** Made when the next text needs it: a run can learn a password for each of a thousand documents. */
  private remover: ((text: string) => string) | undefined;

  learn(values: ParameterValues): void {
    const known = this.passwords.size;
    findPasswords(values).forEach((password) => this.passwords.add(password));
    if (this.passwords.size > known) this.remover = undefined;
  }

  /** The one gate for all that a run reports: its events, and the error that it ends with. */
  takenOutOf<Report>(report: Report): Report;
  takenOutOf(report: unknown): unknown {
    if (this.passwords.size === 0) return report;
    if (report instanceof Error) {
      report.message = this.clean(report.message);
      return report;
    }
    return this.cleaned(report);
  }

  private clean(text: string): string {
    return (this.remover ??= passwordRemover(this.passwords, '(password)'))(text);
  }

  private cleaned(value: unknown): unknown {
    if (typeof value === 'string') return this.clean(value);
    if (Array.isArray(value)) return value.map((entry) => this.cleaned(entry));
    if (typeof value !== 'object' || value === null) return value;
    return Object.fromEntries(
      Object.entries(value).map(([name, member]) => [name, NAMES.has(name) ? member : this.cleaned(member)]),
    );
  }
}
