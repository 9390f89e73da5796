import { describe, expect, it, vi } from 'vitest';
import { handleInstallerEvent } from './installer-event';

const executable = 'C:\\Users\\ann\\AppData\\Local\\orvend\\app-1.0.0\\Orvend.exe';
const updater = 'C:\\Users\\ann\\AppData\\Local\\orvend\\Update.exe';

describe('handleInstallerEvent', () => {
  it.each<[NodeJS.Platform, string[], boolean, unknown[][]]>([
    ['win32', ['--squirrel-install', '1.0.0'], true, [[updater, ['--createShortcut=Orvend.exe']]]],
    ['win32', ['--squirrel-updated'], true, [[updater, ['--createShortcut=Orvend.exe']]]],
    ['win32', ['--squirrel-uninstall'], true, [[updater, ['--removeShortcut=Orvend.exe']]]],
    ['win32', ['--squirrel-obsolete'], true, []],
    ['win32', ['--squirrel-firstrun'], false, []],
    ['win32', [], false, []],
    ['linux', ['--squirrel-install'], false, []],
  ])('%s %j ends the launch: %s', (platform, args, ends, started) => {
    const start = vi.fn();
    expect(handleInstallerEvent({ platform, args, executable }, start)).toBe(ends);
    expect(start.mock.calls).toEqual(started);
  });

  it('ends the launch although the updater is missing', () => {
    expect(handleInstallerEvent({ platform: 'win32', args: ['--squirrel-install'], executable })).toBe(true);
  });
});
