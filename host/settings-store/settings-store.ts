import { mkdirSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { SettingsKey } from '@orvend/bridge-contract';
import type { SecretCipher } from '@orvend/platform-desktop';
import { oneAfterAnother } from '@orvend/platform-tools';
import { overtakeWritesSync, writeFileAtomicAsync } from '../atomic-file';
import type { AtomicWriteOptions } from '../atomic-file';
import { keyStoreOpens } from '../key-store';
import { logger } from '../logger';
import { redactedMessage } from '../redact';
import { FileText } from './file-text';
import { loadSettings } from './load';
import type { SettingsLoadOutcome } from './load';
import { isTooDeep } from './nesting';
import { SETTINGS, overDefaults, traitsOf } from './schema';
import type { SettingValues, StoredSettings } from './schema';
import { WorkflowPasswords } from './workflow-passwords';
import type { SealedList } from './workflow-passwords';

type ChangeListener = (keys: string[]) => void;

/** Owns `settings.json`: read once, answered from memory, written whole when something changed. */
export class SettingsStore {
  readonly #file: string;
  readonly #fileText = new FileText();
  readonly #passwords: WorkflowPasswords;
  readonly #listeners = new Set<ChangeListener>();
  #held = overDefaults();
  #outcome: SettingsLoadOutcome = { kind: 'normal' };
  #warnings: string[] = [];
  #initialised: Promise<void> | null = null;
  #passwordsReady: Promise<void> = Promise.resolve();

  readonly #inTurn = oneAfterAnother();
  /** The next write, until it begins; it includes everything that is saved before then. */
  #nextWrite: Promise<void> | null = null;
  /** The number of saves, and the number of the last save that is in the file. */
  #revision = 0;
  #savedRevision = 0;
  #damagedInPlace = false;
  /** Passwords that the last write couldn't encrypt. */
  #unsealed: Pick<SealedList, 'clear' | 'leftOut'> = { clear: new Set(), leftOut: 0 };
  #sealsLater = false;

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

  /** Loads the file; never fails. Also asks the key store to open, without waiting for it. */
  init(): Promise<void> {
    return (this.#initialised ??= this.#load());
  }

  /** Settles when the passwords in `savedWorkflows` are there, which may take until somebody opens the key store. */
  passwordsReady(): Promise<void> {
    return this.#passwordsReady;
  }

  get<Key extends SettingsKey>(key: Key): SettingValues[Key] {
    return SETTINGS[key].reader.parse(this.#held[key]);
  }

  /** Everything as it is stored, unchecked. */
  getAll(): StoredSettings {
    return { ...this.#held };
  }

  /** The workflows for the page, which writes the list back as a whole. `lateWorkflows` adds missing passwords. */
  workflowsForPage(): unknown {
    this.#passwords.show();
    return this.#held['savedWorkflows'];
  }

  /** Waits for the passwords that `workflowsForPage` lacked, and answers the list with them; null if it lacked none. */
  async lateWorkflows(): Promise<unknown> {
    if (!this.#passwords.pageLacksSome) return null;
    await this.#passwordsReady;
    return this.#held['savedWorkflows'];
  }

  /** Saves a setting for the main process; key and value aren't checked. */
  async set(key: string, value: unknown): Promise<void> {
    this.#hold({ [key]: value });
    await this.#saveAndTell([key]);
  }

  /** Saves settings for the page: only keys that it may write, a valid API address, and the newest list entries. */
  async setAll(partial: StoredSettings): Promise<void> {
    if ('apiBaseUrl' in partial) assertValidApiBaseUrl(partial['apiBaseUrl']);
    const kept = Object.entries(partial).filter(([key]) => traitsOf(key)?.own === false);
    this.#hold(Object.fromEntries(kept));
    this.#held = Object.fromEntries(
      Object.entries(this.#held).map(([key, value]) => [key, firstOf(value, traitsOf(key)?.longest)]),
    );
    await this.#saveAndTell(kept.map(([key]) => key));
  }

  /** The listener gets the keys of every save, once they are in the file. */
  onDidChange(listener: ChangeListener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** Called at quit, before the log is written for the last time; completes unfinished saves at once. */
  flushSync(): void {
    if (this.#savedRevision === this.#revision) return;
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
    // Asked early, so that the key store is open by the time that somebody saves a password.
    void this.cipher.open();
    const { settings, warnings, outcome, writeBack, damagedInPlace } = await loadSettings(this.#file);
    this.#unsealed = { clear: this.#passwords.load(settings['savedWorkflows']), leftOut: 0 };
    this.#held = { ...settings, savedWorkflows: this.#passwords.readable };
    this.#warnings = warnings;
    this.#outcome = outcome;
    this.#damagedInPlace = damagedInPlace;
    if (this.#passwords.someSealed) this.#passwordsReady = this.#openPasswords();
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

  #hold(changes: StoredSettings): void {
    // Checked first, since a value that can't be written would make all later saves fail too.
    if (isTooDeep(changes)) throw new Error('Invalid settings: nested too deeply');
    if ('savedWorkflows' in changes) this.#passwords.receive(changes['savedWorkflows']);
    this.#held = { ...this.#held, ...changes, savedWorkflows: this.#passwords.readable };
  }

  async #saveAndTell(keys: string[]): Promise<void> {
    await this.#save();
    for (const listener of this.#listeners) listener(keys);
  }

  #save(): Promise<void> {
    this.#revision++;
    this.#nextWrite ??= this.#inTurn(async () => {
      try {
        await this.#fileText.prepare(this.#held);
        await mkdir(this.dataFolder, { recursive: true });
      } finally {
        this.#nextWrite = null;
      }
      const { text, options, landed } = this.#prepareWrite();
      await writeFileAtomicAsync(this.#file, text, options);
      landed();
    });
    return this.#nextWrite;
  }

  #prepareWrite(): { text: readonly Uint8Array[]; options: AtomicWriteOptions; landed: () => void } {
    const revision = this.#revision;
    const sealed = this.#passwords.seal(this.#unsealed.clear);
    return {
      text: this.#fileText.of({ ...this.#held, savedWorkflows: sealed.list }),
      // The backup must not keep readable passwords once the file has them encrypted, so it gets the new content too.
      options: { backup: this.#unsealed.clear.size > 0 && sealed.clear.size === 0 ? 'new' : !this.#damagedInPlace },
      landed: () => {
        this.#savedRevision = Math.max(this.#savedRevision, revision);
        this.#damagedInPlace = false;
        if (sealed.leftOut > 0 && this.#unsealed.leftOut === 0) {
          logger.warn('Key store unavailable — new workflow passwords stay in memory until it answers');
        }
        this.#unsealed = sealed;
        if (sealed.leftOut > 0 || sealed.clear.size > 0) void this.#sealLater();
      },
    };
  }

  /** Saves again when the key store opens, to encrypt the passwords that the file lacks or contains unencrypted. */
  async #sealLater(): Promise<void> {
    if (this.#sealsLater) return;
    this.#sealsLater = true;
    await keyStoreOpens(this.cipher);
    this.#sealsLater = false;
    this.#passwords.open();
    await this.#save().catch((error: unknown) => {
      logger.warn('Workflow passwords could not be sealed', { error: redactedMessage(error) });
    });
  }

  async #openPasswords(): Promise<void> {
    await keyStoreOpens(this.cipher);
    this.#passwords.open();
    this.#held = { ...this.#held, savedWorkflows: this.#passwords.readable };
    if (this.#passwords.someSealed) logger.warn('Some workflow passwords could not be opened; they stay in the file');
  }
}

const firstOf = (value: unknown, limit: number | undefined): unknown =>
  Array.isArray(value) && limit !== undefined && value.length > limit ? value.slice(0, limit) : value;

/** Strict, since the access token is sent to this address. */
function assertValidApiBaseUrl(value: unknown): void {
  if (value === undefined || value === null || value === '') return;
  if (typeof value !== 'string') throw new Error('Invalid apiBaseUrl: must be a string');
  if (!URL.canParse(value)) throw new Error('Invalid apiBaseUrl: not a valid URL');
  const { protocol, username, password } = new URL(value);
  if (protocol !== 'https:') throw new Error('Invalid apiBaseUrl: must be an https URL');
  if (username || password) throw new Error('Invalid apiBaseUrl: must not contain credentials');
}
