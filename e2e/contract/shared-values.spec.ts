import { truncateSync, writeFileSync } from 'node:fs';
import * as page from '@orvend/core-utils';
import * as pageEngine from '@orvend/workflow-utils';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { AnalyticsEventName } from '../../host/analytics';
import { DARK_MODE_ENABLED } from '../../host/app';
import * as auth from '../../host/auth';
import { MAX_DOWNLOAD_BYTES } from '../../host/cloud/download';
import { MAX_UPLOAD_BYTES } from '../../host/cloud/multipart';
import { SUPPORTED_EXTENSIONS } from '../../host/folder-looks';
import * as engine from '../../host/local-engine';
import { unquoted } from '../../host/secrets/unquoted';
import { isSealed } from '../../host/settings-store/letter-box';
import { runSettingsMigrations } from '../../host/settings-store/settings-migrations';
import { MAX_RUN_HISTORY, overDefaults, withinLimit } from '../../host/settings-store/schema';
import { useTempFolder } from '../../host/testing/temp-folder';

// Main process and page share no code at run time. Values that both need are defined on each side, and compared here.

describe('main process and page agree on', () => {
  it.each<[what: string, host: unknown, copy: unknown]>([
    ['the usage events, in order', Object.entries(AnalyticsEventName), Object.entries(page.AnalyticsEventName)],
    ['the API’s address', auth.DEFAULT_API_BASE_URL, page.DEFAULT_API_BASE_URL],
    ['dark mode', DARK_MODE_ENABLED, page.DARK_MODE_ENABLED],
    ['the largest upload', MAX_UPLOAD_BYTES, page.MAX_UPLOAD_BYTES],
    ['the largest download', MAX_DOWNLOAD_BYTES, page.MAX_DOWNLOAD_BYTES],
    ['how many runs are remembered', MAX_RUN_HISTORY, page.MAX_RUN_HISTORY],
    ['the formats of a run', new Set(SUPPORTED_EXTENSIONS), new Set(page.EXT_TO_TYPE.keys())],
    ['the local operations', engine.LOCAL_OP_NAMES, pageEngine.LOCAL_OP_NAMES],
  ])('%s', (_, host, copy) => {
    expect(copy).toEqual(host);
  });

  it('what a text says that a service has quoted', () => {
    const quoted = ['a&amp;b+%C3%B6', '\\u0026quot;\\\\\\"', '%2526#39;&Ouml;&#x26;', '100%'];
    expect(quoted.map(unquoted)).toEqual(['a&b ö', '""', "'Ö&", '100%']);
    expect(quoted.map(page.unquoted)).toEqual(quoted.map(unquoted));
  });

  it('which passwords are locked', () => {
    const texts = ['orvend-sealed-1:YQ==', 'orvend-boxed-1:YQ==', 'orvend', 'a orvend-sealed-1:', ''];
    expect(texts.map(page.isLockedPassword)).toEqual([true, true, false, false, false]);
    expect(texts.map(isSealed)).toEqual(texts.map(page.isLockedPassword));
  });

  it('the settings of a fresh install', () => {
    expect(overDefaults()).toMatchObject(page.DEFAULT_APP_SETTINGS);
  });

  it('the runs that stay, however many there are', () => {
    const left = { fileNames: ['a.pdf'], count: 1 };
    const kinds: object[] = [
      {},
      { attempt: { status: 'waiting', waitingFiles: ['/a.pdf'] } },
      { attempt: { status: 'didnt-run', waitingFiles: ['/a.pdf'] } },
      { attempt: { status: 'didnt-run', waitingFiles: [] }, unfinishedFiles: left },
      { attempt: { status: 'running', waitingFiles: [] } },
      { unfinishedFiles: left },
      { unfinishedFiles: { ...left, fileNames: [] } },
    ];
    const runs = Array.from({ length: 1_000 }, (_, id) => ({ id, ...kinds[id % kinds.length] }));
    const kept = page.withinHistoryLimit(runs as unknown as page.RunHistoryEntry[]);
    expect(kept).toHaveLength(658);
    expect(withinLimit('runHistory', runs)).toEqual(kept);
  });

  it('why an earlier version’s run left a file behind', () => {
    const fileResults = [{ failure: { kind: 'local_timeout' } }, { skip: { kind: 'unsupported_format' } }];
    const { content } = runSettingsMigrations({ schemaVersion: 10, runHistory: [{ fileResults }] });
    const timeout = page.reasonForFailure({ failureKind: 'local_timeout' });
    const skip = page.reasonForSkip();
    expect(content).toMatchObject({
      runHistory: [{ fileResults: [{ failure: { reasonId: timeout } }, { skip: { reasonId: skip } }] }],
    });
  });
});

it('usage events go over the wire under their names in the code', () => {
  for (const [member, wireName] of Object.entries(AnalyticsEventName)) expect(wireName).toBe(member);
});

// The page sends larger documents to the cloud. With other limits in the engine, steps would fail instead.
describe('the local engine', () => {
  /** A worker that accepts every request, so that only the engine's limits can refuse one. */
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
    localEngine = new engine.LocalPdfEngine({ allows: async () => true, covers: async () => true }, {}, files);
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
