/*
 * Sends requests and messages to the handler as a window would, with services built on a fake
 * desktop and a temporary data folder, and steers single service methods through spies. Before
 * each test the services start anew, the handlers are registered and the main window is created;
 * that window becomes `page`, and `ask` sends from it. The outcome is then read from the answer,
 * from `page.pushes`, from the spies or from files in the data folder.
 */
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type { RequestKind } from '@orvend/bridge-contract';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import * as z from 'zod';
import { AuthManager } from '../auth';
import { MESSAGE_KINDS, REQUEST_KINDS } from '../window/bridge-channels';
import { IpcHandler } from './ipc-handler';
import { logger } from '../tools/logger';
import { AnalyticsEventName, analytics } from '../analytics';
import { ApiProxy, LlmClient, OstrelProvider } from '../cloud';
import { Drives } from '../files/drives';
import { looksFromHere } from '../folder-looks';
import { FolderWatcherService } from '../folder-watcher';
import { LocalEngineError, LocalPdfEngine } from '../local-engine';
import { PathGuard } from '../files/path-guard';
import { MAX_RUN_LOG_BYTES } from './log-requests';
import { SecretStore } from '../secrets/secret-store';
import { SettingsStore } from '../settings-store';
import { FakeDesktop } from '../testing/fake-desktop';
import type { FakeWindow } from '../testing/fake-desktop';
import { useTempFolder } from '../testing/temp-folder';
import { WindowManager } from '../window/window-manager';

const inData = useTempFolder();
let desktop: FakeDesktop;
let page: FakeWindow;
let services: Awaited<ReturnType<typeof startServices>>;

/**
 * The handlers hold the same objects that are returned here, so a spy put on one of them later
 * still catches the calls that a request causes. The settings are loaded before anything else is
 * built on them.
 */
async function startServices(shell: FakeDesktop, folder: string) {
  const settings = new SettingsStore(folder, shell.secrets);
  await settings.init();
  const guard = new PathGuard(settings, folder, looksFromHere);
  const auth = new AuthManager(new SecretStore(folder, shell.secrets), settings, {
    openExternal: async () => undefined,
  });
  const api = new ApiProxy(auth, guard);
  const llm = new LlmClient(new OstrelProvider('4.2.0', auth));
  const windows = new WindowManager(shell, '/app/dist/host', { platform: 'linux' });
  const watcher = new FolderWatcherService(settings, windows, guard, looksFromHere);
  const engine = new LocalPdfEngine(guard);
  const ipc = new IpcHandler(
    settings,
    api,
    auth,
    llm,
    windows,
    guard,
    new Drives(folder, looksFromHere),
    watcher,
    engine,
    shell,
  );
  // Runs before `beforeEach` creates the window, since the last step of the registration hands the
  // page's traffic to `ipc`.
  ipc.registerHandlers();
  return { settings, guard, auth, api, llm, windows, engine, ipc };
}

/**
 * Reads `page` at the time of the call, so it sends from the window of the current test.
 */
const ask = (kind: RequestKind, argument?: unknown): Promise<unknown> => page.rules.request(page, kind, argument);

beforeEach(async () => {
  desktop = new FakeDesktop(inData());
  services = await startServices(desktop, inData());
  services.windows.createMainWindow();
  page = desktop.windows[0]!;
});
// The services are rebuilt for each test, but `logger` and `analytics()` are shared, so a spy left
// on them would reach into the next test.
afterEach(() => vi.restoreAllMocks());

describe('IpcHandler', () => {
  it('answers exactly the kinds that the bridge lets through', () => {
    const handle = vi.spyOn(services.ipc, 'handle');
    const on = vi.spyOn(services.ipc, 'on');
    // The first registration ran before the spies existed, so it is repeated; a second one merely
    // replaces the entries. The sorted lists are compared with their duplicates, so a kind that is
    // registered twice fails here as well.
    services.ipc.registerHandlers();
    expect(handle.mock.calls.map(([kind]) => kind).sort()).toEqual([...REQUEST_KINDS].sort());
    expect(on.mock.calls.map(([kind]) => kind).sort()).toEqual([...MESSAGE_KINDS].sort());
  });

  it("answers the main window's own page alone", async () => {
    // Gets the options and rules of the main window, so what sets it apart is that it is another
    // window.
    const stranger = desktop.openWindow(page.options, page.rules);
    const read = vi.spyOn(services.settings, 'getAll');
    // A refused request rejects, while a refused message is dropped without an error. Step 3 would
    // be valid, so it would show in `lastOnboardingStepIndex` if it got through.
    const refused = async (): Promise<void> => {
      await expect(page.rules.request(page, 'settings:get', undefined)).rejects.toThrow('Untrusted IPC sender');
      page.rules.message(page, 'onboarding:step', 3);
    };
    await expect(page.rules.request(stranger, 'settings:get', undefined)).rejects.toThrow('Untrusted IPC sender');
    page.rules.message(stranger, 'onboarding:step', 3);

    const home = page.address;
    page.address = 'file:///tmp/other.html';
    await refused();
    // The address is put back first, so that the second refusal comes from the closed window
    // alone.
    page.address = home;
    page.close();
    await refused();
    // The sender is checked before the handler is looked up, so no refused request may have read a
    // setting.
    expect(read).not.toHaveBeenCalled();
    expect(services.ipc.lastOnboardingStepIndex).toBeNull();
  });

  it('keeps the last valid setup step', () => {
    // Only 2 and 1 are whole numbers from zero up. The 1 replaces the 2, so the wizard may go
    // back, and the seven values after it change nothing.
    for (const step of [2, 1, '2', -1, 1.5, NaN, null, {}, [3]]) page.rules.message(page, 'onboarding:step', step);
    expect(services.ipc.lastOnboardingStepIndex).toBe(1);
  });
});

describe('settings requests', () => {
  it('reads one key, all of them or the load warning, and nothing else', async () => {
    const sourceFolder = inData();
    // Without this grant the folder would not be stored, as the test with `/etc` below shows.
    await services.guard.grantDir(sourceFolder);
    await ask('settings:set', { sourceFolder });
    expect(await ask('settings:get', 'sourceFolder')).toBe(sourceFolder);
    expect(await ask('settings:get')).toMatchObject({ sourceFolder, onboardingCompleted: false });
    expect(await ask('settings:get', 'loadWarning')).toBeNull();

    // The page asks for all settings at each start, so the answer must not grow with the history.
    await services.settings.set('watchFolders', [{ id: 'w', watchPath: '/in', seenFiles: ['/in/a.pdf'] }, 'damaged']);
    await services.settings.set('runHistory', [{ id: 'r' }]);
    // A loose object keeps the keys that its schema doesn't name; a plain one would strip them all
    // and leave nothing to compare.
    const all = z.looseObject({}).parse(await ask('settings:get'));
    // Each watch folder comes without its `seenFiles`, a damaged entry turns into null but keeps
    // its place, and the run history is left out.
    expect([all['watchFolders'], all['runHistory']]).toEqual([[{ id: 'w', watchPath: '/in' }, null], undefined]);

    const warn = vi.spyOn(logger, 'warn');
    const get = vi.spyOn(services.settings, 'getAll');
    // `toString` is inherited by every ordinary object, so a lookup that follows the prototype
    // would take it for a setting. A wrong key must also not fall back to the answer with all
    // settings, hence the check on `getAll`.
    for (const key of ['sourceFolderX', 'toString', 7]) expect(await ask('settings:get', key)).toBeUndefined();
    expect(get).not.toHaveBeenCalled();
    expect(warn).toHaveBeenCalledWith('settings:get rejected unknown key');
  });

  it('takes no folder from the page that nobody opened to it', async () => {
    // The request itself succeeds; only the path is not taken over.
    await ask('settings:set', { sourceFolder: '/etc' });
    expect(await ask('settings:get', 'sourceFolder')).toBe('');
  });

  it('drops the access token when the address changes that it was for, and only then', async () => {
    const invalidate = vi.spyOn(services.api, 'invalidateToken');
    await expect(ask('settings:set', { apiBaseUrl: 'http://plain.example' })).rejects.toThrow('must be an https URL');
    // Neither a rejected address nor the same one written again may cost the user the token.
    await ask('settings:set', { theme: 'dark', apiBaseUrl: services.settings.get('apiBaseUrl') });
    expect(invalidate).not.toHaveBeenCalled();
    await ask('settings:set', { apiBaseUrl: 'https://other.example' });
    expect(invalidate).toHaveBeenCalledTimes(1);
  });
});

describe('cloud, sign-in and assistant requests', () => {
  const request = { url: 'https://api.ostrel.example/x', method: 'POST', requestId: 'job-1' };

  it('tags the progress of a job with its id, while its page is there', async () => {
    // The page goes away between the two progress calls, so 0.5 and the lost connection arrive but
    // 1 does not. The request still gets its answer, because the sender is checked only when it
    // comes in.
    vi.spyOn(services.api, 'callAsync').mockImplementation(async (_, onProgress, onLost) => {
      onProgress?.(0.5);
      onLost?.('no-connection');
      page.destroyed = true;
      onProgress?.(1);
      return { status: 200, headers: {}, body: '', ok: true };
    });
    expect(await ask('api:call-async', request)).toMatchObject({ ok: true });
    expect(page.pushes).toEqual([
      ['api:job-progress', { requestId: 'job-1', progress: 0.5 }],
      ['api:job-progress', { requestId: 'job-1', failure: 'no-connection' }],
    ]);
  });

  it('refuses what is no request', async () => {
    const call = vi.spyOn(services.api, 'call');
    // The last of these has a form entry without a value. The single call counted below belongs to
    // the complete entry, so none of the four reached the proxy.
    for (const wrong of [null, {}, { ...request, headers: 'a' }, { ...request, formDataEntries: [{ key: 'a' }] }]) {
      await expect(ask('api:call', wrong)).rejects.toThrow('Invalid cloud request');
    }
    await ask('api:call', { ...request, formDataEntries: [{ key: 'file', value: 'a.pdf', isFile: true }] });
    expect(call).toHaveBeenCalledTimes(1);
  });

  it('pushes stream events to the page that asked', async () => {
    const event = { requestId: 'r1', type: 'text_delta', text: 'Hello' } as const;
    vi.spyOn(services.llm, 'stream').mockImplementation(async (_, emit) => {
      emit(event);
      return { ok: true };
    });
    await ask('llm:stream', { requestId: 'r1', currentWorkflow: {}, executionMode: 'hybrid', messages: [] });
    expect(page.pushes).toEqual([['llm:stream-event', event]]);
    // Lacks the workflow and the execution mode that the request above has.
    await expect(ask('llm:stream', { requestId: 'r1', messages: [] })).rejects.toThrow('Invalid assistant request');
  });

  it('pushes every change of the sign-in', async () => {
    const status = await ask('auth:logout');
    // Takes the last push, so that earlier ones don't matter. It must equal the answer to the
    // logout itself.
    expect(page.pushes.at(-1)).toEqual(['auth:status-changed', status]);
    expect(await ask('auth:status')).toEqual(status);
  });
});

describe('log requests', () => {
  it('cleans a line, cuts it, and then redacts it', async () => {
    const info = vi.spyOn(logger, 'info').mockReturnValue();
    // An unknown level falls back to `info`, and the line break and the NUL character each become
    // a space. Text inside the data is redacted too.
    await ask('log:line', {
      level: 'fatal',
      message: 'one\ntwo\u0000token=abc',
      data: { stack: 'password=x', n: 'token=b' },
    });
    expect(info).toHaveBeenLastCalledWith('[renderer] one two token=[REDACTED]', {
      stack: 'password=[REDACTED]',
      n: 'token=[REDACTED]',
    });
    // These are 2003 characters, so the cut at 2000 leaves ` token=abc`. Redacting comes
    // afterwards and still finds it, which makes the logged text 2007 characters long, more than
    // the limit.
    await ask('log:line', { message: 'a'.repeat(1990) + ' token=abcdef' });
    expect(info).toHaveBeenLastCalledWith(`[renderer] ${'a'.repeat(1990)} token=[REDACTED]`, undefined);
    await ask('log:line', { message: 'b'.repeat(5000) });
    expect(info).toHaveBeenLastCalledWith(`[renderer] ${'b'.repeat(2000)}`, undefined);
  });

  it.each([
    ['run-1', 'run-1.log'],
    ['../../etc/passwd', 'etcpasswd.log'],
  ])('writes the log of run "%s" to %s inside its own folder', async (id, name) => {
    const file = inData('run-logs', name);
    expect(await ask('log:write-run', { id, content: 'hello log\n' })).toBe(file);
    expect(readFileSync(file, 'utf8')).toBe('hello log\n');
    // The first part has 10 characters. A `from` above zero appends, while zero starts the file
    // anew.
    await ask('log:write-run', { id, content: 'second part\n', from: 10 });
    expect(readFileSync(file, 'utf8')).toBe('hello log\nsecond part\n');
  });

  it('writes nothing without an id, cuts a long log, and survives a folder that is none', async () => {
    // Only letters, digits and hyphens of an id are kept, so nothing remains of this one. The
    // handler returns before it creates the folder.
    expect(await ask('log:write-run', { id: '../', content: 'x' })).toBe('');
    expect(await ask('log:write-run', undefined)).toBe('');
    expect(existsSync(inData('run-logs'))).toBe(false);

    const file = await ask('log:write-run', { id: 'long', content: 'x'.repeat(MAX_RUN_LOG_BYTES + 5) });
    expect(readFileSync(String(file), 'utf8')).toHaveLength(MAX_RUN_LOG_BYTES);

    rmSync(inData('run-logs'), { recursive: true });
    // With a file in the folder's place `mkdir` fails even with `recursive`. The page then gets an
    // empty path instead of an error.
    writeFileSync(inData('run-logs'), 'a file');
    const warn = vi.spyOn(logger, 'warn').mockReturnValue();
    expect(await ask('log:write-run', { id: 'run-1', content: 'x' })).toBe('');
    expect(warn).toHaveBeenCalledWith('log:write-run failed', { error: expect.any(String) });
  });
});

describe('analytics events of the page', () => {
  it('tracks what is valid and logs what is not', () => {
    const track = vi.spyOn(analytics(), 'track');
    const warn = vi.spyOn(logger, 'warn').mockReturnValue();
    page.rules.message(page, 'analytics:event', { name: 'Onboarding', state: 'cancelled', properties: { step: 1 } });
    page.rules.message(page, 'analytics:event', { name: 'Run' });
    // The state `cancelled` arrives as 4; an event without a state passes undefined.
    expect(track.mock.calls).toEqual([
      [AnalyticsEventName.Onboarding, { step: 1 }, 4],
      [AnalyticsEventName.Run, undefined, undefined],
    ]);
    page.rules.message(page, 'analytics:event', { name: 'MadeUp' });
    page.rules.message(page, 'analytics:event', { name: 7 });
    page.rules.message(page, 'analytics:event', 'Run');
    // An unknown name is logged as it is, but one that is no text only by its type: 7 gives
    // `number`, and a bare text, which has no name field, gives `undefined`.
    expect(warn.mock.calls.map(([, data]) => data)).toEqual([
      { name: 'MadeUp' },
      { name: 'number' },
      { name: 'undefined' },
    ]);
    expect(track).toHaveBeenCalledTimes(2);
  });
});

describe('diagnostics export', () => {
  it('answers the path, or null when cancelled, and fails when nothing was written', async () => {
    // The report must be written even when the engine can't tell its status.
    vi.spyOn(services.engine, 'status').mockRejectedValue(new Error('engine'));
    expect(await ask('diagnostics:export')).toBeNull();

    desktop.saveTarget = inData('report.txt');
    expect(await ask('diagnostics:export')).toBe(desktop.saveTarget);
    expect(readFileSync(desktop.saveTarget, 'utf8')).toContain('"pageEngine": "Fake 1.0"');

    const error = vi.spyOn(logger, 'error').mockReturnValue();
    // The folder `missing` doesn't exist, so the write fails and the page gets a fixed sentence.
    // An error of the picker below keeps its own message.
    desktop.saveTarget = inData('missing', 'report.txt');
    await expect(ask('diagnostics:export')).rejects.toThrow('The file could not be written.');
    desktop.pickSaveTarget = () => Promise.reject(new Error('no picker'));
    await expect(ask('diagnostics:export')).rejects.toThrow('no picker');
    expect(error).toHaveBeenCalledWith('diagnostics:export failed', { error: 'no picker' });
  });
});

describe('local engine requests', () => {
  const request = { requestId: 'req-9', op: 'rotate', inputPaths: ['/a.pdf'], outputDir: '/out', params: {} };

  it('answers results and failures as data', async () => {
    const run = vi.spyOn(services.engine, 'run');
    const result = { requestId: 'req-9', outputs: [], durationMs: 3 };
    run.mockResolvedValueOnce(result);
    expect(await ask('local:run', request)).toEqual({ ok: true, result });
    expect(run).toHaveBeenCalledWith(request);

    run.mockRejectedValueOnce(new LocalEngineError('LOCAL_TIMEOUT', 'Local operation timed out'));
    // The strict comparison also fails on keys that are present but undefined.
    expect(await ask('local:run', request)).toStrictEqual({
      ok: false,
      error: { requestId: 'req-9', code: 'LOCAL_TIMEOUT', message: 'Local operation timed out' },
    });
    run.mockRejectedValueOnce(new Error('boom'));
    expect(await ask('local:run', request)).toMatchObject({ error: { code: 'LOCAL_OP_FAILED', message: 'boom' } });
  });

  it('hands on nothing malformed', async () => {
    const run = vi.spyOn(services.engine, 'run');
    const cancel = vi.spyOn(services.engine, 'cancel');
    // Apart from the bare text, each entry spoils one field of the valid request, so each check is
    // tested by itself.
    const wrong = [
      'rotate',
      { ...request, requestId: '' },
      { ...request, op: 'ocr' },
      { ...request, inputPaths: [] },
      { ...request, inputPaths: [7] },
      { ...request, outputDir: '' },
      { ...request, outputPath: 7 },
      { ...request, params: null },
    ];
    for (const one of wrong) await expect(ask('local:run', one)).rejects.toThrow('Invalid local op request');
    // A wrong id is ignored without an error; only the last one reaches the engine.
    for (const id of [42, '', 'req-9']) await ask('local:cancel', id);
    expect(run).not.toHaveBeenCalled();
    expect(cancel.mock.calls).toEqual([['req-9']]);
  });
});
