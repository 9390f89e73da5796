import { readdirSync, rmSync, writeFileSync } from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { inSlices } from '../../host/tools/in-slices';
import type { RunHistoryEntry } from '../../libs/core/utils';
import { withSessionServices } from '../../scripts/session-services.mjs';
import { startServices } from '../app/application';
import { Panel } from '../app/panel';
import { letter, titleOf } from '../runs/documents';
import { openPdf } from '../runs/opened-pdf';
import { OtherProgram } from '../runs/other-program';
import { Computer } from './computer';
import type { Disturbance } from './computer';
import { UsedHome } from './used-home';

export interface Pace {
  /** How long the watched folder has to be unchanged before its files run. */
  readonly debounceMs: number;
  /** The longest pause between two groups of new files. */
  readonly dropPauseMs: number;
  /** The longest duration of a disturbance, and the longest time between two of them. */
  readonly disturbanceMs: number;
}

/** How long to wait for the next result, since a busy machine can be slow. */
const PATIENCE_MS = 120_000;
const REAL_PACE: Pace = { debounceMs: 3_000, dropPauseMs: 12_000, disturbanceMs: 10_000 };

/** Tests a single watched folder with all kinds of disturbances. */
export async function runThroughDisturbances(count: number, pace: Pace = REAL_PACE): Promise<Record<string, number>> {
  const home = await mkdtemp(join(tmpdir(), 'automatic-runs-'));
  const services = await startServices('--control');
  const panel = await Panel.open();
  const used = new UsedHome(home, { workflows: 1, runs: 0, chats: 0, watches: 1, files: 0 });
  const computer = new Computer(home, panel, used);
  try {
    await used.fill(computer.application.dataFolder, pace.debounceMs);
    await computer.start();
    await computer.signIn();
    return await receiveFiles(computer, count, pace, computer.disturbances);
  } finally {
    await computer.end();
    panel.close();
    await services.stop();
    rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
  }
}

/**
 * Adds files to the watched folders while the application is disturbed. In the end every file must have a result or be
 * listed in History with a reason. A file may have two results only if its run was interrupted. The files of another
 * program in the results folder must be unchanged.
 */
export async function receiveFiles(
  computer: Computer,
  count: number,
  pace: Pace,
  disturbances: Readonly<Record<string, Disturbance>>,
): Promise<Record<string, number>> {
  const names = Array.from({ length: count }, (_, index) => `${index}.pdf`);
  const other = new OtherProgram(computer.results[0] ?? '', names, pace.dropPauseMs);
  const isAtWork = other.work();
  const dropping = new AbortController();
  const dropped = drop(computer.documents, names, pace.dropPauseMs).finally(() => dropping.abort());
  // Prevents an unhandled rejection; a failure is reported by `await dropped` below.
  dropped.catch(() => undefined);
  const total: Record<string, number> = {};
  const kinds = Object.entries(disturbances);
  for (let turn = Math.floor(Math.random() * kinds.length); !dropping.signal.aborted; turn++) {
    await wait(Math.random() * pace.disturbanceMs);
    const [kind, begin] = kinds[turn % kinds.length]!;
    const end = await begin();
    await wait(Math.random() * pace.disturbanceMs);
    await end();
    computer.noteFailures();
    total[kind] = (total[kind] ?? 0) + 1;
  }
  await dropped;
  await settle(computer, names);
  const othersFiles = other.end();
  await isAtWork;
  return { ...total, ...(await expectEach(computer, names, new Set(othersFiles))) };
}

/** Adds the files in small groups, to each folder in turn. */
async function drop(folders: readonly string[], names: readonly string[], pauseMs: number): Promise<void> {
  for (let index = 0, turn = 0; index < names.length; turn++) {
    const folder = folders[turn % folders.length] ?? '';
    const end = Math.min(names.length, index + 1 + Math.floor(Math.random() * names.length * 0.03));
    for (const name of names.slice(index, end)) writeFileSync(join(folder, name), await letter(name));
    index = end;
    await wait(Math.random() * pauseMs);
  }
}

/** Waits until every file has a result or a reason, or until there was no progress for a long time. */
async function settle(computer: Computer, names: readonly string[]): Promise<void> {
  const isOpen = ({ attempt }: RunHistoryEntry) => attempt !== undefined && attempt.status !== 'didnt-run';
  let done = 0;
  for (let end = Date.now() + PATIENCE_MS; Date.now() < end;) {
    await wait(500);
    await computer.runWhatArrived();
    computer.noteFailures();
    const { rows } = computer;
    const { length } = names.filter((name) => resultsOf(computer, name).length > 0);
    if (length > done) end = Date.now() + PATIENCE_MS;
    done = length;
    if (!rows.some(isOpen) && names.every((name) => resultsOf(computer, name).length > 0 || reasonFor(computer, name)))
      return;
  }
}

export const resultsOf = ({ results }: Pick<Computer, 'results'>, name: string): string[] => {
  const isResult = (file: string) => file === name || file.startsWith(`${name.replace('.pdf', '')} (`);
  return results.flatMap((folder) =>
    readdirSync(folder)
      .filter(isResult)
      .map((file) => join(folder, file)),
  );
};

/** The reason in History why a file has no result. */
function reasonFor({ rows, failures }: Computer, name: string): string | undefined {
  const waiting = rows.find(({ attempt }) => attempt?.waitingFiles.some((file) => basename(file) === name));
  return waiting?.attempt?.reason ?? failures.get(name);
}

/** Checks that the result has the document's text and the effects of the workflow's steps. */
export async function expectWhole(result: string, name: string): Promise<void> {
  const { text, rotation, title } = await openPdf(result);
  if (!text.includes(titleOf(name)) || rotation !== 90 || title !== 'Checked') throw new Error(`${result} is wrong`);
}

async function expectEach(
  computer: Computer,
  names: readonly string[],
  othersFiles: ReadonlySet<string>,
): Promise<Record<string, number>> {
  const { rows } = computer;
  // Results of an interrupted run aren't listed in History.
  const recorded = new Set(rows.flatMap(({ outputPaths }) => outputPaths ?? []));
  const total: Record<string, number> = {};
  const count = (what: string) => {
    total[what] = (total[what] ?? 0) + 1;
  };
  const expectOne = async (name: string) => {
    const own = resultsOf(computer, name).filter((file) => !othersFiles.has(file));
    for (const file of own) await expectWhole(file, name);
    const reason = reasonFor(computer, name);
    if (own.length === 0 && !reason) throw new Error(`${name} was forgotten`);
    const ofWholeRuns = own.filter((file) => recorded.has(file));
    if (ofWholeRuns.length > 1) throw new Error(`${name} was run more than once: ${ofWholeRuns.join(', ')}`);
    count(own.length === 0 ? `without a result: ${reason}` : own.length > 1 ? 'with two results' : 'with a result');
  };
  for await (const some of inSlices(names, 16)) await Promise.all(some.map(expectOne));
  return total;
}

/** `node e2e/run.mjs stress/automatic-runs [files]` */
export async function main(files = '500'): Promise<void> {
  await withSessionServices(async (env: NodeJS.ProcessEnv) => {
    Object.assign(process.env, env);
    console.log(`${files} files:`, await runThroughDisturbances(Number(files)));
  });
}
