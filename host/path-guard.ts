import { lstatSync, readFileSync, readlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import nodePath, { dirname, isAbsolute, join, parse, resolve, sep } from 'node:path';
import { writeFileAtomic } from './atomic-file';
import { logger } from './logger';
import { redactedMessage } from './redact';
import { isFilledText, isRecord, isText } from './shapes';

/** The settings that name folders; a folder counts while it stands there. */
interface FolderSettings {
  get(key: 'sourceFolder' | 'destFolder' | 'savedWorkflows'): unknown;
}

/** More than any system follows for one path. */
const MAX_LINKS = 64;
const SEPARATOR = sep === '/' ? '/' : /[\\/]/;

/** Says which paths the page may name: what the person picked, what the settings name, and temporary files. */
export class PathGuard {
  readonly #grantsFile: string;
  readonly #files = new Set<string>();
  readonly #folders = new Set<string>();

  constructor(
    private readonly settings: FolderSettings,
    dataFolder: string,
  ) {
    this.#grantsFile = join(dataFolder, 'path-grants.json');
    this.#load();
  }

  /** Answers at once, never throws, and takes paths that don't exist yet. */
  allows(path: unknown): boolean {
    return isFilledText(path) && placesOf(path).every((place) => this.#covers(place));
  }

  /** Strictly inside the folder of temporary files. */
  isTempSubdir(path: unknown): boolean {
    if (!isFilledText(path)) return false;
    const root = this.tempRoot();
    return placesOf(path).every((place) => isWithin(place, root) && !isWithin(root, place));
  }

  tempRoot(): string {
    return safeResolve(join(tmpdir(), 'ostrel-orvend'));
  }

  /** Several at once cost one write. */
  grantFile(...paths: string[]): void {
    this.#grant(this.#files, paths);
  }

  grantDir(path: string): void {
    this.#grant(this.#folders, [path]);
  }

  #covers(place: string): boolean {
    // Looked at one by one, since an offline network folder blocks; most paths are found before the settings' folders.
    for (const root of this.#roots()) if (isWithin(place, root)) return true;
    return this.#files.has(place);
  }

  *#roots(): Generator<string> {
    yield this.tempRoot();
    yield* this.#folders;
    for (const folder of new Set(this.#settingsFolders())) if (isFilledText(folder)) yield safeResolve(resolve(folder));
  }

  #settingsFolders(): unknown[] {
    const workflows = this.settings.get('savedWorkflows');
    return [
      this.settings.get('sourceFolder'),
      this.settings.get('destFolder'),
      ...(Array.isArray(workflows) ? workflows : []).flatMap((entry: unknown) =>
        isRecord(entry) ? [entry['sourceFolder'], entry['destFolder']] : [],
      ),
    ];
  }

  #grant(granted: Set<string>, paths: readonly string[]): void {
    const tempRoot = this.tempRoot();
    const added = paths
      .filter(isFilledText)
      .map((path) => safeResolve(resolve(path)))
      // Temporary files are allowed anyway, and the list would grow with every run.
      .filter((place) => !granted.has(place) && !isWithin(place, tempRoot));
    if (added.length === 0) return;
    for (const place of added) granted.add(place);
    try {
      const grants = { files: [...this.#files], dirs: [...this.#folders] };
      writeFileAtomic(this.#grantsFile, JSON.stringify(grants, null, 2), { backup: false });
    } catch (error) {
      logger.warn('Failed to persist path grants', { error: redactedMessage(error) });
    }
  }

  #load(): void {
    let grants: unknown;
    try {
      grants = JSON.parse(readFileSync(this.#grantsFile, 'utf8'));
    } catch {
      // Missing or damaged: whatever was picked has to be picked again.
      return;
    }
    const { files, dirs } = isRecord(grants) ? grants : {};
    for (const file of Array.isArray(files) ? files.filter(isText) : []) this.#files.add(file);
    for (const folder of Array.isArray(dirs) ? dirs.filter(isText) : []) this.#folders.add(folder);
  }
}

/** Whether a path leads to a folder or to anything in it, by the same rules as the guard's. */
export function leadsInto(path: string, folder: string): boolean {
  const root = safeResolve(resolve(folder));
  return placesOf(path).every((place) => isWithin(place, root));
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

/** Two places for `link/../x`: some callers shorten it as text, others let the system follow the link first. */
function placesOf(path: string): string[] {
  const shortened = safeResolve(resolve(path));
  if (!path.includes('..')) return [shortened];
  return [shortened, safeResolve(isAbsolute(path) ? path : process.cwd() + sep + path)];
}

/** Where the system would end up, whether or not something stands there; a link with a missing target counts too. */
function safeResolve(path: string): string {
  let place = parse(path).root;
  let links = 0;
  const ahead = namesOf(path);
  for (let name = ahead.pop(); name !== undefined; name = ahead.pop()) {
    if (name === '..') place = dirname(place);
    if (name === '..' || name === '.' || name === '') continue;
    const next = join(place, name);
    const target = linkTarget(next);
    if (target === null) {
      place = next;
      continue;
    }
    // Links in a circle lead nowhere, so the path as it is written does no harm.
    if (++links > MAX_LINKS) return resolve(path);
    if (isAbsolute(target)) place = parse(target).root;
    ahead.push(...namesOf(target));
  }
  return place;
}

/** The parts of a path below its root, last one first. */
const namesOf = (path: string): string[] => path.slice(parse(path).root.length).split(SEPARATOR).reverse();

function linkTarget(path: string): string | null {
  try {
    return lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ? readlinkSync(path) : null;
  } catch {
    // What can't be looked at can't be opened either.
    return null;
  }
}
