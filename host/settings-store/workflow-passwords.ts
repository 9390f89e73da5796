import type { SecretCipher } from '@orvend/platform-desktop';
import { hidePassword } from '../redact';
import { findOrigins, mapSteps } from './workflow-steps';
import type { StoredStep } from './workflow-steps';

export interface SealedList {
  /** The list as the file is to hold it. */
  readonly list: unknown;
  /** Passwords that the file held in the clear and, without the key store, goes on holding so. */
  readonly clear: ReadonlySet<string>;
  /** How many passwords stay out of the file until the key store answers. */
  readonly leftOut: number;
}

/** Marks a value that the key store sealed; earlier versions wrote the password itself. */
const SEALED = 'orvend-sealed-1:';

/**
 * The saved workflows with the passwords among their steps' settings: sealed in the file, readable in memory. One that
 * can't be opened reads as absent. The page then writes its step back without it, and it stays with that step.
 */
export class WorkflowPasswords {
  /** With sealed values where the key store has not opened them. */
  #list: unknown = [];
  #readable: unknown = [];
  #sealed: SealedList | null = null;
  #pageHasList = false;
  /** Workflows whose passwords were opened after the page had got the list without them. */
  readonly #late = new Set<unknown>();

  constructor(private readonly cipher: Pick<SecretCipher, 'encrypt' | 'decrypt'>) {}

  /** The list without what is still sealed. */
  get readable(): unknown {
    return this.#readable;
  }

  get someSealed(): boolean {
    return this.#readable !== this.#list;
  }

  get pageLacksSome(): boolean {
    return this.someSealed || this.#late.size > 0;
  }

  /** Takes the list from the file; answers the passwords that stood there in the clear. */
  load(stored: unknown): ReadonlySet<string> {
    this.#set(stored);
    const clear = new Set<string>();
    mapPasswords(this.#readable, (password) => {
      clear.add(password);
      return password;
    });
    return clear;
  }

  /** Opens what the key store opens now. */
  open(): void {
    const opened = mapPasswords(this.#list, (value, workflow) => {
      const password = isSealed(value) ? this.#decrypt(value) : null;
      if (password !== null && this.#pageHasList) this.#late.add(workflow);
      return password ?? value;
    });
    this.#set(opened);
  }

  /** The page gets the list as it is now: what it leaves out of that from here on, a person took out. */
  show(): void {
    this.#pageHasList = true;
    this.#late.clear();
  }

  /** Takes the page's list, and puts back what the page could not know. */
  receive(list: unknown): void {
    if (!this.pageLacksSome) {
      this.#list = this.#readable = list;
      this.#sealed = null;
      return;
    }
    const before = new Map<unknown, readonly StoredStep[]>();
    mapSteps(this.#list, (steps, workflow) => {
      before.set(workflow, steps);
      return steps.map(({ parameterValues }) => parameterValues);
    });
    const complete = mapSteps(list, (steps, workflow) => {
      const isLate = this.#late.delete(workflow);
      const origins = findOrigins(steps, before.get(workflow) ?? [], looksOf);
      return steps.map(({ parameterValues }, nth) => {
        const unknown = Object.entries(origins[nth]?.parameterValues ?? {}).filter(
          ([name, value]) =>
            isPassword(name, value) && (isLate || isSealed(value)) && !isPassword(name, parameterValues[name]),
        );
        // Its steps have come complete once: from then on the page knows them all.
        if (isLate && unknown.length > 0) this.#late.add(workflow);
        return { ...parameterValues, ...Object.fromEntries(unknown) };
      });
    });
    this.#set(complete);
  }

  /** The same until the list changes or `open` was called. */
  seal(clearInFile: ReadonlySet<string>): SealedList {
    return (this.#sealed ??= this.#seal(clearInFile));
  }

  #seal(clearInFile: ReadonlySet<string>): SealedList {
    const clear = new Set<string>();
    let leftOut = 0;
    const list = mapPasswords(this.#list, (value) => {
      const sealed = isSealed(value) ? value : this.#encrypt(value);
      if (sealed !== null) return sealed;
      if (!clearInFile.has(value)) {
        leftOut++;
        return null;
      }
      clear.add(value);
      return value;
    });
    return { list, clear, leftOut };
  }

  #set(list: unknown): void {
    const sealed: string[] = [];
    const readable = mapPasswords(list, (value) => {
      if (!isSealed(value)) return value;
      sealed.push(value);
      return null;
    });
    this.#list = list;
    this.#readable = sealed.length > 0 ? readable : list;
    this.#sealed = null;
  }

  /** Null while the key store is away. */
  #encrypt(password: string): string | null {
    hidePassword(password);
    try {
      return SEALED + Buffer.from(this.cipher.encrypt(password)).toString('base64');
    } catch {
      return null;
    }
  }

  /** Null while the key store is away, and for a value that another user's or a lost key sealed. */
  #decrypt(sealed: string): string | null {
    try {
      const password = this.cipher.decrypt(Buffer.from(sealed.slice(SEALED.length), 'base64'));
      hidePassword(password);
      return password;
    } catch {
      return null;
    }
  }
}

const isSealed = (value: string): boolean => value.startsWith(SEALED);

const isPassword = (name: string, value: unknown): value is string =>
  /password/i.test(name) && typeof value === 'string' && value !== '';

/** Null takes the password out. */
const mapPasswords = (list: unknown, change: (password: string, workflow: unknown) => string | null): unknown =>
  mapSteps(list, (steps, workflow) =>
    steps.map(({ parameterValues }) => {
      const changed = { ...parameterValues };
      for (const [name, value] of Object.entries(parameterValues)) {
        if (!isPassword(name, value)) continue;
        const password = change(value, workflow);
        if (password === null) Reflect.deleteProperty(changed, name);
        else changed[name] = password;
      }
      return changed;
    }),
  );

/** What a person tells a step by: all its settings but the hidden ones. */
const looksOf = ({ parameterValues }: StoredStep): string =>
  JSON.stringify(
    Object.entries(parameterValues)
      .filter(([name, value]) => value !== '' && !isPassword(name, value))
      .sort(([a], [b]) => (a < b ? -1 : 1)),
  );
