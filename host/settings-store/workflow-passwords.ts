import { hidePassword } from '../secrets/redact';
import { isSealed } from './letter-box';
import type { LetterBox, SealedList } from './letter-box';
import { findOrigins, mapSteps } from './workflow-steps';
import type { StoredStep } from './workflow-steps';

/**
 * The saved workflows, whose steps can contain passwords: encrypted in the file, readable in memory. A password that
 * can't be decrypted is missing in the page's list, so it is added to its step again when the page saves.
 */
export class WorkflowPasswords {
  /** The workflows, with encrypted values where the key store hasn't opened yet. */
  #list: unknown = [];
  #readable: unknown = [];
  #sealed: SealedList | null = null;
  /** Passwords that were unencrypted in the file and stay so until the key store opens. */
  #clearInFile: ReadonlySet<string> = new Set();
  #pageHasList = false;
  /** Workflows whose passwords were opened after the page had got the list without them. */
  readonly #late = new Set<unknown>();

  constructor(private readonly box: Pick<LetterBox, 'put' | 'take'>) {}

  /** The workflows without the passwords that are still encrypted. */
  get readable(): unknown {
    return this.#readable;
  }

  get someSealed(): boolean {
    return this.#readable !== this.#list;
  }

  get pageLacksSome(): boolean {
    return this.someSealed || this.#late.size > 0;
  }

  /** Whether passwords that an earlier version wrote are still readable in the file. */
  get someClear(): boolean {
    return this.#clearInFile.size > 0;
  }

  /** Takes the list from the file. */
  load(stored: unknown): void {
    this.#set(stored);
    const clear = new Set<string>();
    mapPasswords(this.#readable, (password) => {
      hidePassword(password);
      clear.add(password);
      return password;
    });
    this.#clearInFile = clear;
  }

  /** Decrypts all passwords that the key store can decrypt now. */
  open(): void {
    const opened = mapPasswords(this.#list, (value, workflow) => {
      const password = isSealed(value) ? this.#decrypt(value) : null;
      if (password !== null && this.#pageHasList) this.#late.add(workflow);
      return password ?? value;
    });
    this.#set(opened);
  }

  /** Called when the page gets the list: a password that it lacks from then on was deleted by the person. */
  show(): void {
    this.#pageHasList = true;
    this.#late.clear();
  }

  /** Takes the page's list, and adds the passwords that the page couldn't know. */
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
        // Once the page has sent all passwords of a workflow, it knows them, and leaving one out deletes it.
        if (isLate && unknown.length > 0) this.#late.add(workflow);
        return { ...parameterValues, ...Object.fromEntries(unknown) };
      });
    });
    this.#set(complete);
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

  #encrypt(password: string): string | null {
    hidePassword(password);
    return this.box.put(password);
  }

  #decrypt(sealed: string): string | null {
    const password = this.box.take(sealed);
    if (password !== null) hidePassword(password);
    return password;
  }
}

const isPassword = (name: string, value: unknown): value is string =>
  /password/i.test(name) && typeof value === 'string' && value !== '';

/** Replaces all passwords in the workflows; null deletes one. */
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

/** The settings by which a person recognises a step: all but the passwords. */
const looksOf = ({ parameterValues }: StoredStep): string =>
  JSON.stringify(
    Object.entries(parameterValues)
      .filter(([name, value]) => value !== '' && !isPassword(name, value))
      .sort(([a], [b]) => (a < b ? -1 : 1)),
  );
