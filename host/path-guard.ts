import { readFileSync } from 'node:fs';
import nodePath, { isAbsolute, join, resolve, sep } from 'node:path';
import { oneAfterAnother } from '@orvend/platform-tools';
import * as z from 'zod';
import { writeFileAtomicAsync } from './atomic-file';
import { inTime } from './folder-looks';
import type { Looks, Place } from './folder-looks';
import { logger } from './logger';
import { privateFolder, tempFolder } from './private-folder';
import { readJson } from './read-json';
import { redactedMessage } from './redact';
import { foldersNamedBy } from './settings-folders';
import type { FolderSettings } from './settings-folders';

const texts = z
  .array(z.unknown())
  .catch([])
  .transform((entries) => entries.filter((entry) => typeof entry === 'string'));
/** For the folders that the settings name. */
const ROOT_PATIENCE_MS = 3_000;
const GRANTS = z.object({ files: texts, dirs: texts });

/**
 * Says which paths the page may name: what the person picked, what the settings name, and temporary files. A path on a
 * drive that doesn't answer is refused.
 */
export class PathGuard {
  readonly #grantsFile: string;
  readonly #files = new Set<string>();
  readonly #folders = new Set<string>();
  /** Folders by the names that they were opened by. */
  readonly #names = new Set<string>();
  #tempFolder = tempFolder();
  /** Where it lies, once somebody has asked. */
  #tempRoot: string | null = null;
  readonly #inTurn = oneAfterAnother();

  constructor(
    /** The folders that they name are open for as long as they do. */
    private readonly settings: FolderSettings,
    dataFolder: string,
    private readonly looks: Pick<Looks, 'place'>,
  ) {
    this.#grantsFile = join(dataFolder, 'path-grants.json');
    this.#load();
  }

  /** Never fails, and takes paths that don't exist yet. `alsoIn` is open for this question alone. */
  async allows(path: unknown, ...alsoIn: string[]): Promise<boolean> {
    return this.#coversAll(
      (await this.#placesOf(path)).map(({ target }) => target),
      alsoIn,
    );
  }

  /** For what moves or removes a file: of a link it takes the link itself, so that must lie in an open place as well. */
  async allowsEntry(path: unknown): Promise<boolean> {
    return this.#coversAll((await this.#placesOf(path)).flatMap(({ own, target }) => [own, target]));
  }

  /** Whether a folder was opened by this very name, which is known without a look at the disk. */
  knows(folder: string): boolean {
    return this.#names.has(resolve(folder)) || this.#folders.has(resolve(folder));
  }

  /** Strictly inside the folder of temporary files, and no link to there. */
  async isTempSubdir(path: unknown): Promise<boolean> {
    const root = await this.#knownTempRoot();
    const places = (await this.#placesOf(path)).flatMap(({ own, target }) => [own, target]);
    if (root === null || places.length === 0) return false;
    return places.every((place) => isWithin(place, root) && !isWithin(root, place));
  }

  /** Makes it when it is missing: systems clear their temporary files. */
  openTempRoot(): Promise<string> {
    // Where the name is taken, all who ask at once must get the same other one.
    return this.#inTurn(async () => {
      const folder = await privateFolder(this.#tempFolder);
      if (folder !== this.#tempFolder) this.#tempRoot = null;
      this.#tempFolder = folder;
      this.#tempRoot ??= (await this.looks.place(folder)).own;
      return this.#tempRoot;
    });
  }

  /** Several at once cost one write. */
  grantFile(...paths: string[]): Promise<void> {
    return this.#grant(this.#files, paths);
  }

  async grantDir(path: string): Promise<void> {
    if (path) this.#names.add(resolve(path));
    await this.#grant(this.#folders, [path]);
  }

  /** Null when it can't be made: what stands at its place then may be anybody's. */
  #knownTempRoot = async (): Promise<string | null> => this.#tempRoot ?? this.openTempRoot().catch(() => null);

  async #placesOf(path: unknown): Promise<Place[]> {
    if (typeof path !== 'string' || path === '') return [];
    // Two places for `link/../x`: some callers shorten it as text, others let the system follow the link first.
    const asWritten = isAbsolute(path) ? path : process.cwd() + sep + path;
    const paths = path.includes('..') ? [resolve(path), asWritten] : [resolve(path)];
    try {
      return await Promise.all(paths.map(this.looks.place));
    } catch (error) {
      logger.warn('A path was refused, since nobody could look at it', { error: redactedMessage(error) });
      return [];
    }
  }

  async #coversAll(places: readonly string[], alsoIn: readonly string[] = []): Promise<boolean> {
    const covered = await Promise.all(places.map((place) => this.#covers(place, alsoIn)));
    return covered.length > 0 && !covered.includes(false);
  }

  async #covers(place: string, alsoIn: readonly string[]): Promise<boolean> {
    const isIn = (root: string | null): boolean => root !== null && isWithin(place, root);
    // Most questions are about temporary files, and the settings may name hundreds of folders.
    if (isIn(await this.#knownTempRoot()) || this.#files.has(place) || [...this.#folders].some(isIn)) return true;
    const named = [...new Set([...foldersNamedBy(this.settings), ...alsoIn])].map((path) => resolve(path));
    if (named.some(isIn)) return true;
    // Only a folder that is named by way of a link is left. One whose drive is silent can't hold what was just found.
    const real = named.map(async (path) => {
      const { target } = await inTime(this.looks.place(path), ROOT_PATIENCE_MS);
      if (!isIn(target)) throw new Error('It lies elsewhere');
    });
    return Promise.any(real).then(
      () => true,
      () => false,
    );
  }

  async #grant(granted: Set<string>, paths: readonly string[]): Promise<void> {
    const tempRoot = await this.#knownTempRoot();
    const places = await Promise.all(
      paths
        .filter((path) => path !== '')
        .map((path) =>
          this.looks.place(resolve(path)).then(
            ({ target }) => target,
            () => resolve(path),
          ),
        ),
    );
    // Temporary files are allowed anyway, and the list would grow with every run.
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

  /** Missing or damaged: whatever was picked has to be picked again. */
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

/** Compares places, not texts: `/a/bc` doesn't lie in `/a/b`. */
export function isWithin(
  place: string,
  root: string,
  rules: Pick<typeof nodePath, 'relative' | 'isAbsolute'> = nodePath,
): boolean {
  const way = rules.relative(root, place);
  return way === '' || (!way.startsWith('..') && !rules.isAbsolute(way));
}
