import { closeSync, mkdirSync, openSync, writeSync } from 'node:fs';
import { readFile, readdir, rm, unlink } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { ResultSource, RunResult } from '@orvend/bridge-contract';
import { oneAfterAnother } from '@orvend/platform-tools';
import * as z from 'zod';
import { RequestError, errorCode } from '../tools/error-message';
import { inTime, looksFromHere } from '../folder-looks';
import type { Looks } from '../folder-looks';
import { isFolder } from '../files/folder-scan';
import { withEntry } from '../files/held-files';
import { logger } from '../tools/logger';
import { isWithin } from '../files/path-guard';
import type { PathGuard } from '../files/path-guard';
import { readJson } from '../tools/read-json';
import { redactedMessage } from '../secrets/redact';
import { moveNew, nameForUnfinished } from '../files/safe-file-moves';

/** The time limit for moves that a crashed page has started, and for a look at the results' drive. */
const PATIENCE_MS = 3_000;

export const resultSource = z.union([
  z.string(),
  // Notes of earlier versions have no checksum.
  z.object({ row: z.number(), rowCount: z.number(), file: z.string().catch('') }),
]) satisfies z.ZodType<ResultSource>;

const line = z.object({
  set: z.number(),
  path: z.string(),
  /** "saving" is written before a result is copied, "naming" before its copy gets the name, and the others after that. */
  state: z.enum(['saving', 'naming', 'saved', 'taken', 'failed']),
  /** What the copy is called beside its path until it is whole. */
  unfinished: z.string().exactOptional(),
  /** The size and last write of the whole copy: somebody else may give its name to another file. */
  file: z.string().exactOptional(),
  completes: z.array(resultSource).readonly().exactOptional(),
});
type Line = z.output<typeof line>;

/** The notes of one run, which go on at `end`; behind it there may be room that was taken ahead. */
interface Notes {
  readonly file: number;
  end: number;
}

/** Failures after which the run saves the result under another name. */
const OTHER_NAME: readonly unknown[] = ['destination-exists', 'name-refused'];

/** What a document's three notes take beside the paths in them. */
const NOTES_BYTES = 300;

/** The notes on results that have to go as soon as their drive is there. */
const LEFT = 'left';

/**
 * Moves results into their folder, and before each move writes a note into the data folder. After a crash, the next
 * launch learns from the notes which documents and data rows of a run are done.
 */
export class RunResults {
  readonly #notes: string;
  /** The notes stay open, since opening them for each result takes several times as long as writing. */
  readonly #files = new Map<string, Notes>();
  /** The runs of earlier launches that have notes. */
  readonly #leftBehind: Promise<string[]>;
  readonly #moving = new Map<string, Set<Promise<void>>>();
  /** Runs whose page is gone. They may save nothing more, since `documentsDone` has already answered their results. */
  readonly #cutOff = new Set<string>();
  readonly #inTurn = oneAfterAnother();

  constructor(
    dataFolder: string,
    private readonly guard: Pick<PathGuard, 'allows' | 'allowsEntry' | 'covers'>,
    private readonly looks: Pick<Looks, 'entry' | 'fileStates'>,
    private readonly settings: { readonly mayBeOutdated: boolean },
  ) {
    this.#notes = join(dataFolder, 'run-results');
    this.#leftBehind = readdir(this.#notes).catch(() => []);
  }

  /**
   * Takes the room for a run's notes, so that a disk that fills up meanwhile can't keep any from being written. Fails
   * when there is no room: if the run were cut off, nobody would know which documents it has done.
   */
  async begin(runId: string, documents: readonly string[], resultsFolder: string): Promise<void> {
    const fixed = 3 * Buffer.byteLength(JSON.stringify(resultsFolder)) + NOTES_BYTES;
    const bytes = documents.reduce((sum, path) => sum + 4 * Buffer.byteLength(JSON.stringify(path)) + fixed, 0);
    try {
      const notes = this.#open(runId);
      // A disk that is almost full takes a part without a word.
      const written = writeSync(notes.file, Buffer.alloc(bytes, ' '), 0, bytes, notes.end);
      if (written < bytes) throw new RequestError('ENOSPC', 'ENOSPC: No room for the notes of a run');
    } catch (error) {
      void this.forget(runId);
      throw error;
    }
    // Their drive may be back, and the run may have the same documents.
    await this.takeBack();
  }

  /** Never replaces a file or creates the results folder: when it is missing, its drive may have been unplugged. */
  async save(result: RunResult, source: string, target: string): Promise<void> {
    const { runId, resultsFolder } = result;
    if (!isWithin(dirname(target), resultsFolder)) throw new Error('The result lies outside its folder');
    if (!(await this.#hasFolder(resultsFolder))) throw folderMissing();
    if (this.#cutOff.has(runId)) throw new Error('The run was cut off');
    const moving = this.#moving.get(runId) ?? new Set();
    this.#moving.set(runId, moving);
    const move = this.#move(result, source, target);
    moving.add(move);
    try {
      await move;
    } catch (error) {
      const mayBeGone = ['ENOENT', 'name-refused'].includes(errorCode(error) ?? '');
      throw mayBeGone && !(await this.#hasFolder(resultsFolder)) ? folderMissing() : error;
    } finally {
      moving.delete(move);
    }
  }

  /** What the given runs finished before their page was lost. Deletes old notes of other runs. */
  async documentsDone(runIds: readonly string[]): Promise<Record<string, readonly ResultSource[]>> {
    const runs = await Promise.all(runIds.map(async (id) => ({ id, ...(await this.#settle(id)) })));
    // After a backup, the runs may have gone on, and what they had saved in part may be whole by now.
    if (!this.settings.mayBeOutdated) await this.takeBack(runs.flatMap(({ left }) => left));
    for (const name of await this.#leftBehind) if (![LEFT, ...runIds].includes(name)) await this.forget(name);
    return Object.fromEntries(runs.map(({ id, done }) => [id, done]));
  }

  /** Removes results of documents that run again. Those on a missing drive go with a later call. */
  takeBack(results: readonly Line[] = []): Promise<void> {
    return this.#inTurn(async () => {
      const left = [...(await this.#setsOf(LEFT)).flat(), ...results];
      if (left.length > 0) await this.forget(LEFT);
      await Promise.all(
        left.map(async (one) => {
          const isInReach = await inTime(isFolder(this.looks, dirname(one.path)), PATIENCE_MS).catch(() => false);
          if (isInReach) await this.#remove(one);
          else this.#note(LEFT, one);
        }),
      );
    });
  }

  /** Called once History contains the end of the run. */
  async forget(runId: string): Promise<void> {
    const open = this.#files.get(runId);
    this.#files.delete(runId);
    if (open) closeSync(open.file);
    this.#moving.delete(runId);
    await rm(join(this.#notes, runId), { force: true }).catch(() => undefined);
  }

  /** False also when nobody can tell: then nothing can be saved there either. */
  #hasFolder = (folder: string): Promise<boolean> => isFolder(this.looks, folder).catch(() => false);

  async #move({ runId, set, completes, resultsFolder }: RunResult, source: string, path: string): Promise<void> {
    const unfinished = nameForUnfinished();
    const beforeNaming = async (copy: string): Promise<void> =>
      this.#note(runId, { set, path, state: 'naming', file: await stateOf(looksFromHere, copy) });
    this.#note(runId, { set, path, state: 'saving', unfinished, ...(completes && { completes }) });
    try {
      await moveNew(this.guard, source, path, { within: resultsFolder, unfinished, beforeNaming });
    } catch (error) {
      this.#note(runId, { set, path, state: OTHER_NAME.includes(errorCode(error)) ? 'taken' : 'failed' });
      throw error;
    }
    this.#note(runId, { set, path, state: 'saved' });
  }

  #note(runId: string, text: Line): void {
    try {
      const notes = this.#open(runId);
      notes.end += writeSync(notes.file, `${JSON.stringify(text)}\n`, notes.end);
    } catch (error) {
      // The result is saved even when its note can't be written.
      logger.warn('Failed to note a result', { error: redactedMessage(error) });
    }
  }

  #open(runId: string): Notes {
    const open = this.#files.get(runId);
    if (open !== undefined) return open;
    mkdirSync(this.#notes, { recursive: true });
    const notes = { file: openSync(join(this.#notes, runId), 'w', 0o600), end: 0 };
    this.#files.set(runId, notes);
    return notes;
  }

  /** Answers what the run has completed, and the results of documents that it has completed in part. */
  async #settle(runId: string): Promise<{ done: readonly ResultSource[]; left: readonly Line[] }> {
    this.#cutOff.add(runId);
    await inTime(Promise.allSettled([...(this.#moving.get(runId) ?? [])]), PATIENCE_MS).catch(() => undefined);
    const done: ResultSource[] = [];
    const left: Line[] = [];
    for (const results of await this.#setsOf(runId)) {
      const there = await Promise.all(
        results.map(async (one) => one.state === 'saved' || (await this.#stateOf(one.path)) === one.file),
      );
      const last = results.find(({ completes }) => completes);
      if (last?.completes && !there.includes(false)) {
        done.push(...last.completes);
        if (last.state !== 'saved') await this.#removeCopy(last);
      } else left.push(...results);
    }
    return { done, left };
  }

  async #setsOf(notes: string): Promise<Line[][]> {
    return setsIn(await readFile(join(this.#notes, notes), 'utf8').catch(() => ''));
  }

  async #remove(result: Line): Promise<void> {
    await this.#removeCopy(result);
    const found = await this.#stateOf(result.path);
    // On disks without hard links, an empty file holds the name until the copy takes it.
    const holdsName = result.state === 'naming' && found.startsWith('0 ');
    if (holdsName || found === result.file) await this.#unlink(result.path);
  }

  async #removeCopy({ path, unfinished }: Line): Promise<void> {
    if (unfinished) await this.#unlink(join(dirname(path), unfinished));
  }

  async #unlink(path: string): Promise<void> {
    if (await this.guard.allowsEntry(path).catch(() => false))
      await withEntry(this.guard, path, unlink, path).catch(() => undefined);
  }

  #stateOf(path: string): Promise<string> {
    return inTime(stateOf(this.looks, path), PATIENCE_MS).catch(() => '');
  }
}

const stateOf = async (looks: Pick<Looks, 'fileStates'>, path: string): Promise<string> =>
  (await looks.fileStates(dirname(path), [basename(path)]))[0] ?? '';

const folderMissing = (): RequestError =>
  new RequestError('results-folder-missing', 'The results folder is no longer there');

/** The last note about each result, in sets. Lines that were cut off are ignored. */
function setsIn(text: string): Line[][] {
  const sets = new Map<number, Map<string, Line>>();
  for (const written of text.split('\n')) {
    const note = readJson(written, line);
    if (!note) continue;
    const set = sets.get(note.set) ?? new Map<string, Line>();
    sets.set(note.set, set);
    // The name wasn't to be had; the run then saves the result under a new one.
    if (note.state === 'taken') set.delete(note.path);
    else set.set(note.path, { ...set.get(note.path), ...note });
  }
  return [...sets.values()].map((set) => [...set.values()]);
}
