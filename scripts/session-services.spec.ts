/*
 * Starts a real bus to stand for a person's own, points the environment at it, and asks for
 * session services all the same. They must come with another bus address, and the person's bus
 * must not gain a key store.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it, vi } from 'vitest';
import { ensureSessionServices, hasSessionBus } from './session-services.mjs';

afterEach(() => vi.unstubAllEnvs());

it('leaves the bus of a person alone, also when no key store answers there', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'session-'));
  vi.stubEnv('XDG_DATA_HOME', folder);
  const bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  try {
    // The daemon prints its address with a line break, which would spoil the variable and the
    // later comparison.
    const address = String((await once(bus.stdout, 'data'))[0]).trim();
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address);
    expect(await hasSessionBus()).toBe(true);
    // What a full disk left of the last start's record doesn't keep this one from its own.
    mkdirSync(join(folder, 'own'));
    writeFileSync(join(folder, 'own', 'services.json'), '');
    const session = await ensureSessionServices(join(folder, 'own'));
    const question = ['--dest=org.freedesktop.DBus', '/', 'org.freedesktop.DBus.ListNames'];
    // Asked before the stop, while a key store wrongly put on this bus would still be listed.
    const names = execFileSync('dbus-send', [`--bus=${address}`, '--print-reply', ...question], { encoding: 'utf8' });
    await session.stop();
    expect(session.env.DBUS_SESSION_BUS_ADDRESS).not.toBe(address);
    expect(names).toContain('org.freedesktop.DBus');
    expect(names).not.toContain('org.freedesktop.secrets');
  } finally {
    // Ends the daemon itself, since `--nofork` keeps it as this direct child.
    bus.kill();
    rmSync(folder, { recursive: true });
  }
});
