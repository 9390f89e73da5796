// Uploads and downloads several documents at once, and measures how long other requests wait in the meantime.
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { ApiProxy } from '../../host/cloud';
import type { LocalServices } from '../../host/tools/deployment';

export interface TransferCosts {
  /** The largest growth of the process's memory. */
  grownMegabytes: number;
  /** The duration of each other request in milliseconds, shortest first. */
  waits: number[];
}

const [folder = '', services = '', ...documents] = process.argv.slice(2);
const localServices = JSON.parse(services) as LocalServices;
const origin = `https://${localServices.host}`;
const session = {
  getAccessToken: async () => 'token',
  isSignedOut: () => false,
  apiBaseUrl: () => origin,
  invalidateAccessToken: () => undefined,
};
const proxy = new ApiProxy(session, { allows: async () => true, covers: async () => true }, { localServices });

async function upload(name: string): Promise<void> {
  const formDataEntries = [{ key: 'file', value: '', isFile: true, filePath: join(folder, name) }];
  const request = { url: `${origin}/conversions`, method: 'POST', isFormData: true, formDataEntries };
  if (!(await proxy.call(request)).ok) throw new Error(`${name} was not taken`);
}

async function download(name: string): Promise<void> {
  const file = join(folder, 'results', name);
  const request = { url: `${origin}/${name}`, method: 'GET', skipAuth: true, downloadToFilePath: file };
  const { ok } = await proxy.call(request);
  if (!ok || (await stat(file)).size !== (await stat(join(folder, name))).size) throw new Error(`${name} is not whole`);
}

const health = () => proxy.call({ url: `${origin}/health`, method: 'GET' });

// The first requests load code and open connections, which must not be measured.
for (let call = 0; call < 20; call++) await health();
const before = process.memoryUsage.rss();
const waits: number[] = [];
let peak = before;
const ended = new AbortController();
const others = (async () => {
  while (!ended.signal.aborted) {
    const start = performance.now();
    await health();
    waits.push(performance.now() - start);
    peak = Math.max(peak, process.memoryUsage.rss());
    await wait(5);
  }
})();
await Promise.all(documents.map(upload));
await Promise.all(documents.map(download));
ended.abort();
await others;
const costs: TransferCosts = { grownMegabytes: (peak - before) / 1024 / 1024, waits: waits.sort((a, b) => a - b) };
process.send?.(costs);
process.disconnect();
