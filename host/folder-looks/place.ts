import { isUtf8 } from 'node:buffer';
import { lstat, readlink } from 'node:fs/promises';
import { isAbsolute, parse, resolve, sep } from 'node:path';
import { inTime } from './patience';

/** Where a path leads. */
export interface Place {
  /** The path itself, with the links among its folders followed; its last name may be a link. */
  own: string;
  /** The path after following all links; nothing needs to exist there. */
  target: string;
  /** Whether somebody else has made one of those links, and so can lead the path wherever they like. */
  isLedByOthers: boolean;
}

/** More than any system follows for one path. */
const MAX_LINKS = 64;
const SEPARATOR = sep === '/' ? '/' : /[\\/]/;

/**
 * Follows an absolute path name by name, as the system does; a link with a missing target counts too. On a disk names
 * are bytes that needn't be valid text, so in here each character stands for one byte.
 */
export async function placeOf(path: string): Promise<Place> {
  const start = bytesOf(Buffer.from(path));
  let { root } = parse(start);
  const names: string[] = [];
  let own: string | null = null;
  let links = 0;
  let isLedByOthers = false;
  const ahead = namesOf(start);
  for (let name = ahead.pop(); name !== undefined; name = ahead.pop()) {
    const isEntry = name !== '' && name !== '.' && name !== '..';
    if (isEntry) names.push(name);
    else if (name === '..') names.pop();
    if (ahead.length === 0) own ??= textOf(root, names);

    const link = isEntry ? await linkAt(root + names.join(sep)) : null;
    if (link === null) continue;
    const { target } = link;
    isLedByOthers ||= !link.isTrusted;
    // Links that form a circle lead nowhere, so nothing can be opened by this path.
    if (++links > MAX_LINKS) return { own: resolve(path), target: resolve(path), isLedByOthers };
    names.pop();
    if (isAbsolute(target)) {
      ({ root } = parse(target));
      names.length = 0;
    }
    ahead.push(...namesOf(target));
  }
  const target = textOf(root, names);
  return { own: own ?? target, target, isLedByOthers };
}

const bytesOf = (path: Buffer): string => path.toString('latin1');

/** The names in a path, without its root and in reverse order. */
const namesOf = (path: string): string[] => path.slice(parse(path).root.length).split(SEPARATOR).reverse();

/** A name that is no valid text gets a mark that no real name can have, so that it equals no other. */
const textOf = (root: string, names: readonly string[]): string =>
  Buffer.from(root, 'latin1').toString() +
  names
    .map((name) => {
      const bytes = Buffer.from(name, 'latin1');
      return isUtf8(bytes) ? bytes.toString() : `\0${name}`;
    })
    .join(sep);

interface Link {
  readonly target: string;
  /** Made by this person or by the system's own. */
  readonly isTrusted: boolean;
}

/** Calls without an answer yet: all questions about the same name on a silent drive share one call. */
const asked = new Map<string, Promise<Link | null>>();

function linkAt(path: string): Promise<Link | null> {
  const known = asked.get(path);
  if (known) return known;
  const answer = readLink(path);
  const inGoodTime = inTime(answer);
  asked.set(path, inGoodTime);
  void answer.then(() => asked.delete(path));
  return inGoodTime;
}

async function readLink(path: string): Promise<Link | null> {
  const bytes = Buffer.from(path, 'latin1');
  // Windows knows only names that are text, and accepts very long paths only as text.
  const onDisk = sep === '/' ? bytes : bytes.toString();
  try {
    const found = await lstat(onDisk);
    if (!found.isSymbolicLink()) return null;
    const isTrusted = found.uid === 0 || found.uid === (process.getuid?.() ?? found.uid);
    return { target: bytesOf(await readlink(onDisk, 'buffer')), isTrusted };
  } catch {
    // What can't be looked at can't be opened either.
    return null;
  }
}
