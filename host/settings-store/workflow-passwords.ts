import type { SecretCipher } from '@orvend/platform-desktop';
import { isRecord } from '../shapes';

type Values = Readonly<Record<string, unknown>>;

export interface SealedList {
  /** The list as the file is to hold it. */
  list: unknown;
  /** Passwords that the file held in the clear and, without the key store, goes on holding so. */
  clear: ReadonlySet<string>;
  /** How many passwords stay out of the file until the key store answers. */
  leftOut: number;
}

/** Marks a value that the key store sealed; earlier versions wrote the password itself. */
const SEALED = 'orvend-sealed-1:';

/**
 * The passwords among the step settings of saved workflows: sealed in the file, readable in memory. One that can't be
 * opened reads as absent, but stays in the file until its step gets another.
 */
export class WorkflowPasswords {
  /** Sealed values that were not opened, by step and name. */
  readonly #unopened = new Map<string, Map<string, string>>();

  constructor(private readonly cipher: Pick<SecretCipher, 'encrypt' | 'decrypt'>) {}

  get someUnopened(): boolean {
    return this.#unopened.size > 0;
  }

  /** The list from the file; its sealed values are absent until `open`. */
  load(stored: unknown): { list: unknown; clear: ReadonlySet<string> } {
    const clear = new Set<string>();
    const list = mapSteps(stored, (step, values) =>
      mapPasswords(values, (name, value) => {
        if (value.startsWith(SEALED)) {
          this.#unopened.set(step, new Map(this.#unopened.get(step)).set(name, value));
          return null;
        }
        clear.add(value);
        return value;
      }),
    );
    return { list, clear };
  }

  /** Puts in what the key store opens now. */
  open(list: unknown): unknown {
    return mapSteps(list, (step, values) => {
      const opened = new Map<string, string>();
      for (const [name, sealed] of this.#unopened.get(step) ?? []) {
        const password = isPassword(name, values[name]) ? null : this.#decrypt(sealed);
        if (password !== null) opened.set(name, password);
      }
      for (const name of opened.keys()) this.#forget(step, name);
      return { ...values, ...Object.fromEntries(opened) };
    });
  }

  seal(held: unknown, clearInFile: ReadonlySet<string>): SealedList {
    const clear = new Set<string>();
    let leftOut = 0;
    const list = mapSteps(held, (step, values) => {
      const sealed = mapPasswords(values, (name, password) => {
        this.#forget(step, name);
        const value = this.#encrypt(password);
        if (value !== null) return value;
        if (clearInFile.has(password)) {
          clear.add(password);
          return password;
        }
        leftOut++;
        return null;
      });
      return { ...sealed, ...Object.fromEntries(this.#unopened.get(step) ?? []) };
    });
    return { list, clear, leftOut };
  }

  #forget(step: string, name: string): void {
    const values = this.#unopened.get(step);
    values?.delete(name);
    if (values?.size === 0) this.#unopened.delete(step);
  }

  /** Null while the key store is away. */
  #encrypt(password: string): string | null {
    try {
      return SEALED + Buffer.from(this.cipher.encrypt(password)).toString('base64');
    } catch {
      return null;
    }
  }

  /** Null while the key store is away, and for a value that another user's or a lost key sealed. */
  #decrypt(sealed: string): string | null {
    try {
      return this.cipher.decrypt(Buffer.from(sealed.slice(SEALED.length), 'base64'));
    } catch {
      return null;
    }
  }
}

const isPassword = (name: string, value: unknown): value is string =>
  /password/i.test(name) && typeof value === 'string' && value !== '';

/** Null takes the password out. */
function mapPasswords(values: Values, change: (name: string, password: string) => string | null): Values {
  const changed = new Map<string, unknown>();
  for (const [name, value] of Object.entries(values)) {
    const password = isPassword(name, value) ? change(name, value) : undefined;
    if (password !== null) changed.set(name, password ?? value);
  }
  return Object.fromEntries(changed);
}

/**
 * Changes the settings of every stored step; what doesn't look like one passes as it is. Steps have no identity of
 * their own, so a step is known as the nth of its kind in its workflow.
 */
function mapSteps(list: unknown, change: (step: string, values: Values) => Values): unknown {
  if (!Array.isArray(list)) return list;
  return list.map((entry: unknown) => {
    if (!isRecord(entry) || !isRecord(entry['document']) || !Array.isArray(entry['document']['steps'])) return entry;
    const ofKind = new Map<unknown, number>();
    const steps = entry['document']['steps'].map((step: unknown) => {
      if (!isRecord(step) || !isRecord(step['parameterValues'])) return step;
      const kind = step['blockMethod'];
      const nth = ofKind.get(kind) ?? 0;
      ofKind.set(kind, nth + 1);
      return { ...step, parameterValues: change(JSON.stringify([entry['id'], kind, nth]), step['parameterValues']) };
    });
    return { ...entry, document: { ...entry['document'], steps } };
  });
}
