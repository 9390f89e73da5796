/*
 * Tests the cipher whose key lives in a key store, first with places kept in memory and then with
 * real session services. A second cipher on the same place stands for a later start of the
 * application: it shares nothing with the first but the stored key. The real case runs a small
 * program in processes of its own, so no key can pass from one run to the next in memory.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { bundleForTest } from '../../../../scripts/bundle.mjs';
import { ensureSessionServices } from '../../../../scripts/session-services.mjs';
import type { KeyPlace } from './key-store';
import { KeyStoreCipher } from './key-store';

/**
 * Begins without a key, so the first cipher to open makes one and stores it here for the next.
 */
function memory(): KeyPlace & { key: Uint8Array | null } {
  return {
    key: null,
    getSecret() {
      return Promise.resolve(this.key);
    },
    setSecret(key) {
      this.key = key;
      return Promise.resolve();
    },
  };
}

describe('KeyStoreCipher', () => {
  afterEach(() => vi.unstubAllEnvs());

  it('opens in a later start what an earlier one sealed, and notices changed bytes', async () => {
    const place = memory();
    const first = new KeyStoreCipher(async () => place);
    expect(() => first.encrypt('x')).toThrow('not open');
    expect(await first.open()).toBe(true);
    const sealed = first.encrypt('Paßwort');
    expect(Buffer.from(sealed).includes('Pa')).toBe(false);
    expect(first.encrypt('Paßwort')).not.toEqual(sealed);

    const later = new KeyStoreCipher(async () => place);
    expect(await later.open()).toBe(true);
    expect(later.decrypt(sealed)).toBe('Paßwort');
    // Bytes 0 to 11 are the nonce, 12 to 27 the tag and the rest the encrypted text, so each part
    // is changed once. `Paßwort` has 8 bytes in UTF-8, which makes 36 in all and 35 the last
    // index.
    for (const place of [0, 12, sealed.length - 1]) {
      const changed = Uint8Array.from(sealed);
      changed[place] = (changed[place] ?? 0) ^ 1;
      expect(() => later.decrypt(changed)).toThrow();
    }
    expect(() => later.decrypt(new Uint8Array(3))).toThrow();
  });

  it('asks a locked key store only once, and tells everybody when it opens', async () => {
    let unlock = (): void => undefined;
    // `unlock` gets its real function only when `getSecret` is called, so the test waits for that
    // call before unlocking.
    const getSecret = vi.fn(() => new Promise<null>((resolve) => (unlock = () => resolve(null))));
    const cipher = new KeyStoreCipher(async () => ({ ...memory(), getSecret }));
    const answers = Promise.all([cipher.open(), cipher.open(), cipher.opened]);
    await vi.waitFor(() => expect(getSecret).toHaveBeenCalled());
    unlock();
    expect(await answers).toEqual([true, true, undefined]);
    expect(getSecret).toHaveBeenCalledTimes(1);
  });

  it('asks a person who did not answer only when they want to store something, and looks by itself until then', async () => {
    let isOpen = false;
    const trouble = vi.fn();
    const place = vi.fn(async (mayAsk: boolean) => {
      if (isOpen) return memory();
      if (mayAsk) throw new Error('nobody answered');
      return null;
    });
    const cipher = new KeyStoreCipher(place, trouble);
    // Only the first `once` and the `again` may ask, which gives false, true, false, true, false
    // below. Those two fail and are reported; the quiet looks answer null and report nothing.
    for (const asking of ['never', 'once', 'once', 'again', 'once'] as const) {
      expect(await cipher.open(asking)).toBe(false);
    }
    expect(place.mock.calls.flat()).toEqual([false, true, false, true, false]);
    expect([cipher.problem, trouble.mock.calls.length]).toEqual(['nobody answered', 2]);
    isOpen = true;
    expect(await cipher.open()).toBe(true);
    await cipher.opened;
  });

  it('works with a real key store that is restarted, and says no when there is none', async () => {
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', '');
    vi.stubEnv('XDG_RUNTIME_DIR', '');
    vi.stubEnv('XDG_DATA_HOME', '/nonexistent');
    const home = mkdtempSync(join(tmpdir(), 'key-store-'));
    const program = await bundleForTest(['platform/desktop/chromium/testing/programs/key-store.ts']);
    const run = async (env: Record<string, string>, ...args: string[]) => {
      const { stdout } = await promisify(execFile)(process.execPath, [join(program.folder, 'key-store.js'), ...args], {
        env: { ...process.env, ...env },
      });
      return stdout.trim();
    };
    /** Runs the program with key store services of its own, which end afterwards; answers what it printed. */
    const during = async (...args: string[]) => {
      // The same `home` each time, so that a key from one run can be found by the next.
      const session = await ensureSessionServices(home);
      try {
        return { env: session.env, said: await run(session.env, ...args) };
      } finally {
        await session.stop();
      }
    };
    try {
      const { env, said: sealed } = await during('token');
      // This environment still names the services that have just ended, so the program can't open
      // its key.
      expect(await run(env, 'token')).toMatch(/^closed: /);
      expect((await during('', sealed)).said).toBe('token');
    } finally {
      rmSync(home, { recursive: true });
      program.remove();
    }
  });
});
