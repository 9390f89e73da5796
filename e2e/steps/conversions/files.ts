import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { localFolder } from '../../../scripts/setup.mjs';

/** A document in a Debian package, which is fetched once and not installed. */
export function debianFile(name: string, document: string): string {
  const folder = packageFolder(name);
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' });
  const found = files.find((file) => basename(file, '.gz') === document);
  if (!found) throw new Error(`Debian's package “${name}” holds no “${document}” in this release.`);
  return join(folder, dirname(found), document);
}

function packageFolder(name: string): string {
  const all = localFolder('debian');
  const folder = join(all, name);
  if (existsSync(folder)) return folder;
  console.log(`Fetching ${name} …`);
  const unfinished = join(all, `${name}.new`);
  rmSync(unfinished, { recursive: true, force: true });
  mkdirSync(unfinished);
  // The package manager's own user may not enter this folder.
  const command = ['download', '-qq', '-o', 'APT::Sandbox::User=root', name];
  execFileSync('apt-get', command, { cwd: unfinished, stdio: ['ignore', 'ignore', 'inherit'] });
  const [archive = ''] = readdirSync(unfinished);
  execFileSync('dpkg', ['-x', archive, '.'], { cwd: unfinished });
  rmSync(join(unfinished, archive));
  renameSync(unfinished, folder);
  return folder;
}

/** Finds a document in capitals or not, and packed or not: Debian's releases differ in that. */
export function readDocument(path: string): Buffer | undefined {
  const folder = dirname(path);
  const wanted = basename(path).toLowerCase();
  const name = readdirSync(folder).find((file) => [wanted, `${wanted}.gz`].includes(file.toLowerCase()));
  if (name === undefined) return undefined;
  const bytes = readFileSync(join(folder, name));
  return name.endsWith('.gz') ? gunzipSync(bytes) : bytes;
}
