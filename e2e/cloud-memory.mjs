// Sends and fetches three large documents at once through the main process's road to the cloud, and measures what that
// costs: memory, and how long other requests wait meanwhile.
// node e2e/cloud-memory.mjs [megabytes of each document]
import { fork } from 'node:child_process';
import { createReadStream } from 'node:fs';
import { mkdir, mkdtemp, rm, stat, truncate, writeFile } from 'node:fs/promises';
import { createServer } from 'node:https';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { certificatesIn } from '../platform/cloud/certificates.mjs';
import { bundleHost } from './host-bundle.mjs';

const thisFile = fileURLToPath(import.meta.url);
/** The bundle finds the packages from here. */
const cacheFolder = fileURLToPath(new URL('../node_modules/.cache/', import.meta.url));
const DOCUMENTS = ['a.pdf', 'b.pdf', 'c.pdf'];

/**
 * @typedef {object} Costs
 * @property {number} grownMegabytes by how much the process grew at most
 * @property {number[]} waits milliseconds that each other request took, shortest first
 */

/**
 * @param {number} megabytes of each document
 * @returns {Promise<Costs>}
 */
export async function transferDocuments(megabytes) {
  await mkdir(cacheFolder, { recursive: true });
  const folder = await mkdtemp(join(cacheFolder, 'cloud-memory-'));
  const server = await startService(folder);
  try {
    await bundleHost(['cloud'], join(folder, 'cloud.mjs'));
    for (const name of DOCUMENTS) {
      await writeFile(join(folder, name), '');
      await truncate(join(folder, name), megabytes * 1024 * 1024);
    }
    // A process of its own for each side, so that only the client's costs are measured.
    return /** @type {Costs} */ (await answerOf(fork(thisFile, ['--client', folder, server.host])));
  } finally {
    server.process.kill();
    await rm(folder, { recursive: true, force: true });
  }
}

/** @param {string} folder */
async function startService(folder) {
  const service = fork(thisFile, ['--service', folder]);
  return { process: service, host: String(await answerOf(service)) };
}

/**
 * @param {import('node:child_process').ChildProcess} child
 * @returns {Promise<unknown>} the first thing that it says
 */
function answerOf(child) {
  return new Promise((resolve, reject) => {
    child.once('message', resolve);
    child.once('error', reject);
    child.once('exit', (code) => reject(new Error(`The process ended with code ${code}`)));
  });
}

/**
 * Takes every document and gives out those in its folder.
 * @param {string} folder
 */
async function serve(folder) {
  const { certificate, key } = await certificatesIn(folder);
  const server = createServer({ cert: certificate, key }, (request, response) => {
    if (request.url?.endsWith('.pdf')) createReadStream(join(folder, request.url)).pipe(response);
    else request.on('end', () => response.end('{}')).resume();
  });
  server.listen(0, '127.0.0.1', () => {
    const address = server.address();
    if (typeof address === 'object') process.send?.(`127.0.0.1:${address?.port}`);
  });
}

/**
 * @param {string} folder
 * @param {string} host
 */
async function measure(folder, host) {
  const { ApiProxy } = await import(pathToFileURL(join(folder, 'cloud.mjs')).href);
  const { authority } = await certificatesIn(folder);
  const session = { getAccessToken: async () => 'token', apiBaseUrl: () => `https://${host}` };
  const localServices = { host, identityOrigin: '', certificateAuthority: authority };
  const proxy = new ApiProxy(session, { allows: () => true }, { localServices });

  /** @param {string} name */
  const upload = async (name) => {
    const formDataEntries = [{ key: 'file', value: '', isFile: true, filePath: join(folder, name) }];
    const request = { url: `https://${host}/conversions`, method: 'POST', isFormData: true, formDataEntries };
    if (!(await proxy.call(request)).ok) throw new Error(`${name} was not taken`);
  };
  /** @param {string} name */
  const download = async (name) => {
    const file = join(folder, 'results', name);
    const request = { url: `https://${host}/${name}`, method: 'GET', skipAuth: true, downloadToFilePath: file };
    const { ok } = await proxy.call(request);
    if (!ok || (await stat(file)).size !== (await stat(join(folder, name))).size)
      throw new Error(`${name} is not whole`);
  };

  const health = () => proxy.call({ url: `https://${host}/health`, method: 'GET' });
  /** @type {number[]} */
  const waits = [];
  // Code and connections that the first request of a process needs are no cost of the documents.
  for (let call = 0; call < 20; call++) await health();
  const before = process.memoryUsage.rss();
  let peak = before;
  let isRunning = true;
  const others = (async () => {
    while (isRunning) {
      const start = performance.now();
      await health();
      waits.push(performance.now() - start);
      peak = Math.max(peak, process.memoryUsage.rss());
      await wait(5);
    }
  })();
  await Promise.all(DOCUMENTS.map(upload));
  await Promise.all(DOCUMENTS.map(download));
  isRunning = false;
  await others;
  process.send?.({ grownMegabytes: (peak - before) / 1024 / 1024, waits: waits.sort((a, b) => a - b) });
  process.disconnect();
}

if (process.argv[1] === thisFile) {
  const [task, folder = '', host = ''] = process.argv.slice(2);
  if (task === '--service') await serve(folder);
  else if (task === '--client') await measure(folder, host);
  else {
    const { grownMegabytes, waits } = await transferDocuments(Number(task ?? 100));
    const slowest = waits.at(-1) ?? NaN;
    console.log(`The process grew by ${grownMegabytes.toFixed()} MB.`);
    console.log(`${waits.length} other requests took ${slowest.toFixed()} ms at most.`);
  }
}
