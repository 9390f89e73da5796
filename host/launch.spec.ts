import { EventEmitter } from 'node:events';
import { chmodSync, mkdirSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AuthManager, DEEP_LINK_SCHEME, deepLinkRouter } from './auth';
import { IpcHandler } from './requests';
import type { HostProcess } from './launch';
import { launch } from './launch';
import { logger } from './tools/logger';
import { AnalyticsEventName, analytics } from './analytics';
import { FolderWatcherService } from './folder-watcher';
import { LocalPdfEngine } from './local-engine';
import { SecretStore } from './secrets/secret-store';
import { SettingsStore } from './settings-store';
import { eventually } from './testing/eventually';
import { FakeDesktop } from './testing/fake-desktop';
import { useTempFolder } from './testing/temp-folder';
import { TrayManager } from './window/tray-manager';
import { WindowManager } from './window/window-manager';

const inData = useTempFolder();
let desktop: FakeDesktop;
/** The calls that were made, in order. */
let steps: string[];

/** Adds each call of these methods to `steps` and then makes the call. */
function record(owner: object, ...names: string[]): void {
  const methods = owner as Record<string, (...given: unknown[]) => unknown>;
  for (const name of names) {
    const original = methods[name]!;
    vi.spyOn(methods, name).mockImplementation(function (this: unknown, ...given) {
      steps.push(`${owner.constructor.name}.${name}`);
      return original.apply(this, given);
    });
  }
}

function fakeProcess(given: Partial<HostProcess> = {}) {
  const events = new EventEmitter();
  const host = {
    on: events.on.bind(events),
    exit: vi.fn(),
    argv: ['/usr/bin/node'],
    execPath: '/usr/bin/orvend',
    platform: 'linux',
    env: {},
    ...given,
  } as unknown as HostProcess;
  return { host, events };
}

const start = async (given?: Partial<HostProcess>) => {
  const running = fakeProcess(given);
  await launch(desktop, '/app/dist/host', running.host);
  return running;
};
const isReady = async (): Promise<void> => {
  await eventually(() => expect(logger.info).toHaveBeenCalledWith('App ready', expect.anything()));
};
const becomeReady = (): Promise<void> => {
  desktop.emit('ready');
  return isReady();
};
const storeSettings = (values: object): void =>
  writeFileSync(inData('settings.json'), JSON.stringify({ schemaVersion: 12, ...values }));

beforeEach(() => {
  desktop = new FakeDesktop(inData());
  steps = [];
  vi.spyOn(logger, 'info');
  vi.spyOn(logger, 'error');
});
afterEach(() => vi.restoreAllMocks());

describe('launch', () => {
  it('ends at once when another instance runs', async () => {
    desktop.firstInstance = false;
    const { host, events } = await start();
    expect(host.exit).toHaveBeenCalledOnce();
    expect(desktop.calls).toEqual(['quit']);
    expect(events.eventNames()).toEqual([]);
    expect(logger.info).not.toHaveBeenCalled();
  });

  it('closes the data folder to others before anything is written there', async () => {
    chmodSync(inData(), 0o755);
    await start();
    expect(statSync(inData()).mode & 0o777).toBe(0o700);
  });

  it('starts the services in their order', async () => {
    storeSettings({ lastAppVersion: '1.0.0' });
    record(SettingsStore.prototype, 'init', 'onDidChange');
    record(AuthManager.prototype, 'forgetStoredSession', 'onStatusChange', 'initialize');
    record(SecretStore.prototype, 'deleteByPrefix', 'delete');
    record(IpcHandler.prototype, 'registerHandlers');
    record(WindowManager.prototype, 'setHideOnClose', 'createMainWindow');
    record(TrayManager.prototype, 'create');
    record(FolderWatcherService.prototype, 'startAll', 'rescanAll');
    record(analytics(), 'appLaunched', 'setPrincipal');
    await start();
    await becomeReady();
    desktop.emit('resume');
    expect(steps).toEqual([
      'AnalyticsClient.appLaunched',
      'SettingsStore.init',
      'AuthManager.forgetStoredSession',
      'SecretStore.delete',
      'IpcHandler.registerHandlers',
      'AuthManager.onStatusChange',
      'AnalyticsClient.setPrincipal',
      'AuthManager.onStatusChange',
      'AuthManager.initialize',
      'SecretStore.deleteByPrefix',
      'SecretStore.delete',
      'WindowManager.setHideOnClose',
      'TrayManager.create',
      'SettingsStore.onDidChange',
      'WindowManager.createMainWindow',
      'FolderWatcherService.startAll',
      'FolderWatcherService.rescanAll',
    ]);
  });

  it('quits in order, with a save under way on disk at the end', async () => {
    const { events } = await start();
    await becomeReady();
    const page = desktop.windows[0]!;
    record(WindowManager.prototype, 'markQuitting');
    record(TrayManager.prototype, 'destroy');
    record(AuthManager.prototype, 'dispose');
    record(LocalPdfEngine.prototype, 'dispose');
    record(analytics(), 'flushToDiskSync');
    record(SettingsStore.prototype, 'flushSync');
    record(logger, 'flushSync');
    const track = vi.spyOn(analytics(), 'track');

    const runHistory = [{ id: 'at work', attempt: { status: 'running' } }, { id: 'ended' }];
    const saving = page.rules.request(page, 'settings:set', { theme: 'dark', runHistory });
    desktop.emit('beforeQuit');
    expect(JSON.parse(readFileSync(inData('settings.json'), 'utf8'))).toMatchObject({
      theme: 'dark',
      runHistory: [{ id: 'at work', attempt: { status: 'running', endedByQuit: true } }, { id: 'ended' }],
    });
    expect(steps).toEqual([
      'WindowManager.markQuitting',
      'TrayManager.destroy',
      'AuthManager.dispose',
      'LocalPdfEngine.dispose',
      'AnalyticsClient.flushToDiskSync',
      'SettingsStore.flushSync',
      'Log.flushSync',
    ]);
    expect(track).toHaveBeenLastCalledWith(AnalyticsEventName.ApplicationQuit, {
      session_duration_ms: expect.any(Number),
    });
    expect(page.rules.mayClose()).toBe(true);
    await saving;

    const lastWords = page.rules.request(page, 'settings:set', { theme: 'light' });
    events.emit('exit');
    expect(JSON.parse(readFileSync(inData('settings.json'), 'utf8'))).toMatchObject({ theme: 'light' });
    await lastWords;
  });

  it('quits before it has started without a word about the set-up, and leaves the settings alone', async () => {
    storeSettings({ lastAppVersion: '4.2.0', onboardingCompleted: true });
    const stored = readFileSync(inData('settings.json'), 'utf8');
    await start();
    const track = vi.spyOn(analytics(), 'track');
    desktop.emit('ready');
    desktop.emit('beforeQuit');
    expect(track.mock.calls.map(([name]) => name)).toEqual([AnalyticsEventName.ApplicationQuit]);
    expect(readFileSync(inData('settings.json'), 'utf8')).toBe(stored);
    await isReady();
  });

  it('lives on after its windows until the sign-in is saved, but not for ever', async () => {
    await start();
    await becomeReady();
    let save = (): void => undefined;
    const settled = vi.spyOn(AuthManager.prototype, 'settled');
    settled.mockReturnValueOnce(new Promise((resolve) => (save = resolve)));
    const ended = vi.fn();
    void Promise.resolve(desktop.emit('beforeQuit')).then(ended);
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(ended).not.toHaveBeenCalled();
    save();
    await eventually(() => expect(ended).toHaveBeenCalled());

    settled.mockReturnValueOnce(new Promise(() => undefined));
    await desktop.emit('beforeQuit');
  });

  it('serves a second launch that came too early once there is a window, and makes no second one', async () => {
    await start();
    desktop.emit('secondLaunch', []);
    desktop.emit('ready');
    desktop.emit('activate');
    desktop.emit('secondLaunch', []);
    expect(desktop.windows).toEqual([]);
    await isReady();
    expect(desktop.windows).toHaveLength(1);
    expect(desktop.windows[0]!.calls).toEqual(['show', 'focus']);
  });

  it('brings the window forward for a second launch, whatever becomes of its link', async () => {
    await start();
    await becomeReady();
    const page = desktop.windows[0]!;
    page.minimized = true;
    const dispatch = vi.spyOn(deepLinkRouter, 'dispatch').mockReturnValue(false);
    const link = `${DEEP_LINK_SCHEME}:/callback?code=1`;
    desktop.emit('secondLaunch', ['--flag', link]);
    expect(dispatch).toHaveBeenCalledExactlyOnceWith(link);
    expect(page.calls).toEqual(['restore', 'show', 'focus']);

    desktop.emit('openUrl', link);
    expect(page.calls).toHaveLength(3);
    dispatch.mockReturnValue(true);
    desktop.emit('openUrl', link);
    expect(page.calls).toHaveLength(6);
  });

  it('keeps running after an error that nobody handled', async () => {
    const { host, events } = await start();
    const track = vi.spyOn(analytics(), 'track');
    const unnamed = new Error('token=abc');
    unnamed.name = '';
    events.emit('uncaughtException', unnamed);
    events.emit('unhandledRejection', 'plain text');
    expect(logger.error).toHaveBeenCalledWith(
      'Uncaught exception',
      expect.objectContaining({ source: 'main:uncaughtException', version: '4.2.0', message: 'token=[REDACTED]' }),
    );
    expect(track.mock.calls).toEqual([
      [AnalyticsEventName.MainProcessErrored, { source: 'main:uncaughtException', error_type: 'Error' }],
      [AnalyticsEventName.MainProcessErrored, { source: 'main:unhandledRejection', error_type: 'string' }],
    ]);
    expect(host.exit).not.toHaveBeenCalled();
  });

  it('stays up after a failed start, and the next launch gets its window', async () => {
    vi.spyOn(IpcHandler.prototype, 'registerHandlers').mockImplementation(() => {
      throw new Error('broken');
    });
    await start();
    desktop.emit('ready');
    await eventually(() =>
      expect(logger.error).toHaveBeenCalledWith('App failed to initialize on ready', expect.anything()),
    );
    expect(desktop.windows).toEqual([]);
    desktop.emit('secondLaunch', []);
    expect(desktop.windows).toHaveLength(1);
  });

  it('says which settings it can’t open, changes nothing and ends', async () => {
    mkdirSync(inData('settings.json'));
    const track = vi.spyOn(analytics(), 'track');
    const { events } = await start();
    desktop.emit('ready');
    await eventually(() => expect(desktop.calls.join()).toContain(`giveUp It can't open its settings in ${inData()}`));
    track.mockClear();
    desktop.emit('beforeQuit');
    events.emit('exit');
    expect(track.mock.calls.map(([name]) => name)).toEqual([AnalyticsEventName.ApplicationQuit]);
    expect([desktop.windows, readdirSync(inData('settings.json'))]).toEqual([[], []]);
  });

  it('lets background mode decide over tray, closing and the end', async () => {
    await start();
    await becomeReady();
    const page = desktop.windows[0]!;
    expect(desktop.tray).not.toBeNull();
    page.close();
    desktop.emit('allWindowsClosed');
    expect(page.calls).toEqual(['hide']);
    expect(desktop.calls).not.toContain('quit');

    await page.rules.request(page, 'settings:set', { backgroundMode: false });
    expect(desktop.tray).toBeNull();
    page.close();
    desktop.emit('allWindowsClosed');
    expect(desktop.calls.at(-1)).toBe('quit');
  });

  it('can be quit without a tray: by closing the window that is already minimised', async () => {
    desktop.hasTray = false;
    await start();
    await becomeReady();
    const page = desktop.windows[0]!;
    page.close();
    expect([page.calls, page.destroyed]).toEqual([['hide'], false]);
    page.minimized = true;
    page.close();
    expect(page.destroyed).toBe(true);
    desktop.emit('allWindowsClosed');
    expect(desktop.calls.at(-1)).toBe('quit');
  });

  it('stays open without a window on macOS until it is activated', async () => {
    storeSettings({ backgroundMode: false });
    await start({ platform: 'darwin' });
    await becomeReady();
    desktop.windows[0]!.close();
    desktop.emit('allWindowsClosed');
    expect(desktop.calls).not.toContain('quit');
    desktop.emit('activate');
    expect(desktop.windows).toHaveLength(2);
  });

  it('counts settings that had to be reset, and starts afresh', async () => {
    writeFileSync(inData('settings.json'), 'no settings');
    const track = vi.spyOn(analytics(), 'track');
    await start();
    await becomeReady();
    expect(track).toHaveBeenCalledWith(AnalyticsEventName.SettingsResetToDefaults, { quarantine_ok: true });
    expect(logger.info).toHaveBeenCalledWith('App version changed — starting a fresh session', {
      from: '(none)',
      to: '4.2.0',
    });
  });

  it('claims the sign-in link for whatever started this process', async () => {
    const codeFolder = inData('code');
    const script = inData('code', 'main.js');
    mkdirSync(codeFolder);
    writeFileSync(script, '');
    const claims = async (given: Partial<HostProcess>): Promise<string[]> => {
      desktop.calls.length = 0;
      await launch(desktop, codeFolder, fakeProcess(given).host);
      return desktop.calls.filter((call) => call.startsWith('claimUrlScheme'));
    };
    const started = ['/usr/bin/orvend', script];
    const withScript = [`claimUrlScheme ${DEEP_LINK_SCHEME} /usr/bin/orvend ${script}`];
    expect(await claims({})).toEqual([`claimUrlScheme ${DEEP_LINK_SCHEME} /usr/bin/orvend`]);
    expect(await claims({ argv: started })).toEqual(withScript);
    expect(await claims({ argv: started, platform: 'darwin' })).toEqual([]);
    expect(await claims({ argv: started, platform: 'darwin', env: { OSTREL_CLAIM_DEEP_LINK: 'true' } })).toEqual(
      withScript,
    );
  });
});
