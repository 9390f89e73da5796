// Measures every local operation beside native qpdf on the same files, and fails when one misses its limit.
import { execFileSync, fork, spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { once } from 'node:events';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { OPERATIONS, QPDF_ARGUMENTS } from './operations.mjs';
import { sampleFiles } from './sample-files.mjs';

/**
 * The median takes the element at index RUNS >> 1, so the default of 5 gives the true middle, the
 * third smallest time.
 */
const RUNS = Number(process.env['BENCH_RUNS'] ?? 5);
/** How many times qpdf's time an operation may take. */
const LIMIT = 1.5;
/**
 * The keys must equal names in OPERATIONS. A name that is not found here gets LIMIT.
 */
const HIGHER_LIMITS = new Map([
  ['flatten', 2.2],
  ['unprotect', 2.2],
]);

const here = dirname(fileURLToPath(import.meta.url));
/**
 * An ES module has no `require`, so one is created to find the installed package through its
 * package.json; `dist` lies beside that file.
 */
const dist = join(dirname(createRequire(import.meta.url).resolve('@orvend/paxlin/package.json')), 'dist');
const folder = mkdtempSync(join(tmpdir(), 'bench-'));

try {
  // spawnSync reports a program that cannot be started in `error` and does not throw, so this
  // check gives a clear message before any work is done.
  if (spawnSync('qpdf', ['--version']).error) {
    throw new Error('The benchmark needs qpdf (Debian: apt-get install qpdf)');
  }
  const files = sampleFiles(join(here, '../../.local/bench'));
  const logo = join(here, '../../platform/paxlin/fixtures/logo.png');
  const stamp = join(folder, 'stamp.pdf');
  // The stamp must exist before the first measurement, because qpdf's watermark overlays it.
  await writeStamp(logo, stamp);
  console.log(
    `Medians of ${RUNS} runs with files read and written, in an engine that stays between them as it does in`,
  );
  console.log('the application. "first" is the first operation after its start, which also gives the memory.\n');
  let misses = 0;
  for (const input of [files.text, files.photos]) misses += await measure(input, { other: files.text, logo, stamp });
  if (misses > 0) {
    console.error(`${misses} operations miss their limit.`);
    // Setting the exit code lets the process end by itself, so the `finally` block still deletes
    // the folder.
    process.exitCode = 1;
  }
} finally {
  rmSync(folder, { recursive: true, force: true });
}

/**
 * @param {string} input
 * @param {{ other: string, logo: string, stamp: string }} material
 */
async function measure(input, { other, logo, stamp }) {
  const size = statSync(input).size / 2 ** 20;
  const pages = Number(execFileSync('qpdf', ['--show-npages', input], { encoding: 'utf8' }));
  const protectedInput = join(folder, 'protected.pdf');
  // The encrypted copy is the input of `unprotect`. It is made outside the timed part and replaced
  // for each input.
  execFileSync('qpdf', ['--encrypt', 'user', 'owner', '256', '--', input, protectedInput]);
  const job = { input, other, protectedInput, logo, stamp, pages, output: join(folder, 'out.pdf') };
  console.log(`${pages} pages, ${size.toFixed(1)} MB`);
  console.log('operation      first      ours      qpdf   ratio  limit    memory     limit');
  let misses = 0;
  for (const name of Object.keys(OPERATIONS)) {
    /** @type {number[]} */
    const ours = [];
    /** @type {number[]} */
    const theirs = [];
    let megabytes = 0;
    // The child passes this to `import()`, which takes a URL, while the wasm file goes as a plain
    // path.
    const module = pathToFileURL(join(dist, 'paxlin.es.js')).href;
    // Each operation gets its own process, so the peak memory reported belongs to that operation
    // alone.
    const engine = fork(join(here, 'operation-process.mjs'), [
      name,
      module,
      join(dist, 'paxlin_engine.wasm'),
      JSON.stringify(job),
    ]);
    // One after the other, so that whatever else the machine does meets both alike.
    for (let run = 0; run < RUNS; run++) {
      removeOutputs();
      engine.send('run');
      // A child that dies sends no message, and waiting for one alone would hang. Its exit yields
      // a code or null instead of an object, which the next line turns into an error.
      const [result] = await Promise.race([once(engine, 'message'), once(engine, 'exit')]);
      if (typeof result !== 'object' || result === null) throw new Error(`${name} failed`);
      ours.push(result.milliseconds);
      // maxRSS is a peak that cannot fall again, so only the first run tells what a single
      // operation needs.
      if (run === 0) megabytes = result.megabytes;
      removeOutputs();
      theirs.push(runQpdf(name, job));
    }
    // Closing the channel removes what keeps the child waiting for messages, so it can end.
    engine.disconnect();
    const ratio = median(ours) / median(theirs);
    const limit = HIGHER_LIMITS.get(name) ?? LIMIT;
    const inputs = name === 'merge' ? size + statSync(other).size / 2 ** 20 : size;
    // The limit grows with the bytes read: a 10 MB input allows 4 * 10 + 160 = 200 MB. A merge
    // reads two documents, so both sizes count.
    const memoryLimit = 4 * inputs + 160;
    const isMissed = ratio > limit || megabytes > memoryLimit;
    if (isMissed) misses++;
    const cells = [
      name.padEnd(10),
      `${ours[0]?.toFixed(0)} ms`.padStart(9),
      `${median(ours).toFixed(0)} ms`.padStart(9),
      `${median(theirs).toFixed(0)} ms`.padStart(9),
      ratio.toFixed(2).padStart(7),
      limit.toFixed(1).padStart(6),
      `${megabytes.toFixed(0)} MB`.padStart(9),
      `${memoryLimit.toFixed(0)} MB`.padStart(9),
      isMissed ? '  missed' : '',
    ];
    console.log(cells.join(' '));
  }
  console.log('');
  return misses;
}

/** Replacing a large file takes the system longer than writing a new one. */
function removeOutputs() {
  // The prefix also matches the parts of a split, such as out.pdf.0 and out.pdf.1, but spares the
  // stamp, the blank page and the protected copy.
  for (const file of readdirSync(folder)) if (file.startsWith('out')) rmSync(join(folder, file));
}

/** @param {string} name @param {Parameters<typeof QPDF_ARGUMENTS[string]>[0]} job */
function runQpdf(name, job) {
  const toArguments = QPDF_ARGUMENTS[name];
  if (!toArguments) throw new Error(`qpdf has no counterpart of ${name}`);
  const start = performance.now();
  // The time includes starting the qpdf process. A failing exit code throws and ends the
  // benchmark.
  execFileSync('qpdf', toArguments(job), { stdio: 'ignore' });
  return performance.now() - start;
}

/** @param {number[]} values */
function median(values) {
  // Sorting a copy keeps `ours[0]` the first run, which is printed after this call. Of four values
  // it takes the third, and an empty list gives NaN.
  return [...values].sort((a, b) => a - b)[values.length >> 1] ?? Number.NaN;
}

/** qpdf stamps with a page, so it gets one that shows the logo. @param {string} logo @param {string} path */
async function writeStamp(logo, path) {
  const library = await import(pathToFileURL(join(dist, 'paxlin.es.js')).href);
  const engine = await library.PaxlinEngine.getInstance(join(dist, 'paxlin_engine.wasm'));
  const blank =
    '%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj 2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj 3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]>>endobj';
  const input = join(folder, 'blank.pdf');
  writeFileSync(input, blank);
  // The watermark operation reads only the input, the logo and the output, so the other paths can
  // stay empty.
  OPERATIONS['watermark']?.({ library, engine, input, logo, output: path, other: '', protectedInput: '' });
}
