/*
 * Runs the bridge services against a fake `window.orvendAPI` made of mocks and checks which calls
 * reach it and what comes back. The dialog, shell, analytics and assistant services are tested
 * over the real BridgeService, so the expected calls are those at the page's outer edge. The mocks
 * are shared by all tests: they are reset and put in place again before each one, and a test that
 * needs a different bridge changes it before it injects a service.
 */
import { TestBed } from '@angular/core/testing';
import type { LlmStreamRequest, LocalOpRequest } from '@orvend/bridge-contract';
import { AnalyticsEventName } from '@orvend/core-utils';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AnalyticsService } from './analytics.service';
import { BridgeService } from './bridge.service';
import { DialogService } from './dialog.service';
import { LlmBridgeService } from './llm-bridge.service';
import { ShellService } from './shell.service';

/**
 * The one function that `on` hands out in these tests, so its call count tells whether a
 * subscription was ended.
 */
const unsubscribe = vi.fn();
const api = {
  invoke: vi.fn(),
  send: vi.fn(),
  on: vi.fn(),
  remove: vi.fn(),
  getVersion: vi.fn(),
  platform: 'linux',
};
/**
 * Without `configurable`, the second definition with another value would throw, because a property
 * defined this way is neither writable nor open to redefinition.
 */
const setBridge = (bridge: object | undefined): void => {
  Object.defineProperty(window, 'orvendAPI', { value: bridge, configurable: true });
};

beforeEach(() => {
  // Drops prepared answers as well as recorded calls, so the defaults below have to be set after
  // it.
  vi.resetAllMocks();
  api.getVersion.mockResolvedValue('4.2.0');
  api.invoke.mockResolvedValue(undefined);
  api.on.mockReturnValue(unsubscribe);
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  setBridge(api);
});
afterEach(() => setBridge(undefined));

describe('BridgeService', () => {
  it('tells the version once the main process has answered', async () => {
    const service = TestBed.inject(BridgeService);
    expect(service.isDesktopShell()).toBe(true);
    expect(service.platform).toBe('linux');
    // The version arrives through a promise, whose callback can't run before this synchronous
    // check. The initial "dev" is therefore still visible here.
    expect(service.version()).toBe('dev');
    await vi.waitFor(() => expect(service.version()).toBe('4.2.0'));
  });

  it('stays "dev" with one warning when the version request fails', async () => {
    // Has to come before the injection, since the constructor asks for the version once and not
    // again.
    api.getVersion.mockRejectedValue(new Error('gone'));
    const service = TestBed.inject(BridgeService);
    await vi.waitFor(() =>
      expect(console.warn).toHaveBeenCalledExactlyOnceWith('app:version IPC failed', new Error('gone')),
    );
    expect(service.version()).toBe('dev');
  });

  it('passes requests on as they are, without an argument where there is none', async () => {
    const service = TestBed.inject(BridgeService);
    api.invoke.mockResolvedValue('folder');
    expect(await service.invoke('settings:get', 'sourceFolder')).toBe('folder');
    await service.invoke('settings:get');
    // Array lengths are compared too: a call with an explicit `undefined` as second argument would
    // not equal `['settings:get']`.
    expect(api.invoke.mock.calls).toEqual([['settings:get', 'sourceFolder'], ['settings:get']]);
  });

  it("unwraps a local operation's answer; a failure is the engine's own record", async () => {
    const service = TestBed.inject(BridgeService);
    const request: LocalOpRequest = { requestId: 'r1', op: 'flatten', inputPaths: [], outputDir: '', params: {} };
    const error = { requestId: 'r1', code: 'LOCAL_TIMEOUT', message: 'Local operation timed out' };
    // Both answers resolve, even the failed one. It is `localCall` that turns `ok: false` into a
    // rejection.
    api.invoke.mockResolvedValueOnce({ ok: true, result: { outputs: [] } }).mockResolvedValueOnce({ ok: false, error });
    expect(await service.localCall(request)).toEqual({ outputs: [] });
    // Compared by identity: the record must arrive as the same object, not copied or wrapped in an
    // `Error`.
    await expect(service.localCall(request)).rejects.toBe(error);
    await service.localCancel('r7');
    expect(api.invoke).toHaveBeenLastCalledWith('local:cancel', 'r7');
    await service.localStatus();
    expect(api.invoke).toHaveBeenLastCalledWith('local:status');
  });

  it('leads nowhere outside the desktop shell, without throwing', async () => {
    // Comes before the injection, because `isDesktopShell` is worked out once, when the service is
    // created.
    setBridge(undefined);
    const service = TestBed.inject(BridgeService);
    expect([service.isDesktopShell(), service.version(), service.platform]).toEqual([false, 'dev', 'browser']);
    await expect(service.invoke('settings:get')).rejects.toThrow('unavailable');
    // Calls the returned function at once, since callers may unsubscribe without asking whether
    // there was a bridge.
    service.on('run:open', vi.fn())();
    service.send('shell:open-file', '/a.pdf');
    // The one warning comes from `send`; `invoke` rejects and `on` returns an empty function, both
    // silently.
    expect(console.warn).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('shell:open-file'));
    expect(await TestBed.inject(ShellService).showInFolder('/results')).toBe(false);
    TestBed.inject(AnalyticsService).track(AnalyticsEventName.Run);
    // Still one warning: `track` returns before it sends anything, and `showInFolder` turns the
    // rejection into false.
    expect(console.warn).toHaveBeenCalledTimes(1);
  });
});

describe('DialogService', () => {
  const filters = [{ name: 'Workflow', extensions: ['json'] }];

  // Each row holds a name, the call to make and the exact arguments that the bridge must receive.
  // Rows without options expect the kind alone.
  it.each<[string, (dialogs: DialogService) => Promise<unknown>, unknown[]]>([
    ['files with filters', (dialogs) => dialogs.openFiles(filters), ['dialog:open-files', { filters }]],
    ['files', (dialogs) => dialogs.openFiles(), ['dialog:open-files']],
    ['folder', (dialogs) => dialogs.openFolder(), ['dialog:open-folder']],
    [
      'documents folder',
      (dialogs) => dialogs.openDocumentsFolder(),
      ['dialog:open-folder', { title: 'Choose the folder with your documents', buttonLabel: 'Use this folder' }],
    ],
    [
      'results folder',
      (dialogs) => dialogs.openResultsFolder(),
      ['dialog:open-folder', { title: 'Choose where to save results', buttonLabel: 'Save here' }],
    ],
    [
      'save target with a proposal',
      (dialogs) => dialogs.saveFile({ defaultPath: 'a.json', filters }),
      ['dialog:save-file', { defaultPath: 'a.json', filters }],
    ],
    ['save target', (dialogs) => dialogs.saveFile(), ['dialog:save-file']],
  ])('asks for %s once and answers the choice', async (_, pick, request) => {
    api.invoke.mockResolvedValue(null);
    // The null of the mock must come back as it is, for every dialog, since the service doesn't
    // interpret answers.
    expect(await pick(TestBed.inject(DialogService))).toBeNull();
    expect(api.invoke.mock.calls).toEqual([request]);
  });
});

describe('ShellService', () => {
  it('sends files and addresses as they are', () => {
    const shell = TestBed.inject(ShellService);
    // The space shows that a path is neither encoded nor quoted on its way.
    shell.openInOstrelPdf('/a b.pdf');
    shell.openExternal('https://ostrel.example');
    expect(api.send.mock.calls).toEqual([
      ['shell:open-file', '/a b.pdf'],
      ['shell:open-external', 'https://ostrel.example'],
    ]);
  });

  it('answers whether the folder could be shown, whatever went wrong', async () => {
    const shell = TestBed.inject(ShellService);
    // Used up in order by the four calls below: a success, a refusal, an answer without a record,
    // whose `ok` can't be read, and a rejection. The last two end in the `catch` of
    // `showInFolder`.
    api.invoke
      .mockResolvedValueOnce({ ok: true })
      .mockResolvedValueOnce({ ok: false, reason: 'not-found' })
      .mockResolvedValueOnce(undefined)
      .mockRejectedValueOnce(new Error('Untrusted IPC sender'));
    expect(await shell.showInFolder('/results', 'a.pdf')).toBe(true);
    expect(await shell.showInFolder('/results', '')).toBe(false);
    expect(await shell.showInFolder('/results')).toBe(false);
    expect(await shell.showInFolder('/results')).toBe(false);
    // The second call passed an empty file name, which is falsy, so the request holds the folder
    // alone.
    expect(api.invoke.mock.calls.slice(0, 2)).toEqual([
      ['shell:show-in-folder', { folder: '/results', fileName: 'a.pdf' }],
      ['shell:show-in-folder', { folder: '/results' }],
    ]);
  });
});

describe('AnalyticsService', () => {
  // Only `undefined` is dropped: 0, false and the empty text of the second row must survive. In
  // the third row nothing is left, so `properties` itself has to be missing instead of being an
  // empty object.
  it.each<[Parameters<AnalyticsService['track']>, object]>([
    [[AnalyticsEventName.Run], { name: 'Run' }],
    [
      [AnalyticsEventName.Run, { file_count: 0, succeeded: false, note: '', error_type: undefined }, 'failed'],
      { name: 'Run', state: 'failed', properties: { file_count: 0, succeeded: false, note: '' } },
    ],
    [[AnalyticsEventName.Run, { error_type: undefined }], { name: 'Run' }],
  ])('sends only what was given', (given, message) => {
    TestBed.inject(AnalyticsService).track(...given);
    expect(api.send).toHaveBeenCalledTimes(1);
    // Strict, since the main process ignores events with a property that is undefined.
    expect(api.send.mock.calls[0]).toStrictEqual(['analytics:event', message]);
    // `track` swallows its own errors and logs them through `invoke`, so a call here would reveal
    // a hidden failure.
    expect(api.invoke).not.toHaveBeenCalled();
  });

  it('never fails its caller, even when the loss cannot be reported', () => {
    api.send.mockImplementation(() => {
      throw new Error('not cloneable');
    });
    // Throws at once instead of rejecting. The call sits inside the `try` of an async method, so
    // this is caught as well.
    api.invoke.mockImplementation(() => {
      throw new Error('gone as well');
    });
    TestBed.inject(AnalyticsService).track(AnalyticsEventName.Run);
    // No waiting is needed: an async method runs synchronously up to its first `await`, so the log
    // request has been made by the time `track` returns.
    expect(api.invoke).toHaveBeenCalledExactlyOnceWith('log:line', {
      level: 'warn',
      message: 'Analytics send failed',
      data: { name: 'Run', error: 'not cloneable' },
    });
  });
});

describe('LlmBridgeService', () => {
  const request: LlmStreamRequest = { requestId: 'mine', currentWorkflow: {}, executionMode: 'hybrid', messages: [] };

  it('passes on the events of its own request and stops listening with the answer', async () => {
    const events: unknown[] = [];
    // Plays the main process while the request is still open. It finds the listener only because
    // `stream` subscribes before it invokes; in the other order, early events would be lost.
    api.invoke.mockImplementation(async () => {
      const listener = api.on.mock.calls[0]![1];
      listener({ requestId: 'other', type: 'text_delta', text: 'a' });
      listener({ requestId: 'mine', type: 'text_delta', text: 'b' });
      // If this fails inside the mock, the request rejects and `stream` with it, so the test still
      // notices.
      expect(unsubscribe).not.toHaveBeenCalled();
      return { ok: true };
    });
    const result = await TestBed.inject(LlmBridgeService).stream(request, (event) => events.push(event));
    expect(result).toEqual({ ok: true });
    // The event of "other" went to the same listener and was held back by its request id.
    expect(events).toEqual([{ requestId: 'mine', type: 'text_delta', text: 'b' }]);
    expect(unsubscribe).toHaveBeenCalledTimes(1);
  });

  it('stops listening when the request fails', async () => {
    api.invoke.mockRejectedValue(new Error('gone'));
    await expect(TestBed.inject(LlmBridgeService).stream(request, vi.fn())).rejects.toThrow('gone');
    // The subscription ends in a `finally`, so a rejected request leaves no listener behind.
    expect(unsubscribe).toHaveBeenCalledTimes(1);
  });
});
