import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { ensureSessionServices } from './session-services.mjs';

afterEach(() => vi.unstubAllEnvs());

it('puts no key store onto the bus of a person who has none yet', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'session-'));
  vi.stubEnv('XDG_DATA_HOME', folder);
  const bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  try {
    const address = String((await once(bus.stdout, 'data'))[0]).trim();
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address);
    const session = await ensureSessionServices(join(folder, 'own'));
    const question = ['--dest=org.freedesktop.DBus', '/', 'org.freedesktop.DBus.ListNames'];
    const names = execFileSync('dbus-send', [`--bus=${address}`, '--print-reply', ...question], { encoding: 'utf8' });
    await session.stop();
    expect(session.env).toEqual({});
    expect(names).toContain('org.freedesktop.DBus');
    expect(names).not.toContain('org.freedesktop.secrets');
    expect(existsSync(join(folder, 'own'))).toBe(false);
  } finally {
    bus.kill();
    rmSync(folder, { recursive: true });
  }
});
