import { spawn } from 'node:child_process';
import { appendFile, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { withProgram } from '../program';

const FILE_SIZE = 2_000;
const SLOW_SHARE = 0.05;
const HELD_UP_MS = 300;
/** Reached on a slow machine too, where all files may be there before the first kill. */
const MIN_KILLS = 3;

interface Pace {
  debounceMs: number;
  settleMs: number;
  copyPauseMs: number;
  maxLifeMs: number;
  burstPauseMs: number;
}

/** The delays of the application, and copies that pause for as long as the folder has to be unchanged. */
const REAL_PACE = { debounceMs: 3_000, settleMs: 500, copyPauseMs: 3_000, maxLifeMs: 14_000, burstPauseMs: 1_500 };

/**
 * Adds files to a watched folder, some of them slowly, while the watching process is repeatedly killed and restarted.
 * Every file must be reported when it is complete. It may be reported twice only if the kill came before it was stored
 * as known.
 */
export async function watchThroughKills(
  count: number,
  pace: Pace = REAL_PACE,
): Promise<{ kills: number; twice: number }> {
  const home = await mkdtemp(join(tmpdir(), 'watch-restart-'));
  const folder = join(home, 'in');
  const dataFolder = join(home, 'data');
  const offers = new Offers();
  try {
    await mkdir(folder);
    await mkdir(dataFolder);
    const record = { id: 'w', watchPath: folder, workflowId: 'w', destPath: '', enabled: true, seenFiles: [] };
    const settings = { schemaVersion: 12, watchFolders: [{ ...record, debounceMs: pace.debounceMs }] };
    await writeFile(join(dataFolder, 'settings.json'), JSON.stringify(settings));

    return await withProgram('watch-folder', async (program) => {
      const live = (lifeMs: number) => watchFor(lifeMs, [program, dataFolder, String(pace.settleMs)], offers);
      const dropping = new AbortController();
      const dropped = drop(folder, count, pace).finally(() => dropping.abort());
      let kills = 0;
      for (; !dropping.signal.aborted || kills < MIN_KILLS; kills++) await live(Math.random() * pace.maxLifeMs);
      await dropped;
      // Usually one run without a kill is enough to report the rest, but a busy machine may need more.
      for (let lives = 0; lives < 20 && offers.size < count; lives++) {
        await live(4 * (pace.debounceMs + pace.settleMs) + 2_000);
      }
      offers.expectWhole(await dropped);
      if (offers.size !== count) throw new Error(`${count - offers.size} of ${count} files were never offered`);
      return { kills, twice: offers.twice };
    });
  } finally {
    await rm(home, { recursive: true, force: true });
  }
}

/** Collects what all runs of the watching process have printed. */
class Offers {
  twice = 0;
  readonly #offered = new Set<string>();
  readonly #stored = new Set<string>();
  readonly #halves = new Set<string>();

  get size(): number {
    return this.#offered.size;
  }

  hear(line: string): void {
    const [event, name = '', size] = line.split(' ');
    if (event === 'stored') this.#stored.add(name);
    if (event !== 'offered') return;
    if (Number(size) !== FILE_SIZE) this.#halves.add(name);
    if (this.#stored.has(name)) throw new Error(`${name} was offered again although it was in the baseline`);
    if (this.#offered.has(name)) this.twice++;
    this.#offered.add(name);
  }

  /** @param late files that stood still for longer than meant, so that nobody could know that more would come */
  expectWhole(late: ReadonlySet<string>): void {
    const halves = [...this.#halves].filter((name) => !late.has(name));
    if (halves.length > 0) throw new Error(`Offered before they were complete: ${halves.join(', ')}`);
  }
}

/** Answers the files whose copy was held up, as a busy machine does. */
async function drop(folder: string, count: number, pace: Pace): Promise<ReadonlySet<string>> {
  const copies: Promise<void>[] = [];
  const late = new Set<string>();
  for (let index = 0; index < count;) {
    const end = Math.min(count, index + 1 + Math.floor(Math.random() * count * 0.04));
    for (; index < end; index++) {
      const name = `${index}.docx`;
      const file = join(folder, name);
      const noteLate = (): unknown => late.add(name);
      if (Math.random() < SLOW_SHARE) copies.push(copySlowly(file, pace.copyPauseMs, noteLate));
      else copies.push(writeFile(file, 'x'.repeat(FILE_SIZE)));
    }
    await wait(Math.random() * 2 * pace.burstPauseMs);
  }
  await Promise.all(copies);
  return late;
}

/** Calls `onHeldUp` when the pause became clearly longer. */
async function copySlowly(file: string, pauseMs: number, onHeldUp: () => unknown): Promise<void> {
  const start = performance.now();
  await writeFile(file, 'x'.repeat(FILE_SIZE / 2));
  await wait(pauseMs);
  await appendFile(file, 'x'.repeat(FILE_SIZE / 2));
  if (performance.now() - start > pauseMs + HELD_UP_MS) onHeldUp();
}

/** Starts the watching process, and kills it after this time. */
function watchFor(lifeMs: number, command: string[], offers: Offers): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(process.execPath, command, { stdio: ['ignore', 'pipe', 'inherit'] });
    let output = '';
    child.stdout.setEncoding('utf8');
    child.stdout.on('data', (text: string) => (output += text));
    child.stdout.once('data', () => setTimeout(() => child.kill('SIGKILL'), lifeMs));
    child.once('error', reject);
    child.once('close', (code, signal) => {
      try {
        if (signal !== 'SIGKILL') throw new Error(`The watching process ended by itself with code ${code}`);
        for (const line of output.split('\n').slice(0, -1)) offers.hear(line);
        resolve();
      } catch (error) {
        reject(error instanceof Error ? error : new Error(String(error)));
      }
    });
  });
}

/** `node e2e/run.mjs stress/watch-restart [files]` */
export async function main(files = '1000'): Promise<void> {
  const { kills, twice } = await watchThroughKills(Number(files));
  console.log(`${files} files offered, complete, through ${kills} kills; ${twice} twice, none of them in the baseline`);
}
