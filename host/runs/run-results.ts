import { closeSync, fstatSync, mkdirSync, openSync, writeSync } from 'node:fs';
import { readFile, readdir, rm, unlink } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { ResultSource, RunResult } from '@orvend/bridge-contract';
import * as z from 'zod';
import { RequestError, errorCode } from '../tools/error-message';
import { inTime } from '../folder-looks';
import type { Looks } from '../folder-looks';
import { isFolder } from '../files/folder-scan';
import { withEntry } from '../files/held-files';
import { isCopy, markOf } from '../tools/is-copy';
import { logger } from '../tools/logger';
import { isWithin } from '../files/path-guard';
import type { PathGuard } from '../files/path-guard';
import { readJson } from '../tools/read-json';
import { redactedMessage } from '../secrets/redact';
import { moveNew, nameForUnfinished } from '../files/safe-file-moves';

/** The time limit for moves that a crashed page has started, and for checking results on their drive. */
const PATIENCE_MS = 3_000;

export const resultSource = z.union([
  z.string(),
  // Notes of earlier versions have no checksum.
  z.object({ row: z.number(), rowCount: z.number(), file: z.string().catch('') }),
]) satisfies z.ZodType<ResultSource>;

const line = z.object({
  set: z.number(),
  path: z.string(),
  /** "saving" is written before the move, and one of the other states after it. */
  state: z.enum(['saving', 'saved', 'taken', 'failed']),
  size: z.number().catch(0),
  /** What the result is called beside its path while it is copied there. */
  unfinished: z.string().exactOptional(),
  completes: z.array(resultSource).readonly().exactOptional(),
});
type Line = z.output<typeof line>;

/** The first line of the notes. */
const head = z.object({ mark: z.number() });

/** The notes of one run, which go on at `end`; behind it there may be room that was taken ahead. */
interface Notes {
  readonly file: number;
  end: number;
}

/** Failures after which the run saves the result under another name. */
const OTHER_NAME: readonly unknown[] = ['destination-exists', 'name-refused'];

/** What a note takes beside the paths in it; each document gets two. */
const NOTE_BYTES = 210;

/** The results that belong together, by their paths. */
type ResultSet = Map<string, Line>;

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

  constructor(
    dataFolder: string,
    private readonly guard: Pick<PathGuard, 'allows' | 'allowsEntry' | 'covers'>,
    private readonly looks: Pick<Looks, 'entry'>,
  ) {
    this.#notes = join(dataFolder, 'run-results');
    this.#leftBehind = readdir(this.#notes).catch(() => []);
  }

  /**
   * Takes the room for a run's notes, so that a disk that fills up meanwhile can't keep any from being written. Fails
   * when there is no room: if the run were cut off, nobody would know which documents it has done.
   */
  makeRoom(runId: string, documents: readonly string[], resultsFolder: string): void {
    const longest = Buffer.byteLength(JSON.stringify(resultsFolder)) + NOTE_BYTES;
    const bytes = documents.reduce((sum, path) => sum + 3 * Buffer.byteLength(JSON.stringify(path)) + 2 * longest, 0);
    try {
      const notes = this.#open(runId);
      // A disk that is almost full takes a part without a word.
      const written = writeSync(notes.file, Buffer.alloc(bytes, ' '), 0, bytes, notes.end);
      if (written < bytes) throw new RequestError('ENOSPC', 'ENOSPC: No room for the notes of a run');
    } catch (error) {
      void this.forget(runId);
      throw error;
    }
  }

  /** Never replaces a file or creates the results folder: when it is missing, its drive may have been unplugged. */
  async save(result: RunResult, source: string, size: number, target: string): Promise<void> {
    const { runId, resultsFolder } = result;
    if (!isWithin(dirname(target), resultsFolder)) throw new Error('The result lies outside its folder');
    if (!(await isFolder(this.looks, resultsFolder))) throw folderMissing();
    if (this.#cutOff.has(runId)) throw new Error('The run was cut off');
    const moving = this.#moving.get(runId) ?? new Set();
    this.#moving.set(runId, moving);
    const move = this.#move(result, source, size, target);
    moving.add(move);
    try {
      await move;
    } catch (error) {
      const mayBeGone = ['ENOENT', 'name-refused'].includes(errorCode(error) ?? '');
      throw mayBeGone && !(await isFolder(this.looks, resultsFolder)) ? folderMissing() : error;
    } finally {
      moving.delete(move);
    }
  }

  /** What the given runs finished before their page was lost. Deletes old notes of other runs. */
  async documentsDone(runIds: readonly string[]): Promise<Record<string, ResultSource[]>> {
    const done = await Promise.all(runIds.map(async (id) => [id, await this.#documentsOf(id)] as const));
    for (const name of await this.#leftBehind) if (!runIds.includes(name)) await this.forget(name);
    return Object.fromEntries(done);
  }

  /** Called once History contains the end of the run. */
  async forget(runId: string): Promise<void> {
    this.#close(runId);
    this.#moving.delete(runId);
    await rm(join(this.#notes, runId), { force: true }).catch(() => undefined);
  }

  async #move({ runId, set, completes, resultsFolder }: RunResult, source: string, size: number, target: string) {
    const unfinished = nameForUnfinished();
    const about = { set, path: target, size, unfinished, ...(completes && { completes }) };
    this.#note(runId, { ...about, state: 'saving' });
    try {
      await moveNew(this.guard, source, target, { within: resultsFolder, unfinished });
    } catch (error) {
      this.#note(runId, { ...about, state: OTHER_NAME.includes(errorCode(error)) ? 'taken' : 'failed' });
      throw error;
    }
    this.#note(runId, { set, path: target, size, state: 'saved' });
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
    const file = openSync(join(this.#notes, runId), 'w', 0o600);
    const notes = { file, end: 0 };
    this.#files.set(runId, notes);
    notes.end = writeSync(file, `${JSON.stringify({ mark: markOf(fstatSync(file)) })}\n`);
    return notes;
  }

  #close(runId: string): void {
    const open = this.#files.get(runId);
    this.#files.delete(runId);
    if (open) closeSync(open.file);
  }

  async #documentsOf(runId: string): Promise<ResultSource[]> {
    this.#cutOff.add(runId);
    await inTime(Promise.allSettled([...(this.#moving.get(runId) ?? [])]), PATIENCE_MS).catch(() => undefined);
    const notes = join(this.#notes, runId);
    const text = await readFile(notes, 'utf8').catch(() => '');
    // The run may have gone on after the backup, and its results be whole by now.
    const mayRemove = !(await isCopy(notes, readJson(text.split('\n', 1)[0] ?? '', head)?.mark));
    const done = await Promise.all([...setsIn(text)].map((set) => this.#settle(set, mayRemove)));
    return done.flat();
  }

  /** Answers what a set of results completes. If results are missing, those already saved are removed. */
  async #settle(set: ResultSet, mayRemove: boolean): Promise<readonly ResultSource[]> {
    const results = [...set.values()];
    if (mayRemove) for (const one of results) if (one.state === 'saving') await this.#removeUnfinished(one);
    const there = await Promise.all(results.map(async (one) => one.state === 'saved' || this.#isSaved(one)));
    const last = results.find(({ completes }) => completes);
    if (last?.completes && !there.includes(false)) return last.completes;
    // After a failure, the run itself has removed the results saved before.
    if (!mayRemove || results.some(({ state }) => state === 'failed')) return [];
    for (const one of results) if (await this.#isSaved(one)) await this.#remove(one.path);
    return [];
  }

  async #removeUnfinished({ path, size, unfinished }: Line): Promise<void> {
    if (!unfinished) return;
    const left = join(dirname(path), basename(unfinished));
    // On disks without hard links, an empty file holds the name until the whole one takes it.
    const holdsName = (await this.#isSaved({ path: left, size })) && (await this.#isSaved({ path, size: 0 }));
    for (const file of [left, ...(holdsName ? [path] : [])]) await this.#remove(file);
  }

  async #remove(path: string): Promise<void> {
    if (await this.guard.allowsEntry(path)) await withEntry(this.guard, path, unlink, path).catch(() => undefined);
  }

  #isSaved({ path, size }: Pick<Line, 'path' | 'size'>): Promise<boolean> {
    return inTime(this.looks.entry(path), PATIENCE_MS).then(
      (found) => found?.kind === 'file' && found.size === size,
      () => false,
    );
  }
}

const folderMissing = (): RequestError =>
  new RequestError('results-folder-missing', 'The results folder is no longer there');

/** The last note about each result, in sets. Lines that were cut off are ignored. */
function setsIn(text: string): Iterable<ResultSet> {
  const sets = new Map<number, ResultSet>();
  for (const written of text.split('\n')) {
    const note = readJson(written, line);
    if (!note) continue;
    const set = sets.get(note.set) ?? new Map<string, Line>();
    sets.set(note.set, set);
    // The name wasn't to be had; the run then saves the result under a new one.
    if (note.state === 'taken') set.delete(note.path);
    else set.set(note.path, { ...set.get(note.path), ...note });
  }
  return sets.values();
}
