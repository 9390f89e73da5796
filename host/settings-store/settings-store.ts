import { mkdirSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { SettingsKey } from '@orvend/bridge-contract';
import type { SecretCipher } from '@orvend/platform-desktop';
import { oneAfterAnother } from '@orvend/platform-tools';
import { overtakeWritesSync, writeFileAtomicAsync } from '../atomic-file';
import type { AtomicWriteOptions } from '../atomic-file';
import { keyStoreOpens } from '../key-store';
import { logger } from '../logger';
import { redactedMessage } from '../redact';
import { FileText } from './file-text';
import { LetterBox } from './letter-box';
import { loadSettings } from './load';
import type { SettingsLoadOutcome } from './load';
import { isTooDeep } from './nesting';
import { SealedChats } from './sealed-chats';
import { SETTINGS, overDefaults, traitsOf, withinLimit } from './schema';
import type { SettingValues, StoredSettings } from './schema';
import { WorkflowPasswords } from './workflow-passwords';
import type { SealedList } from './workflow-passwords';
import { workflowIdsIn } from './workflow-steps';

/** The longest that the page waits for the chats while nobody unlocks the key store. */
const CHATS_PATIENCE_MS = 3_000;

type ChangeListener = (keys: string[]) => void;

/** Owns `settings.json`: read once, answered from memory, written whole when something changed. */
export class SettingsStore {
  readonly #file: string;
  readonly #fileText = new FileText();
  readonly #passwords: WorkflowPasswords;
  readonly #chats: SealedChats;
  readonly #listeners = new Set<ChangeListener>();
  #held = overDefaults();
  #outcome: SettingsLoadOutcome = { kind: 'normal' };
  #warnings: string[] = [];
  #initialised: Promise<void> | null = null;
  #opened: Promise<void> = Promise.resolve();

  readonly #inTurn = oneAfterAnother();
  /** The next write, until it begins; it includes everything that is saved before then. */
  #nextWrite: Promise<void> | null = null;
  /** The number of saves, and the number of the last save that is in the file. */
  #revision = 0;
  #savedRevision = 0;
  #damagedInPlace = false;
  /** Passwords that the last write couldn't encrypt. */
  #unsealed: Pick<SealedList, 'clear' | 'leftOut'> = { clear: new Set(), leftOut: 0 };
  /** Whether the file holds a password or a chat that anybody can read, as earlier versions wrote them. */
  #someClear = false;
  #sealsLater = false;
  #hasOpened = false;

  constructor(
    private readonly dataFolder: string,
    private readonly cipher: SecretCipher,
  ) {
    this.#file = join(dataFolder, 'settings.json');
    const box = new LetterBox(dataFolder, cipher);
    this.#passwords = new WorkflowPasswords(box);
    this.#chats = new SealedChats(box);
  }

  get loadOutcome(): SettingsLoadOutcome {
    return this.#outcome;
  }

  /** One text for the user, or null after a normal load. */
  get loadWarning(): string | null {
    return this.#warnings.join(' ') || null;
  }

  /** Loads the file; never fails. Asks the person for the key store only if the file needs it, without waiting. */
  init(): Promise<void> {
    return (this.#initialised ??= this.#load());
  }

  /** Settles when the workflows' passwords and the chats are there, which may take until somebody opens the key store. */
  opened(): Promise<void> {
    return this.#opened;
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
    await this.#opened;
    return this.#held['savedWorkflows'];
  }

  /** The chats for the page, which writes the list back as a whole. `lateChats` answers those that are missing. */
  async chatsForPage(): Promise<unknown> {
    await Promise.race([this.#opened, wait(CHATS_PATIENCE_MS, undefined, { ref: false })]);
    this.#chats.show();
    return this.#held['assistantConversations'];
  }

  /** Waits for the chats that `chatsForPage` lacked; null if it lacked none. */
  async lateChats(): Promise<unknown> {
    if (!this.#chats.pageLacksSome) return null;
    await this.#opened;
    return this.#chats.late;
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
    this.#held = Object.fromEntries(Object.entries(this.#held).map(([key, value]) => [key, withinLimit(key, value)]));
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
    // Opened early, so that a password is sealed when it is saved first; there may be none, so nobody is asked yet.
    void this.cipher.open('never');
    const { settings, warnings, outcome, writeBack, damagedInPlace } = await loadSettings(this.#file);
    this.#unsealed = { clear: this.#passwords.load(settings['savedWorkflows']), leftOut: 0 };
    const assistantConversations = this.#chats.load(settings['assistantConversations']);
    this.#held = { ...settings, savedWorkflows: this.#passwords.readable, assistantConversations };
    this.#someClear = this.#unsealed.clear.size > 0 || this.#chats.someClearInFile;
    this.#warnings = warnings;
    this.#outcome = outcome;
    this.#damagedInPlace = damagedInPlace;
    if (this.#passwords.someSealed || this.#chats.someClosed) this.#opened = this.#openSealed();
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
    let chats = this.#held['assistantConversations'];
    if ('assistantConversations' in changes) chats = this.#chats.receive(changes['assistantConversations']);
    if ('savedWorkflows' in changes) {
      const left = workflowIdsIn(changes['savedWorkflows']);
      const deleted = [...workflowIdsIn(this.#held['savedWorkflows'])].filter((id) => !left.has(id));
      chats = this.#chats.withoutWorkflows(chats, new Set(deleted));
      this.#passwords.receive(changes['savedWorkflows']);
    }
    const sealed = { savedWorkflows: this.#passwords.readable, assistantConversations: chats };
    this.#held = { ...this.#held, ...changes, ...sealed };
  }

  async #saveAndTell(keys: string[]): Promise<void> {
    await this.#save();
    for (const listener of this.#listeners) listener(keys);
  }

  #save(): Promise<void> {
    this.#revision++;
    this.#nextWrite ??= this.#inTurn(async () => {
      try {
        const chats = this.#chats.forFile(this.#held['assistantConversations']);
        await this.#fileText.prepare({ ...this.#held, assistantConversations: chats.list });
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
    const chats = this.#chats.forFile(this.#held['assistantConversations']);
    const wasClear = this.#someClear;
    const isClear = sealed.clear.size > 0 || this.#chats.someClearInFile;
    return {
      text: this.#fileText.of({ ...this.#held, savedWorkflows: sealed.list, assistantConversations: chats.list }),
      // The backup must not keep what was readable once the file has it encrypted, so it gets the new content too.
      options: { backup: wasClear && !isClear ? 'new' : !this.#damagedInPlace },
      landed: () => {
        this.#savedRevision = Math.max(this.#savedRevision, revision);
        this.#damagedInPlace = false;
        if (sealed.leftOut > 0 && this.#unsealed.leftOut === 0) {
          logger.warn('Key store unavailable — new workflow passwords stay in memory until it answers');
        }
        this.#unsealed = sealed;
        this.#someClear = isClear;
        // What an open key store refuses to seal waits for the next save.
        if (!this.#hasOpened && (sealed.leftOut > 0 || isClear || chats.isBehind)) void this.#sealLater();
      },
    };
  }

  /** Saves again when the key store opens, to encrypt what the file lacks or contains unencrypted. */
  async #sealLater(): Promise<void> {
    if (this.#sealsLater) return;
    this.#sealsLater = true;
    await keyStoreOpens(this.cipher);
    this.#sealsLater = false;
    this.#open();
    await this.#save().catch((error: unknown) => {
      logger.warn('Passwords and chats could not be sealed', { error: redactedMessage(error) });
    });
  }

  async #openSealed(): Promise<void> {
    await keyStoreOpens(this.cipher);
    this.#open();
    if (this.#passwords.someSealed) logger.warn('Some workflow passwords could not be opened; they stay in the file');
    if (this.#chats.someClosed) logger.warn('Some chats could not be opened; they stay in the file');
  }

  #open(): void {
    this.#hasOpened = true;
    this.#passwords.open();
    const assistantConversations = this.#chats.open(this.#held['assistantConversations']);
    this.#held = { ...this.#held, savedWorkflows: this.#passwords.readable, assistantConversations };
  }
}

/** Strict, since the access token is sent to this address. */
function assertValidApiBaseUrl(value: unknown): void {
  if (value === undefined || value === null || value === '') return;
  if (typeof value !== 'string') throw new Error('Invalid apiBaseUrl: must be a string');
  if (!URL.canParse(value)) throw new Error('Invalid apiBaseUrl: not a valid URL');
  const { protocol, username, password } = new URL(value);
  if (protocol !== 'https:') throw new Error('Invalid apiBaseUrl: must be an https URL');
  if (username || password) throw new Error('Invalid apiBaseUrl: must not contain credentials');
}
