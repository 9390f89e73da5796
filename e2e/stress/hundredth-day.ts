/*
 * Compares the application on a nearly new computer with one in long use. Both lives measure
 * repeated starts in a home folder of their own. Only a life that is given files goes on to a
 * disturbed week, then to memory rounds within one launch, and finally counts the temporary files
 * left after quitting. The figures are printed, not checked against limits.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { withSessionServices } from '../../scripts/session-services.mjs';
import { eventually, startServices } from '../app/application';
import { Panel } from '../app/panel';
import { withProgram } from '../program';
import { letter } from '../runs/documents';
import { receiveFiles } from './automatic-runs';
import type { Pace } from './automatic-runs';
import { Computer } from './computer';
import { DayWatch, leastOf } from './day-watch';
import type { Costs } from './day-watch';
import { SmallDisk } from './small-disk';
import { FIRST_DAY, HUNDREDTH_DAY, UsedHome } from './used-home';
import type { Size } from './used-home';

/**
 * The debounce time goes both into the prepared home and to the code that drops the files, so the
 * two agree.
 */
const PACE: Pace = { debounceMs: 3_000, dropPauseMs: 5_000, disturbanceMs: 6_000 };
const STARTS = 4;
/** Measurements of the memory in a single launch, which show whether it keeps growing. */
const ROUNDS = 6;

/** Needs root: `node e2e/run.mjs stress/hundredth-day [files that arrive in the week]` */
export async function main(files = '400'): Promise<void> {
  await withSessionServices(async (env: NodeJS.ProcessEnv) => {
    Object.assign(process.env, env);
    await withProgram('watch-main-loop', async (watchMainLoop) => {
      await live(FIRST_DAY, watchMainLoop, 0);
      await live(HUNDREDTH_DAY, watchMainLoop, Number(files));
    });
  });
}

async function live(size: Size, watchMainLoop: string, files: number): Promise<void> {
  const home = mkdtempSync(join(tmpdir(), 'hundredth-day-'));
  const incoming = mkdtempSync(join(tmpdir(), 'hundredth-day-incoming-'));
  const disk = new SmallDisk(home);
  const temporary = join(home, 'tmp');
  mkdirSync(temporary);
  const services = await startServices('--control');
  const panel = await Panel.open();
  const used = new UsedHome(home, size, incoming);
  const watch = new DayWatch(join(home, 'main-loop'), watchMainLoop);
  // TMPDIR puts the application's temporary files inside this home, where they can be counted at
  // the end.
  const computer = new Computer(home, panel, used, { ...watch.env, TMPDIR: temporary });
  try {
    await used.fill(computer.application.dataFolder, PACE.debounceMs);
    console.log(`\n${size.workflows} workflows, ${size.files} files in ${size.watches} watched folders`);
    const starts: Costs[] = [];
    while (starts.length < STARTS) {
      starts.push(await watch.measureStart(computer));
      await computer.end();
    }
    // The minimum is taken for each measurement separately, so the printed values can come from
    // different starts.
    console.log(`The least of ${STARTS} starts, in ms:`, leastOf(starts));
    // The first day passes 0 and ends here, with the application already closed by the loop.
    if (files === 0) return;

    await computer.start();
    await computer.signIn();
    const disturbances = { ...computer.disturbances, asleep: computer.asleep, 'disk full': disk.full };
    console.log(`A week with ${files} files:`, await receiveFiles(computer, files, PACE, disturbances));
    // Reads the notes of all launches in this home, so the measured starts count too. Pauses of 20
    // seconds or more are left out, since being asleep stops the processes for 21.
    console.log('Main process held up at most, in ms:', watch.longestPauses(computer));
    for (let round = 0; round < ROUNDS; round++) {
      await runSome(used, `Round ${round}`);
      console.log('Held, in MB:', await watch.measureMemory(computer));
    }
    await computer.end();
    console.log('Left among the temporary files:', readdirSync(join(temporary, 'ostrel-orvend')).length);
  } finally {
    // After a normal course the application has already quit, so quitting has to work a second
    // time.
    await computer.end();
    panel.close();
    await services.stop();
    disk.remove();
    for (const folder of [home, incoming]) rmSync(folder, { recursive: true, force: true });
  }
}

/** Starts one automatic run in each watched folder. */
async function runSome({ documents, results }: UsedHome, name: string): Promise<void> {
  // The name differs in each round, otherwise a result of the round before would end the wait
  // below at once.
  const file = `${name}.pdf`;
  for (const folder of documents) writeFileSync(join(folder, file), await letter(file));
  for (const folder of results) await eventually(() => existsSync(join(folder, file)), `${file} in ${folder}`);
}
