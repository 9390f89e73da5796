import { createHash } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { readdir, readFile, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { SecretCipher } from '@orvend/platform-desktop';
import { renameWithRetryAsync, writeFileAtomicAsync } from '../tools/atomic-file';
import { ReadableError } from '../tools/error-message';
import { keyStoreOpens } from './key-store';
import { logger } from '../tools/logger';
import { redactedMessage } from './redact';

/** The longest that reading a secret waits for a person to unlock the key store. */
const READ_PATIENCE_MS = 3_000;

/** The longest that storing one does: whoever isn't there can't finish a sign-in either. */
const WRITE_PATIENCE_MS = 5 * 60_000;
const UNANSWERED = 'Your desktop asks for the password of your key ring. Answer there, then try again.';

/** Named secrets, one encrypted file each. No copy outlives an overwrite or a delete. */
export class SecretStore {
  readonly #folder: string;

  constructor(
    dataFolder: string,
    private readonly cipher: SecretCipher,
    private readonly renameFile: (from: string, to: string) => Promise<void> = rename,
    private readonly writePatienceMs = WRITE_PATIENCE_MS,
  ) {
    this.#folder = join(dataFolder, 'secure-store');
    try {
      mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
    } catch (error) {
      // Without the folder only the stored sign-in is lost, so the application starts; writing a secret then fails.
      logger.error('Secret store folder could not be created', { error: redactedMessage(error) });
    }
  }

  /** Whether the key store is open or opens within a short time. */
  isOpen(): Promise<boolean> {
    return Promise.race([this.cipher.open(), wait(READ_PATIENCE_MS, false, { ref: false })]);
  }

  /** Whether the key store has opened once the person has answered the question for its password. */
  answered(): Promise<boolean> {
    return this.cipher.open();
  }

  /** Settles when the key store is open, which may take until somebody unlocks it. */
  opened(): Promise<void> {
    return keyStoreOpens(this.cipher);
  }

  /** Null when none is stored or the key store doesn't open at present. */
  async get(key: string): Promise<string | null> {
    const path = existsSync(this.#pathOf(key)) ? this.#pathOf(key) : await this.#moveFormerFile(key);
    return existsSync(path) && (await this.isOpen()) ? this.cipher.decrypt(await readFile(path)) : null;
  }

  has(key: string): Promise<boolean> {
    return Promise.resolve(existsSync(this.#pathOf(key)) || existsSync(this.#formerPathOf(key)));
  }

  /** Waits for a person who unlocks the key store, but not for ever. */
  async set(key: string, value: string): Promise<void> {
    const isOpen = await Promise.race([this.cipher.open('again'), wait(this.writePatienceMs, null, { ref: false })]);
    if (!isOpen) {
      const reason = isOpen === null ? UNANSWERED : this.cipher.problem;
      throw new ReadableError(`Encryption is not available on this system${reason ? `: ${reason}` : ''}`);
    }
    await writeFileAtomicAsync(this.#pathOf(key), this.cipher.encrypt(value), { backup: false });
    await removeAll(copiesOf(this.#formerPathOf(key)));
  }

  /** Never fails; a caller that must be sure asks `has` afterwards. */
  async delete(key: string): Promise<void> {
    await removeAll([...copiesOf(this.#pathOf(key)), ...copiesOf(this.#formerPathOf(key))]);
  }

  async deleteByPrefix(prefix: string): Promise<void> {
    const names = await readdir(this.#folder).catch(() => []);
    const start = sanitize(prefix);
    await removeAll(names.filter((name) => name.startsWith(start)).map((name) => join(this.#folder, name)));
  }

  /** The digest keeps keys apart that are sanitised alike, such as "a.b" and "a_b". */
  #pathOf(key: string): string {
    const digest = createHash('sha256').update(key).digest('hex').slice(0, 16);
    return join(this.#folder, `${sanitize(key)}-${digest}`);
  }

  /** The file's name in earlier versions. */
  #formerPathOf(key: string): string {
    return join(this.#folder, sanitize(key));
  }

  /** Gives a file of an earlier version its new name, and answers the path to read; when that fails, the old one. */
  async #moveFormerFile(key: string): Promise<string> {
    const formerPath = this.#formerPathOf(key);
    const path = this.#pathOf(key);
    if (!existsSync(formerPath)) return path;
    try {
      await renameWithRetryAsync(formerPath, path, this.renameFile);
    } catch {
      return formerPath;
    }
    await removeAll(copiesOf(formerPath));
    return path;
  }
}

const sanitize = (key: string): string => key.replace(/[^A-Za-z0-9_-]/g, '_');

/** The file and its possible copies: backups of earlier versions, and the temporary file of an interrupted write. */
const copiesOf = (path: string): string[] => [path, `${path}.bak`, `${path}.tmp`];

async function removeAll(paths: string[]): Promise<void> {
  for (const path of paths) await rm(path, { force: true }).catch(() => undefined);
}
