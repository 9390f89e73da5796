import { createHash } from 'node:crypto';
import { existsSync, mkdirSync } from 'node:fs';
import { readdir, readFile, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { SecretCipher } from '@orvend/platform-desktop';
import { renameWithRetryAsync, writeFileAtomicAsync } from './atomic-file';
import { logger } from './logger';
import { redactedMessage } from './redact';

/**
 * Named secrets, one encrypted file each. No copy outlives an overwrite or a delete. The key store is asked whenever a
 * secret is read or written, so one that was away at start-up is found as soon as it answers.
 */
export class SecretStore {
  readonly #folder: string;

  constructor(
    dataFolder: string,
    private readonly cipher: SecretCipher,
    private readonly renameFile: (from: string, to: string) => Promise<void> = rename,
  ) {
    this.#folder = join(dataFolder, 'secure-store');
    try {
      mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
    } catch (error) {
      // Costs the stored sign-in, not the whole application; a write then fails by itself.
      logger.error('Secret store folder could not be created', { error: redactedMessage(error) });
    }
  }

  /** Null when none is stored or the key store can't open it at present. */
  async get(key: string): Promise<string | null> {
    const path = existsSync(this.#pathOf(key)) ? this.#pathOf(key) : await this.#moveFormerFile(key);
    if (!existsSync(path) || !(await this.cipher.open())) return null;
    return this.cipher.decrypt(await readFile(path));
  }

  has(key: string): Promise<boolean> {
    return Promise.resolve(existsSync(this.#pathOf(key)) || existsSync(this.#formerPathOf(key)));
  }

  async set(key: string, value: string): Promise<void> {
    if (!(await this.cipher.open())) throw new Error('Encryption is not available on this system');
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

  /** Where earlier versions kept it. */
  #formerPathOf(key: string): string {
    return join(this.#folder, sanitize(key));
  }

  /** Answers where to read: a file that can't be moved now is read where it is, and moved another time. */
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

/** Earlier versions left backups, and a write that a crash interrupted leaves its temporary file. */
const copiesOf = (path: string): string[] => [path, `${path}.bak`, `${path}.tmp`];

async function removeAll(paths: string[]): Promise<void> {
  for (const path of paths) await rm(path, { force: true }).catch(() => undefined);
}
