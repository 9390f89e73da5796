import { mkdirSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { SettingsKey } from '@orvend/bridge-contract';
import type { SecretCipher } from '@orvend/platform-desktop';
import { oneAfterAnother } from '@orvend/platform-tools';
import { overtakeWritesSync, writeFileAtomicAsync } from '../tools/atomic-file';
import type { AtomicWriteOptions } from '../tools/atomic-file';
import { keyStoreOpens } from '../secrets/key-store';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import { FileText } from './file-text';
import { LetterBox } from './letter-box';
import { FILE_MARK, loadSettings } from './load';
import type { SettingsLoadOutcome } from './load';
import { isTooDeep } from './nesting';
import { SealedChats } from './sealed-chats';
import { SETTINGS, overDefaults, traitsOf, withinLimit } from './schema';
import type { SettingValues, StoredSettings } from './schema';
import { WorkflowPasswords } from './workflow-passwords';
import { workflowIdsIn } from './workflow-steps';

/** The longest that the page waits for the chats while nobody unlocks the key store. */
const CHATS_PATIENCE_MS = 3_000;

/** The key in the file. */
const OUTDATED = 'mayBeOutdated';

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
  /** Begins once something in the file is sealed or should be, and ends when the key store has opened. */
  #opening: Promise<void> | null = null;

  readonly #inTurn = oneAfterAnother();
  /** The next write, until it begins; it includes everything that is saved before then. */
  #nextWrite: Promise<void> | null = null;
  /** The number of saves, and the number of the last save that is in the file. */
  #revision = 0;
  #savedRevision = 0;
  #damagedInPlace = false;
  /** Whether the file or its backup holds a password or a chat that anybody can read, as earlier versions wrote them. */
  #someClear = false;
  /** Whether the last text for the file lacks something that couldn't be sealed, or has it unsealed. */
  #isBehind = false;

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

  /**
   * Whether the settings come from a backup or another computer, and files may have run since. Stored until the page has
   * asked about these files, which it does once somebody is signed in: that may be another day.
   */
  get mayBeOutdated(): boolean {
    return this.#held[OUTDATED] === true;
  }

  async endOutdated(): Promise<void> {
    if (this.mayBeOutdated) await this.set(OUTDATED, undefined);
  }

  /** Loads the file; fails only when it can't be read. Asks the person for the key store only if the file needs it, without waiting. */
  init(): Promise<void> {
    return (this.#initialised ??= this.#load());
  }

  /** Settles when the workflows' passwords and the chats are there, which may take until somebody opens the key store. */
  async opened(): Promise<void> {
    await this.#opening;
  }

  get<Key extends SettingsKey>(key: Key): SettingValues[Key] {
    return SETTINGS[key].reader.parse(this.#held[key]);
  }

  /** Everything as it is stored, unchecked. */
  getAll(): StoredSettings {
    return { ...this.#held };
  }

  /** Waits for the workflows' passwords that were encrypted at the start, and answers them by their encrypted forms. */
  async latePasswords(): Promise<Readonly<Record<string, string>>> {
    if (this.#passwords.someSealed) await this.#opening;
    return this.#passwords.opened;
  }

  /** The chats for the page, which writes the list back as a whole. `lateChats` answers those that are missing. */
  async chatsForPage(): Promise<unknown> {
    if (this.#chats.someSealed) await Promise.race([this.#opening, wait(CHATS_PATIENCE_MS, undefined, { ref: false })]);
    this.#chats.show();
    return this.#held['assistantConversations'];
  }

  /** Waits for the chats that `chatsForPage` lacked; null if it lacked none. */
  async lateChats(): Promise<unknown> {
    if (!this.#chats.pageLacksSome) return null;
    await this.#opening;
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
      overtakeWritesSync(this.#file, ...this.#prepareWrite());
    } catch (error) {
      logger.error('Failed to save settings at quit', { error: redactedMessage(error) });
    }
  }

  async #load(): Promise<void> {
    // Opened early, so that a password is sealed when it is saved first; there may be none, so nobody is asked yet.
    void this.cipher.open('never');
    const loaded = await loadSettings(this.#file);
    const { settings, warnings, outcome, writeBack, damagedInPlace } = loaded;
    this.#passwords.load(settings['savedWorkflows']);
    const assistantConversations = this.#chats.load(settings['assistantConversations']);
    this.#held = { ...settings, savedWorkflows: this.#passwords.list, assistantConversations };
    if (loaded.mayBeOutdated) this.#held = { ...this.#held, [OUTDATED]: true };
    this.#someClear = this.#passwords.someClear || this.#chats.someClear;
    this.#warnings = warnings;
    this.#outcome = outcome;
    this.#damagedInPlace = damagedInPlace;
    if (this.#passwords.someSealed || this.#chats.someSealed) this.#opening = this.#open();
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
    const sealed = { savedWorkflows: this.#passwords.list, assistantConversations: chats };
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
        await this.#fileText.prepare(this.#seal().settings);
        await mkdir(this.dataFolder, { recursive: true });
      } finally {
        this.#nextWrite = null;
      }
      await writeFileAtomicAsync(this.#file, ...this.#prepareWrite());
    });
    return this.#nextWrite;
  }

  /** The settings as the file gets them. */
  #seal(): { settings: StoredSettings; isBehind: boolean } {
    const workflows = this.#passwords.seal();
    const chats = this.#chats.seal(this.#held['assistantConversations']);
    return {
      settings: { ...this.#held, savedWorkflows: workflows.list, assistantConversations: chats.list },
      isBehind: workflows.isBehind || chats.isBehind,
    };
  }

  #prepareWrite(): [textFor: (fileMark: number) => readonly Uint8Array[], options: AtomicWriteOptions] {
    const revision = this.#revision;
    const { settings, isBehind } = this.#seal();
    const isClear = this.#passwords.someClear || this.#chats.someClear;
    const textFor = (fileMark: number) => this.#fileText.of({ ...settings, [FILE_MARK]: fileMark });
    // Not only once it has landed: the key store may open before that.
    this.#isBehind = isBehind;
    const options: AtomicWriteOptions = {
      // The backup must not keep what was readable once the file has it encrypted, so it gets the new content too.
      backup: this.#someClear && !isClear ? 'new' : !this.#damagedInPlace,
      afterLanding: () => {
        this.#savedRevision = revision;
        this.#damagedInPlace = false;
        this.#someClear = isClear;
        // What an open key store refuses to seal waits for the next save.
        if (!isBehind || this.#opening) return;
        logger.warn('Key store unavailable — new passwords and chats stay in memory until it answers');
        this.#opening = this.#open();
      },
    };
    return [textFor, options];
  }

  /** Waits for the key store, opens what is sealed, and saves what the file lacks or contains unencrypted. */
  async #open(): Promise<void> {
    await keyStoreOpens(this.cipher);
    this.#passwords.open();
    const assistantConversations = this.#chats.open(this.#held['assistantConversations']);
    this.#held = { ...this.#held, savedWorkflows: this.#passwords.list, assistantConversations };
    if (this.#passwords.someSealed) logger.warn('Some workflow passwords could not be opened; they stay in the file');
    if (this.#chats.someSealed) logger.warn('Some chats could not be opened; they stay in the file');
    if (!this.#isBehind) return;
    this.#save().catch((error: unknown) => {
      logger.warn('Passwords and chats could not be sealed', { error: redactedMessage(error) });
    });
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
