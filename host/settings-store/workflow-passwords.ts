import { hidePassword } from '../secrets/redact';
import { isSealed } from './letter-box';
import type { LetterBox, SealedList } from './letter-box';
import { mapSteps } from './workflow-steps';

/**
 * The saved workflows, whose steps can contain passwords: encrypted in the file, readable in memory. One that the key
 * store hasn't opened stays encrypted in memory and in the page, so that no step runs as if it had none.
 */
export class WorkflowPasswords {
  #list: unknown = [];
  #someSealed = false;
  #sealed: SealedList | null = null;
  /** Passwords that were unencrypted in the file and stay so until the key store opens. */
  #clearInFile: ReadonlySet<string> = new Set();
  /** What was opened since the start, by its encrypted form, which the page may still have. */
  readonly #opened = new Map<string, string>();

  constructor(private readonly box: Pick<LetterBox, 'put' | 'take'>) {}

  get list(): unknown {
    return this.#list;
  }

  get someSealed(): boolean {
    return this.#someSealed;
  }

  get opened(): Readonly<Record<string, string>> {
    return Object.fromEntries(this.#opened);
  }

  /** Whether passwords that an earlier version wrote are still readable in the file. */
  get someClear(): boolean {
    return this.#clearInFile.size > 0;
  }

  /** Takes the list from the file. */
  load(stored: unknown): void {
    const clear = new Set<string>();
    this.#set(stored, (password) => {
      if (!isSealed(password)) {
        hidePassword(password);
        clear.add(password);
      }
      return password;
    });
    this.#clearInFile = clear;
  }

  /** Decrypts all passwords that the key store can decrypt now. */
  open(): void {
    this.#set(this.#list, (value) => {
      const password = isSealed(value) ? this.box.take(value) : null;
      if (password === null) return value;
      hidePassword(password);
      this.#opened.set(value, password);
      return password;
    });
  }

  /** Takes the page's list. */
  receive(list: unknown): void {
    this.#set(list, (value) => this.#opened.get(value) ?? value);
  }

  /** The list for the file, made anew only after a change or after `open`. */
  seal(): SealedList {
    return (this.#sealed ??= this.#seal());
  }

  #seal(): SealedList {
    const clear = new Set<string>();
    let isBehind = false;
    const list = mapPasswords(this.#list, (value) => {
      const sealed = isSealed(value) ? value : this.#encrypt(value);
      if (sealed !== null) return sealed;
      isBehind = true;
      if (!this.#clearInFile.has(value)) return null;
      clear.add(value);
      return value;
    });
    this.#clearInFile = clear;
    return { list, isBehind };
  }

  #set(list: unknown, change: (value: string) => string): void {
    this.#someSealed = false;
    this.#list = mapPasswords(list, (value) => {
      const changed = change(value);
      this.#someSealed ||= isSealed(changed);
      return changed;
    });
    this.#sealed = null;
  }

  #encrypt(password: string): string | null {
    hidePassword(password);
    return this.box.put(password);
  }
}

/** Replaces all passwords in the workflows; null leaves one out. */
const mapPasswords = (list: unknown, change: (password: string) => string | null): unknown =>
  mapSteps(list, (settings) =>
    Object.fromEntries(
      Object.entries(settings).flatMap(([name, value]) => {
        if (!/password/i.test(name) || typeof value !== 'string' || value === '') return [[name, value]];
        const changed = change(value);
        return changed === null ? [] : [[name, changed]];
      }),
    ),
  );
