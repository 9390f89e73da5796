/*
 * Times each local operation in a forked engine process against a qpdf command that does the same,
 * once for a text document and once for a document of photos. The work goes through a temporary
 * folder that holds the stamp, the encrypted copy and an output folder emptied before each run.
 * The stamp is made first, since qpdf's watermark needs it. Every measurement returns its count of
 * misses, and a sum above zero becomes a failing exit code.
 */
import { execFileSync, fork } from 'node:child_process';
import type { ChildProcess } from 'node:child_process';
import { mkdirSync, mkdtempSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { LocalOpRequest } from '../../host/local-engine';
import { root } from '../../scripts/setup.mjs';
import { messageOf, withProgram } from '../program';
import type { OperationCosts } from '../programs/engine-thread';
import { operationsOn } from './operations';
import type { Material } from './operations';
import { sampleFiles } from './sample-files';

/**
 * An odd number gives a true middle value; with an even one the median is the upper of the two in
 * the middle.
 */
const RUNS = Number(process.env['BENCH_RUNS'] ?? 5);
/** The maximum time of an operation, as a multiple of the time that qpdf takes. */
const LIMIT = 1.5;
/**
 * Looked up by the names that `operationsOn` returns, so renaming an operation there silently
 * brings it back to LIMIT.
 */
const HIGHER_LIMITS = new Map([
  ['flatten', 2.2],
  ['unprotect', 2.2],
]);

/**
 * Both paths become the arguments of the forked engine program, in this order.
 */
const RUNTIME_FILES = ['paxlin_engine.wasm', 'paxlin.es.js'].map((name) => join(root, 'platform/paxlin/dist', name));

/** Compares every local operation with qpdf on the same files, and fails if one exceeds its limit. */
export async function main(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'));
  try {
    const { text, photos } = sampleFiles(join(root, '.local/bench'));
    console.log(
      `Medians of ${RUNS} runs with files read and written, in an engine that stays between them as it does in`,
    );
    console.log('the application. "first" is the first operation after its start, which also gives the memory.\n');
    const misses = await withProgram('engine-thread', async (program) => {
      // The bench gets a function instead of a process, because it starts a new engine for the
      // stamp and for each operation.
      const bench = new Bench(() => fork(program, RUNTIME_FILES), folder);
      const stamp = await bench.writeStamp();
      // The text document is also the second input of both merges, so in the first measurement it
      // is merged with itself.
      return (await bench.measure(text, text, stamp)) + (await bench.measure(photos, text, stamp));
    });
    if (misses > 0) {
      console.error(`${misses} operations miss their limit.`);
      // The process is not ended here, so the temporary folder is still deleted below.
      process.exitCode = 1;
    }
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

type Request = Pick<LocalOpRequest, 'op' | 'inputPaths' | 'params'>;

/**
 * Keeps the paths that the measurements share. `writeStamp` has to finish before `measure`, which
 * takes the path it returns.
 */
class Bench {
  readonly #outputs: string;
  readonly #logo = join(root, 'platform/paxlin/fixtures/logo.png');

  constructor(
    private readonly startEngine: () => ChildProcess,
    private readonly folder: string,
  ) {
    this.#outputs = join(folder, 'out');
  }

  /** Returns the number of operations that exceed their limit. */
  async measure(input: string, other: string, stamp: string): Promise<number> {
    const size = megabytesOf(input);
    const pages = Number(execFileSync('qpdf', ['--show-npages', input], { encoding: 'utf8' }));
    const protectedInput = join(this.folder, 'protected.pdf');
    // The passwords must match those that the `unprotect` request and its qpdf arguments give. The
    // copy is overwritten for the next input.
    execFileSync('qpdf', ['--encrypt', 'user', 'owner', '256', '--', input, protectedInput]);
    const material: Material = { input, pages, other, protectedInput, logo: this.#logo, stamp };
    console.log(`${pages} pages, ${size.toFixed(1)} MB`);
    console.log('operation         first      ours      qpdf   ratio  limit    memory     limit');
    let misses = 0;
    for (const [name, { request, qpdf }] of Object.entries(operationsOn(material))) {
      const ours: number[] = [];
      const theirs: number[] = [];
      let megabytes = 0;
      const engine = this.startEngine();
      // The two take turns, so that other load on the machine affects both alike.
      for (let run = 0; run < RUNS; run++) {
        const costs = await this.#operate(engine, request);
        ours.push(costs.milliseconds);
        // The first run alone counts for memory, so that what later runs add in the same process
        // does not.
        if (run === 0) megabytes = costs.megabytes;
        theirs.push(this.#runQpdf(qpdf));
      }
      // The engine was started for this operation only, so its channel is closed before the next
      // one starts.
      engine.disconnect();
      const ratio = median(ours) / median(theirs);
      const limit = HIGHER_LIMITS.get(name) ?? LIMIT;
      // For example, 100 MB of input allows 4 * 100 + 160 = 560 MB. Only a merge reads a second
      // file, whose size is then added.
      const memoryLimit = 4 * (name === 'merge' ? size + megabytesOf(other) : size) + 160;
      // One operation counts as a single miss even if it exceeds both its time and its memory.
      const isMissed = ratio > limit || megabytes > memoryLimit;
      if (isMissed) misses++;
      const cells = [
        name.padEnd(13),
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

  /** Creates a PDF page with the logo, and returns its path. */
  async writeStamp(): Promise<string> {
    const blank = join(this.folder, 'blank.pdf');
    const stamp = join(this.folder, 'stamp.pdf');
    writeFileSync(
      blank,
      '%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj 2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj ' +
        '3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]>>endobj',
    );
    const engine = this.startEngine();
    const params = { centerOnPage: true, fitToPageWidth: true, opacity: 0.5 };
    // The engine saves the result in the output folder under the name of the first input, hence
    // blank.pdf below.
    await this.#operate(engine, { op: 'watermark', inputPaths: [blank, this.#logo], params });
    engine.disconnect();
    // The stamp has to leave the output folder, which is deleted before the next operation.
    renameSync(join(this.#outputs, 'blank.pdf'), stamp);
    return stamp;
  }

  /**
   * Sends one request and waits for its costs. Callers await it before they send another, so a
   * fixed request id is enough.
   */
  async #operate(engine: ChildProcess, request: Request): Promise<OperationCosts> {
    this.#removeOutputs();
    engine.send({ ...request, requestId: 'bench', outputDir: this.#outputs });
    return (await messageOf(engine)) as OperationCosts;
  }

  /**
   * The old output is removed before the clock starts, so deleting it does not count as qpdf's
   * time.
   */
  #runQpdf(toArguments: (output: string) => string[]): number {
    this.#removeOutputs();
    const start = performance.now();
    execFileSync('qpdf', toArguments(join(this.#outputs, 'out.pdf')), { stdio: 'ignore' });
    return performance.now() - start;
  }

  /** Deletes old results, since replacing a large file takes longer than writing a new one. */
  #removeOutputs(): void {
    // `force` lets the first call pass, when the folder does not exist yet.
    rmSync(this.#outputs, { recursive: true, force: true });
    mkdirSync(this.#outputs);
  }
}

const megabytesOf = (file: string): number => statSync(file).size / 2 ** 20;

/**
 * `toSorted` leaves the list as it is, so `ours[0]` is still the first run when the table is
 * printed.
 */
const median = (values: number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1] ?? Number.NaN;
