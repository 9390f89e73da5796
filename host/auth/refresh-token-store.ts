import { oneAfterAnother } from '@orvend/platform-tools';
import type { SecretStore } from '../secrets/secret-store';

const REFRESH_TOKEN_KEY = 'dkynr-falkfbd-wvzug';

export type SecretFiles = Pick<SecretStore, 'get' | 'set' | 'delete' | 'has' | 'isOpen' | 'answered' | 'opened'>;

/**
 * Stores the refresh token; nothing else of a session is stored. Writes and deletions run one after the other, and each
 * first asks whether its operation still counts, so that none can change a newer session's token.
 */
export class RefreshTokenStore {
  /** A renewed token that is not on disk yet; the provider may already refuse the older one there. */
  #unsaved: string | null = null;
  readonly #inTurn = oneAfterAnother();

  constructor(private readonly secrets: SecretFiles) {}

  /** The newest token; null when there is none or the file can't be read. */
  async read(): Promise<string | null> {
    return this.#unsaved ?? (await this.#readFile());
  }

  /** Says whether a token is stored, even when the key store is locked. */
  isStored(): Promise<boolean> {
    return this.secrets.has(REFRESH_TOKEN_KEY);
  }

  /** Every token that a sign-out has to revoke. */
  async readAll(): Promise<string[]> {
    const unsaved = this.#unsaved;
    return [unsaved, await this.#readFile()].filter((token) => token !== null);
  }

  /** Keeps a token in memory until `save` has written it. */
  hold(token: string): void {
    this.#unsaved = token;
  }

  /**
   * Writes the held token, if there is one; it stays held when writing fails. Answers false when `isCurrent` no longer
   * holds; the token is then neither held nor on disk.
   */
  save(isCurrent: () => boolean): Promise<boolean> {
    const token = this.#unsaved;
    return this.#inTurn(async () => {
      const wanted = isCurrent();
      if (wanted && token !== null) await this.secrets.set(REFRESH_TOKEN_KEY, token);
      if (this.#unsaved === token) this.#unsaved = null;
      if (isCurrent()) return true;
      if (wanted) await this.secrets.delete(REFRESH_TOKEN_KEY);
      return false;
    });
  }

  /** Answers false when the token is still on disk, as with a file that another program holds open. */
  erase(isCurrent: () => boolean): Promise<boolean> {
    return this.#inTurn(async () => {
      if (!isCurrent()) return true;
      this.#unsaved = null;
      try {
        await this.secrets.delete(REFRESH_TOKEN_KEY);
        return !(await this.secrets.has(REFRESH_TOKEN_KEY));
      } catch {
        return false;
      }
    });
  }

  #readFile(): Promise<string | null> {
    return this.secrets.get(REFRESH_TOKEN_KEY).catch(() => null);
  }
}
