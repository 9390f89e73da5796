import { readdirSync, rmSync, writeFileSync } from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { inSlices } from '../../host/tools/in-slices';
import type { RunHistoryEntry } from '../../libs/core/utils';
import { withSessionServices } from '../../scripts/session-services.mjs';
import { startServices } from '../app/application';
import { Panel } from '../app/panel';
import { letter } from '../runs/documents';
import { expectWhole, resultsOf } from './automatic-runs';
import { Computer } from './computer';
import { UsedHome, nameOf } from './used-home';

const WATCHED = 3;
/** How long to wait for the next result, since a busy machine can be slow. */
const PATIENCE_MS = 120_000;
const CUTS = ['killed', 'quit', 'crashed', 'offline'];

/**
 * Adds documents to three watched folders and to one whose workflow is run by hand, while runs are interrupted at
 * random moments. The person uses only what the window offers. In the end each document must have exactly one result,
 * and the counts in History must equal the number of files in each folder.
 */
export async function runThroughCuts(count: number, cuts: number, longestMs = 5_000): Promise<Record<string, number>> {
  const home = await mkdtemp(join(tmpdir(), 'each-once-'));
  const services = await startServices('--control');
  const panel = await Panel.open();
  const folders = WATCHED + 1;
  const used = new UsedHome(home, { workflows: folders, runs: 0, chats: 0, watches: folders, files: 0, byHand: 1 });
  const computer = new Computer(home, panel, used);
  const names = Array.from({ length: count }, (_, index) => `${index}.pdf`);
  const inFolder = (folder: number) => names.filter((_, index) => index % folders === folder);
  try {
    await used.fill(computer.application.dataFolder, 300);
    await put(computer.documents[WATCHED], inFolder(WATCHED));
    await computer.start();
    await computer.signIn();
    await computer.runByHand(nameOf(WATCHED));
    const total: Record<string, number> = {};
    for (let cut = 0; cut < cuts; cut++) {
      for (let folder = 0; folder < WATCHED; folder++) {
        const files = inFolder(folder);
        const share = (turn: number) => Math.floor((files.length * turn) / cuts);
        await put(computer.documents[folder], files.slice(share(cut), share(cut + 1)));
      }
      await wait(Math.random() * longestMs);
      // In turn: a page that crashes four times within a minute isn't loaded again.
      const kind = CUTS[cut % CUTS.length]!;
      const end = await computer.disturbances[kind]!();
      await wait((Math.random() * longestMs) / 5);
      await end();
      total[kind] = (total[kind] ?? 0) + 1;
      await computer.runWhatArrived();
      await computer.runTheRest();
    }
    await settle(computer, names);
    await expectOnce(computer, names);
    return { ...total, results: count, 'rows in History': computer.rows.length };
  } finally {
    await computer.end();
    panel.close();
    await services.stop();
    rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
  }
}

async function put(folder = '', names: readonly string[]): Promise<void> {
  for (const name of names) writeFileSync(join(folder, name), await letter(name));
}

/** Waits until all documents are done, or until there was no progress for a long time. */
async function settle(computer: Computer, names: readonly string[]): Promise<void> {
  const isDone = ({ attempt, unfinishedFiles }: RunHistoryEntry) => !attempt && !unfinishedFiles?.fileNames.length;
  let before = 0;
  for (let end = Date.now() + PATIENCE_MS; Date.now() < end;) {
    await wait(1_000);
    await computer.runWhatArrived();
    const done = names.filter((name) => resultsOf(computer, name).length > 0).length;
    if (done === names.length && computer.rows.every(isDone)) return;
    if (done > before) end = Date.now() + PATIENCE_MS;
    else await computer.runTheRest();
    before = done;
  }
}

async function expectOnce(computer: Computer, names: readonly string[]): Promise<void> {
  const wrong = names.flatMap((name) => {
    const { length } = resultsOf(computer, name);
    return length === 1 ? [] : `${name} has ${length} results`;
  });
  computer.results.forEach((folder, index) => {
    const rows = computer.rows.filter(({ workflowId }) => workflowId === `w${index}`);
    const told = rows.reduce((sum, { succeeded }) => sum + succeeded, 0);
    const failed = rows.reduce((sum, run) => sum + Math.max(0, run.failed - (run.takenUp ?? 0)), 0);
    const { length } = readdirSync(folder);
    if (told !== length || failed > 0) wrong.push(`${folder} holds ${length}; History: ${told}, and ${failed} failed`);
  });
  if (wrong.length > 0) throw new Error(`${wrong.length} faults: ${wrong.slice(0, 20).join('; ')}`);
  for await (const some of inSlices(names, 16)) {
    await Promise.all(some.map((name) => expectWhole(resultsOf(computer, name)[0] ?? '', name)));
  }
}

/** `node e2e/run.mjs stress/each-once [documents] [cuts]` */
export async function main(documents = '2000', cuts = '50'): Promise<void> {
  await withSessionServices(async (env: NodeJS.ProcessEnv) => {
    Object.assign(process.env, env);
    console.log(await runThroughCuts(Number(documents), Number(cuts)));
  });
}
