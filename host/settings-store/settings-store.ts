import { mkdirSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { SecretCipher } from '@orvend/platform-desktop';
import { overtakeWritesSync, writeFileAtomicAsync } from '../atomic-file';
import type { AtomicWriteOptions } from '../atomic-file';
import { logger } from '../logger';
import { redactedMessage } from '../redact';
import { loadSettings } from './load';
import type { SettingsLoadOutcome } from './load';
import { SETTINGS_KEYS, overDefaults } from './schema';
import type { AppSettings, SettingsKey } from './schema';
import { WorkflowPasswords } from './workflow-passwords';
import type { SealedList } from './workflow-passwords';

type ChangeListener = (keys: string[]) => void;

/** What the page may write; the other two are this store's own. */
const WRITABLE_KEYS: ReadonlySet<string> = new Set(
  SETTINGS_KEYS.filter((key) => key !== 'schemaVersion' && key !== 'lastAppVersion'),
);
const MAX_RUN_HISTORY = 200;
const MAX_ASSISTANT_CONVERSATIONS = 50;

/** How long the page's first answer may wait for a key store that is asking its user. */
const KEY_STORE_PATIENCE_MS = 10_000;
const KEY_STORE_RETRY_MS = 60_000;
const KEY_STORE_MAX_RETRY_MS = 60 * 60_000;

/** Owns `settings.json`: read once, answered from memory, written whole on every change. */
export class SettingsStore {
  readonly #file: string;
  readonly #passwords: WorkflowPasswords;
  readonly #listeners = new Set<ChangeListener>();
  #held = overDefaults();
  #outcome: SettingsLoadOutcome = { kind: 'normal' };
  #warnings: string[] = [];
  #initialised: Promise<void> | null = null;
  #unlocked: Promise<void> = Promise.resolve();

  /** Counts the saves, and which of them the file has. */
  #revision = 0;
  #savedRevision = 0;
  #damagedInPlace = false;
  /** What the last save could not seal. */
  #unsealed: Pick<SealedList, 'clear' | 'leftOut'> = { clear: new Set(), leftOut: 0 };
  /** Runs while something unsealed waits for the key store. */
  #keyStoreRetry: NodeJS.Timeout | null = null;

  constructor(
    private readonly dataFolder: string,
    private readonly cipher: SecretCipher,
  ) {
    this.#file = join(dataFolder, 'settings.json');
    this.#passwords = new WorkflowPasswords(cipher);
  }

  get loadOutcome(): SettingsLoadOutcome {
    return this.#outcome;
  }

  /** One text for the user, or null after a normal load. */
  get loadWarning(): string | null {
    return this.#warnings.join(' ') || null;
  }

  /** Loads the file; never fails. The key store is asked at the same time, and only `passwordsReady` waits for it. */
  init(): Promise<void> {
    return (this.#initialised ??= this.#load());
  }

  /**
   * Settles when the passwords in `savedWorkflows` are there, or stay away until the next start. The page's reads wait
   * for it: a list that it got before and writes back would take the passwords out.
   */
  passwordsReady(): Promise<void> {
    return this.#unlocked;
  }

  /** The held value itself: whoever changes a list must `set` it. */
  get(key: SettingsKey): unknown {
    return this.#held[key];
  }

  getAll(): AppSettings {
    return { ...this.#held };
  }

  /** For the main process: any key, unchecked. */
  async set(key: string, value: unknown): Promise<void> {
    this.#held = { ...this.#held, [key]: value };
    await this.#saveAndTell([key]);
  }

  /** For the page: its keys alone, the API address checked, the long lists cut to their newest entries. */
  async setAll(partial: Readonly<Record<string, unknown>>): Promise<void> {
    if ('apiBaseUrl' in partial) assertValidApiBaseUrl(partial['apiBaseUrl']);
    const kept = Object.entries(partial).filter(([key]) => WRITABLE_KEYS.has(key));
    const held = { ...this.#held, ...Object.fromEntries(kept) };
    this.#held = {
      ...held,
      runHistory: firstOf(held.runHistory, MAX_RUN_HISTORY),
      assistantConversations: firstOf(held.assistantConversations, MAX_ASSISTANT_CONVERSATIONS),
    };
    await this.#saveAndTell(kept.map(([key]) => key));
  }

  /** The listener gets the keys of every save, once they are in the file. */
  onDidChange(listener: ChangeListener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** For the quit, just before the log's last flush: finishes at once what is still being saved. */
  flushSync(): void {
    if (this.#savedRevision === this.#revision && !this.#keyStoreRetry) return;
    try {
      mkdirSync(this.dataFolder, { recursive: true });
      const { text, options, landed } = this.#prepareWrite();
      overtakeWritesSync(this.#file, text, options);
      landed();
    } catch (error) {
      logger.error('Failed to save settings at quit', { error: redactedMessage(error) });
    }
  }

  async #load(): Promise<void> {
    const keyStoreAsked = this.#openKeyStore();
    const { settings, warnings, outcome, writeBack, damagedInPlace } = await loadSettings(this.#file);
    const { list, clear } = this.#passwords.load(settings.savedWorkflows);
    this.#held = { ...settings, savedWorkflows: list };
    this.#warnings = warnings;
    this.#outcome = outcome;
    this.#damagedInPlace = damagedInPlace;
    this.#unsealed = { clear, leftOut: 0 };
    if (this.#passwords.someUnopened) this.#unlocked = this.#unlockPasswords(keyStoreAsked);
    if (!writeBack) return;
    try {
      await this.#save();
    } catch (error) {
      logger.error('Failed to persist settings during init — continuing with in-memory data', {
        error: redactedMessage(error),
      });
      this.#warnings.push(
        'Your settings could not be saved to disk on startup; they are active for this session but may not persist.',
      );
    }
  }

  async #saveAndTell(keys: string[]): Promise<void> {
    await this.#save();
    for (const listener of this.#listeners) listener(keys);
  }

  async #save(): Promise<void> {
    this.#revision++;
    await mkdir(this.dataFolder, { recursive: true });
    const { text, options, landed } = this.#prepareWrite();
    await writeFileAtomicAsync(this.#file, text, options);
    landed();
  }

  /** The text is made when the write is queued, so that the last one queued holds the latest state. */
  #prepareWrite(): { text: string; options: AtomicWriteOptions; landed: () => void } {
    const revision = this.#revision;
    const sealed = this.#passwords.seal(this.#held.savedWorkflows, this.#unsealed.clear);
    return {
      text: JSON.stringify({ ...this.#held, savedWorkflows: sealed.list }, null, 2),
      // The copy of a file with clear passwords must not outlive the save that seals them.
      options: { backup: this.#unsealed.clear.size > 0 && sealed.clear.size === 0 ? 'new' : !this.#damagedInPlace },
      landed: () => {
        this.#savedRevision = Math.max(this.#savedRevision, revision);
        this.#damagedInPlace = false;
        this.#followUnsealed(sealed);
      },
    };
  }

  /** The key store is asked again for as long as the file lacks a password or holds one in the clear. */
  #followUnsealed(sealed: SealedList): void {
    if (sealed.leftOut > 0 && this.#unsealed.leftOut === 0) {
      logger.warn('Key store unavailable — new workflow passwords stay in memory until it answers');
    }
    this.#unsealed = sealed;
    if (sealed.leftOut > 0 || sealed.clear.size > 0) {
      if (!this.#keyStoreRetry) this.#retryKeyStore(KEY_STORE_RETRY_MS);
    } else if (this.#keyStoreRetry) {
      clearTimeout(this.#keyStoreRetry);
      this.#keyStoreRetry = null;
    }
  }

  /** Asks the key store, and saves again what it could not seal before. */
  async #openKeyStore(): Promise<void> {
    try {
      if ((await this.cipher.open()) && this.#keyStoreRetry) await this.#save();
    } catch (error) {
      logger.warn('Workflow passwords could not be sealed', { error: redactedMessage(error) });
    }
  }

  /** Ever more rarely: a locked key store asks its user each time. */
  #retryKeyStore(delay: number): void {
    this.#keyStoreRetry = setTimeout(() => {
      void this.#openKeyStore().then(() => {
        if (this.#keyStoreRetry) this.#retryKeyStore(Math.min(delay * 2, KEY_STORE_MAX_RETRY_MS));
      });
    }, delay).unref();
  }

  /** Once only: the page then holds its list, and what it lacks stays in the file until the next start. */
  async #unlockPasswords(keyStoreAsked: Promise<void>): Promise<void> {
    await Promise.race([keyStoreAsked, wait(KEY_STORE_PATIENCE_MS, undefined, { ref: false })]);
    this.#held = { ...this.#held, savedWorkflows: this.#passwords.open(this.#held.savedWorkflows) };
    if (this.#passwords.someUnopened) logger.warn('Some workflow passwords could not be opened; they stay in the file');
  }
}

const firstOf = (value: unknown, limit: number): unknown =>
  Array.isArray(value) && value.length > limit ? value.slice(0, limit) : value;

/** The access token goes to this address. */
function assertValidApiBaseUrl(value: unknown): void {
  if (value === undefined || value === null || value === '') return;
  if (typeof value !== 'string') throw new Error('Invalid apiBaseUrl: must be a string');
  if (!URL.canParse(value)) throw new Error('Invalid apiBaseUrl: not a valid URL');
  const { protocol, username, password } = new URL(value);
  if (protocol !== 'https:') throw new Error('Invalid apiBaseUrl: must be an https URL');
  if (username || password) throw new Error('Invalid apiBaseUrl: must not contain credentials');
}
