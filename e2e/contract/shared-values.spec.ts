import { truncateSync, writeFileSync } from 'node:fs';
import type * as pageBridge from '@orvend/bridge-data-access';
import * as page from '@orvend/core-utils';
import type * as pageSettings from '@orvend/settings-data-access';
import * as pageEngine from '@orvend/workflow-utils';
import { afterEach, beforeEach, describe, expect, expectTypeOf, it } from 'vitest';
import { AnalyticsEventName } from '../../host/analytics';
import { DARK_MODE_ENABLED } from '../../host/app';
import * as auth from '../../host/auth';
import * as channels from '../../host/bridge-channels';
import type * as cloud from '../../host/cloud';
import { MAX_DOWNLOAD_BYTES } from '../../host/cloud/download';
import { MAX_UPLOAD_BYTES } from '../../host/cloud/multipart';
import type * as watcher from '../../host/folder-watcher';
import * as engine from '../../host/local-engine';
import type * as engineRequests from '../../host/requests/local-engine-requests';
import type * as shellRequests from '../../host/requests/shell-requests';
import type * as watchRequests from '../../host/requests/watch-requests';
import { UNFINISHED_FILE_LIMIT, runSettingsMigrations } from '../../host/settings-migrations';
import type { SettingsKey } from '../../host/settings-store';
import { overDefaults } from '../../host/settings-store/schema';
import { useTempFolder } from '../../host/testing/temp-folder';
import * as kinds from '../../libs/bridge/data-access/bridge-kinds';
import type { LocalCallEnvelope } from '../../libs/bridge/data-access/bridge.service';
import type { ShowInFolderResult } from '../../libs/bridge/data-access/shell.service';
import type { VerifyResult } from '../../libs/settings/data-access/auth.service';

// Main process and page share no code: what both need stands once on each side, and here all copies are compared.

describe('main process and page agree on', () => {
  it.each<[what: string, host: unknown, copy: unknown]>([
    ['the kinds of requests', channels.REQUEST_KINDS, kinds.REQUEST_KINDS],
    ['the kinds of messages', channels.MESSAGE_KINDS, kinds.MESSAGE_KINDS],
    ['the kinds of pushes', channels.PUSH_KINDS, kinds.PUSH_KINDS],
    ['the usage events, in order', Object.entries(AnalyticsEventName), Object.entries(page.AnalyticsEventName)],
    ['the API’s address', auth.DEFAULT_API_BASE_URL, page.DEFAULT_API_BASE_URL],
    ['dark mode', DARK_MODE_ENABLED, page.DARK_MODE_ENABLED],
    ['the largest upload', MAX_UPLOAD_BYTES, page.MAX_UPLOAD_BYTES],
    ['the largest download', MAX_DOWNLOAD_BYTES, page.MAX_DOWNLOAD_BYTES],
    ['how many unfinished files a run names', UNFINISHED_FILE_LIMIT, page.UNFINISHED_FILE_LIMIT],
    ['the local operations', engine.LOCAL_OP_NAMES, pageEngine.LOCAL_OP_NAMES],
    ['the permissions of a protected document', engine.LOCAL_PERMISSIONS, pageEngine.LOCAL_PERMISSIONS],
  ])('%s', (_, host, copy) => {
    expect(copy).toEqual(host);
  });

  it('the settings of a fresh install', () => {
    expect(overDefaults()).toMatchObject(page.DEFAULT_APP_SETTINGS);
  });

  it('why an earlier version’s run left a file behind', () => {
    const fileResults = [{ failure: { kind: 'local_timeout' } }, { skip: { kind: 'unsupported_format' } }];
    const { content } = runSettingsMigrations({ schemaVersion: 10, runHistory: [{ fileResults }] });
    const [timeout, skip] = [page.reasonForFailure({ failureKind: 'local_timeout' }), page.reasonForSkip()];
    expect(content).toMatchObject({
      runHistory: [{ fileResults: [{ failure: { reasonId: timeout } }, { skip: { reasonId: skip } }] }],
    });
  });
});

it('usage events go over the wire under their names in the code', () => {
  for (const [member, wireName] of Object.entries(AnalyticsEventName)) expect(wireName).toBe(member);
});

// The page sends larger documents to the cloud; an engine with limits of its own would fail steps instead.
describe('the local engine', () => {
  /** Accepts every request, so that only the limits in front of it refuse one. */
  const WORKER = `
    const { parentPort } = require('node:worker_threads');
    parentPort.on('message', ({ request: { requestId } }) =>
      parentPort.postMessage({ type: 'result', result: { requestId, outputs: [], durationMs: 0 } }));
    parentPort.postMessage({ type: 'ready', sdkVersion: '' });
  `;
  const { LOCAL_MAX_FILE_BYTES, LOCAL_MAX_OP_BYTES } = pageEngine;
  const inFolder = useTempFolder();
  let localEngine: engine.LocalPdfEngine;

  beforeEach(() => {
    writeFileSync(inFolder('local-engine.worker.js'), WORKER);
    const files = { isPackaged: true, appPath: inFolder(), resourcesPath: inFolder() };
    localEngine = new engine.LocalPdfEngine({ allows: () => true }, {}, files);
  });
  afterEach(() => localEngine.dispose());

  it.each([
    ['takes', [LOCAL_MAX_FILE_BYTES]],
    ['refuses', [LOCAL_MAX_FILE_BYTES + 1]],
    ['takes', [LOCAL_MAX_FILE_BYTES, LOCAL_MAX_OP_BYTES - LOCAL_MAX_FILE_BYTES]],
    ['refuses', [LOCAL_MAX_FILE_BYTES, LOCAL_MAX_OP_BYTES - LOCAL_MAX_FILE_BYTES + 1]],
  ])('%s files of %j bytes, as the page expects', async (answer, sizes) => {
    const inputPaths = sizes.map((_, index) => inFolder(`${index}.pdf`));
    inputPaths.forEach((path, index) => {
      writeFileSync(path, '');
      truncateSync(path, sizes[index]);
    });
    const request = { requestId: 'one', op: 'merge', inputPaths, outputDir: inFolder(), params: {} } as const;
    const outcome = await localEngine.run(request).catch((error: unknown) => error);
    expect(outcome).toMatchObject(answer === 'takes' ? { requestId: 'one' } : { code: 'LOCAL_UNSUPPORTED' });
  });
});

// It is the type check that fails here: when tests run, the types are gone.
describe('a record looks the same on both sides of the bridge:', () => {
  /** Each side decides for itself what it may change. */
  type Plain<Type> = { -readonly [Member in keyof Type]: Plain<Type[Member]> };

  it('the sign-in', () => {
    expectTypeOf<Plain<page.AuthStatus>>().toEqualTypeOf<Plain<auth.AuthStatus>>();
    expectTypeOf<Plain<VerifyResult>>().toEqualTypeOf<Plain<cloud.VerifyResult>>();
  });

  it('a cloud call', () => {
    // The page sets no time limits.
    expectTypeOf<pageBridge.ApiCallRequest>().toEqualTypeOf<Omit<cloud.ApiCallRequest, 'timeoutMs'>>();
    expectTypeOf<pageBridge.ApiCallResponse>().toEqualTypeOf<cloud.ApiCallResponse>();
  });

  it('the assistant’s stream, whose content only the page looks into', () => {
    type Request = pageBridge.LlmStreamRequest;
    type Result = pageBridge.LlmStreamResult;
    type Content = 'blocks' | 'currentWorkflow' | 'messages';
    expectTypeOf<keyof Request>().toEqualTypeOf<keyof cloud.LlmStreamRequest>();
    expectTypeOf<Omit<Request, Content>>().toEqualTypeOf<Omit<cloud.LlmStreamRequest, Content>>();
    expectTypeOf<pageBridge.LlmMessage>().toExtend<cloud.LlmMessage>();
    expectTypeOf<pageBridge.LlmStreamEventPayload>().toEqualTypeOf<cloud.LlmStreamEventPayload>();
    expectTypeOf<keyof Result>().toEqualTypeOf<keyof cloud.LlmStreamResult>();
    expectTypeOf<Result>().toExtend<cloud.LlmStreamResult>();
    expectTypeOf<pageBridge.LlmConnectionResult>().toEqualTypeOf<cloud.LlmConnectionResult>();
  });

  it('a folder watch', () => {
    type Watch = page.WatchFolderConfig;
    expectTypeOf<keyof Watch>().toEqualTypeOf<keyof watcher.WatchFolderConfig>();
    expectTypeOf<Watch>().toExtend<watcher.WatchFolderConfig>();
    expectTypeOf<Plain<pageSettings.WatchTriggeredEvent>>().toEqualTypeOf<Plain<watcher.WatchTriggeredEvent>>();
    expectTypeOf<Plain<pageSettings.WatchFolderStatus>>().toEqualTypeOf<Plain<watcher.WatchStatus>>();
    expectTypeOf<pageSettings.WatchSaveOutcome>().toEqualTypeOf<watchRequests.WatchSaveOutcome>();
  });

  it('a local operation', () => {
    expectTypeOf<pageEngine.LocalOpRequest>().toEqualTypeOf<engine.LocalOpRequest>();
    expectTypeOf<pageEngine.LocalOpResult>().toEqualTypeOf<engine.LocalOpResult>();
    expectTypeOf<pageEngine.LocalOpError>().toEqualTypeOf<engine.LocalOpError>();
    expectTypeOf<pageEngine.LocalOpProgress>().toEqualTypeOf<engine.LocalOpProgress>();
    expectTypeOf<engineRequests.LocalCallEnvelope>().toExtend<LocalCallEnvelope<pageEngine.LocalOpResult>>();
    expectTypeOf<engine.LocalFailureReason>().toExtend<page.RunReasonId>();
  });

  it('settings, and the answer to a file shown in its folder', () => {
    expectTypeOf<keyof page.AppSettings>().toExtend<SettingsKey>();
    expectTypeOf<ShowInFolderResult>().toEqualTypeOf<shellRequests.ShowInFolderResult>();
  });
});
