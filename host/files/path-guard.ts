import { readFileSync } from 'node:fs';
import nodePath, { isAbsolute, join, resolve, sep } from 'node:path';
import { oneAfterAnother } from '@orvend/platform-tools';
import * as z from 'zod';
import { writeFileAtomicAsync } from '../tools/atomic-file';
import { inTime } from '../folder-looks';
import type { Looks, Place } from '../folder-looks';
import { logger } from '../tools/logger';
import { privateFolder, tempFolder } from '../tools/private-folder';
import { readJson } from '../tools/read-json';
import { redactedMessage } from '../secrets/redact';
import { foldersNamedBy } from './settings-folders';
import type { FolderSettings } from './settings-folders';

const texts = z
  .array(z.unknown())
  .catch([])
  .transform((entries) => entries.filter((entry) => typeof entry === 'string'));
/** The time limit for looking up a folder that the settings name. */
const ROOT_PATIENCE_MS = 3_000;
const GRANTS = z.object({ files: texts, dirs: texts });

/** Says which paths the page may name: what the person picked, what the settings name, and temporary files. */
export class PathGuard {
  readonly #grantsFile: string;
  readonly #files = new Set<string>();
  readonly #folders = new Set<string>();
  /** Opened folders by their original paths, before links were followed. */
  readonly #names = new Set<string>();
  #tempFolder = tempFolder();
  /** The real path of the temporary folder; null until it is needed. */
  #tempRoot: string | null = null;
  readonly #inTurn = oneAfterAnother();

  constructor(
    /** Folders named in the settings are open as long as the settings name them. */
    private readonly settings: FolderSettings,
    dataFolder: string,
    private readonly looks: Pick<Looks, 'place'>,
  ) {
    this.#grantsFile = join(dataFolder, 'path-grants.json');
    this.#load();
  }

  /**
   * Never fails: a path on a drive that doesn't answer is refused. The path needn't exist yet. `alsoIn` names folders that
   * are open for this one question.
   */
  async allows(path: unknown, ...alsoIn: string[]): Promise<boolean> {
    return this.#coversTargets(await this.#knownPlacesOf(path), alsoIn);
  }

  /** Like `allows`, but fails when nobody can tell. */
  async isOpen(path: unknown): Promise<boolean> {
    return this.#coversTargets(await this.#placesOf(path));
  }

  /** Whether a place lies in an open folder. It must be free of links, as the system names a file that is open. */
  async covers(place: string, ...alsoIn: string[]): Promise<boolean> {
    const isIn = (root: string | null): boolean => root !== null && isWithin(place, root);
    // Checked first, since most questions are about temporary files and the settings may name hundreds of folders.
    if (isIn(await this.#knownTempRoot()) || this.#files.has(place) || [...this.#folders].some(isIn)) return true;
    const named = [...new Set([...foldersNamedBy(this.settings), ...alsoIn])].map((path) => resolve(path));
    if (named.some(isIn)) return true;
    // What remains are folders that the settings name by way of a link. Those on silent drives can't hold this path.
    const real = named.map(async (path) => {
      const { target, isLedByOthers } = await inTime(this.looks.place(path), ROOT_PATIENCE_MS);
      if (!isIn(target) || isLedByOthers) throw new Error('It lies elsewhere');
    });
    return Promise.any(real).then(
      () => true,
      () => false,
    );
  }

  /** For moving and removing files: both change a link itself, so the link must lie in an open folder too. */
  async allowsEntry(path: unknown): Promise<boolean> {
    const places = await this.#knownPlacesOf(path);
    return this.#coversAll(places.flatMap(({ own, target }) => [own, target]));
  }

  /** Whether a folder was opened by this very name, which is known without a look at the disk. */
  knows(folder: string): boolean {
    return this.#names.has(resolve(folder)) || this.#folders.has(resolve(folder));
  }

  /** Whether a path lies below the temporary folder; false for that folder itself and for links from outside. */
  async isTempSubdir(path: unknown): Promise<boolean> {
    const root = await this.#knownTempRoot();
    const places = (await this.#knownPlacesOf(path)).flatMap(({ own, target }) => [own, target]);
    if (root === null || places.length === 0) return false;
    return places.every((place) => isWithin(place, root) && !isWithin(root, place));
  }

  /** Creates the temporary folder when it is missing, since systems delete temporary files. */
  openTempRoot(): Promise<string> {
    // When another user has taken the folder's name, all callers at that moment must get the same replacement.
    return this.#inTurn(async () => {
      const folder = await privateFolder(this.#tempFolder);
      if (folder !== this.#tempFolder) this.#tempRoot = null;
      this.#tempFolder = folder;
      this.#tempRoot ??= (await this.looks.place(folder)).own;
      return this.#tempRoot;
    });
  }

  /** Opens several files with a single write. */
  grantFile(...paths: string[]): Promise<void> {
    return this.#grant(this.#files, paths);
  }

  async grantDir(path: string): Promise<void> {
    if (path) this.#names.add(resolve(path));
    await this.#grant(this.#folders, [path]);
  }

  /** Keeps a folder open that is open now, also when the settings no longer name the one around it. */
  async keepDir(path: string): Promise<void> {
    await this.#grant(this.#folders, [path], ({ target }) => this.covers(target));
  }

  /** Opens a folder again that the person once picked, unless somebody else has meanwhile led its name elsewhere. */
  async reopenDir(path: string): Promise<void> {
    await this.#grant(this.#folders, [path], ({ isLedByOthers }) => !isLedByOthers);
  }

  /** Null when the temporary folder can't be created: an existing one may then belong to another user. */
  #knownTempRoot = async (): Promise<string | null> => this.#tempRoot ?? this.openTempRoot().catch(() => null);

  /** None on a drive that doesn't answer. */
  async #knownPlacesOf(path: unknown): Promise<Place[]> {
    try {
      return await this.#placesOf(path);
    } catch (error) {
      logger.warn('A path was refused, since nobody could look at it', { error: redactedMessage(error) });
      return [];
    }
  }

  async #placesOf(path: unknown): Promise<Place[]> {
    if (typeof path !== 'string' || path === '') return [];
    // `link/../x` can lead to two places: some callers shorten the text, while the system follows the link first.
    const asWritten = isAbsolute(path) ? path : process.cwd() + sep + path;
    const paths = path.includes('..') ? [resolve(path), asWritten] : [resolve(path)];
    return Promise.all(paths.map(this.looks.place));
  }

  #coversTargets(places: readonly Place[], alsoIn: readonly string[] = []): Promise<boolean> {
    return this.#coversAll(
      places.map(({ target }) => target),
      alsoIn,
    );
  }

  async #coversAll(places: readonly string[], alsoIn: readonly string[] = []): Promise<boolean> {
    const covered = await Promise.all(places.map((place) => this.covers(place, ...alsoIn)));
    return covered.length > 0 && !covered.includes(false);
  }

  async #grant(
    granted: Set<string>,
    paths: readonly string[],
    isMeant?: (place: Place) => boolean | Promise<boolean>,
  ): Promise<void> {
    const tempRoot = await this.#knownTempRoot();
    const placeOf = async (path: string): Promise<string[]> => {
      const place = await this.looks.place(resolve(path)).catch(() => null);
      if (!place) return isMeant ? [] : [resolve(path)];
      return !isMeant || (await isMeant(place)) ? [place.target] : [];
    };
    const places = (await Promise.all(paths.filter(Boolean).map(placeOf))).flat();
    // Temporary files are allowed anyway, and storing them would make the list longer with every run.
    const added = places.filter((place) => !granted.has(place) && (tempRoot === null || !isWithin(place, tempRoot)));
    if (added.length === 0) return;
    for (const place of added) granted.add(place);
    try {
      const grants = { files: [...this.#files], dirs: [...this.#folders] };
      await writeFileAtomicAsync(this.#grantsFile, JSON.stringify(grants, null, 2), { backup: false });
    } catch (error) {
      logger.warn('Failed to persist path grants', { error: redactedMessage(error) });
    }
  }

  /** Without a readable file, the person has to pick files and folders again. */
  #load(): void {
    let text = '';
    try {
      text = readFileSync(this.#grantsFile, 'utf8');
    } catch {
      return;
    }
    const grants = readJson(text, GRANTS);
    for (const file of grants?.files ?? []) this.#files.add(file);
    for (const folder of grants?.dirs ?? []) this.#folders.add(folder);
  }
}

/** Compares whole names: `/a/bc` doesn't lie in `/a/b`. */
export function isWithin(
  place: string,
  root: string,
  rules: Pick<typeof nodePath, 'relative' | 'isAbsolute' | 'sep'> = nodePath,
): boolean {
  const way = rules.relative(root, place);
  return way !== '..' && !way.startsWith(`..${rules.sep}`) && !rules.isAbsolute(way);
}
