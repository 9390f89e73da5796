import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  accessSync,
  chmodSync,
  constants,
  existsSync,
  mkdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { delimiter, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { endProcessesOf, processesOf } from './processes.mjs';

export const root = fileURLToPath(new URL('..', import.meta.url));

/** A problem that the person can solve; shown without a stack. */
export class SetupError extends Error {}

/** Brings `node_modules` in line with the lock file; does nothing when it is. */
export async function ensurePackages() {
  needNode(process.versions.node);
  needOwnFolders(root);
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  const stamp = join(root, 'node_modules', '.installed-lock');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return;
  await endRunningApplication();
  console.log('Installing packages …');
  // "install" only adds what has changed, "ci" starts from nothing. Neither runs code of the packages, as in .npmrc, nor
  // writes the lock file: each version of npm would write another one, and the next `git pull` refuse to replace it.
  const how = existsSync(join(root, 'node_modules')) ? 'install' : 'ci';
  await persist(() =>
    run('npm', [how, '--no-save', '--ignore-scripts', '--no-fund', '--no-audit', '--loglevel=error']),
  );
  writeFileSync(stamp, wanted);
}

/**
 * The page's compiler needs what Node.js has since 22.12, and in its older line since 20.19.
 * @param {string} version
 */
export function needNode(version) {
  const [major = 0, minor = 0] = version.split('.').map(Number);
  if (major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)) return;
  throw new SetupError(`Node.js 20.19, 22.12 or newer is needed; this is ${version}.`);
}

/**
 * Once it was started with "sudo", what it has made belongs to root, and npm's advice would be to go on as root.
 * @param {string} project
 */
export function needOwnFolders(project) {
  const made = ['', 'node_modules', 'dist', '.angular', '.local'].map((name) => join(project, name));
  for (const folder of made.filter((path) => existsSync(path))) {
    try {
      accessSync(folder, constants.W_OK);
    } catch {
      const { uid } = statSync(folder);
      if (uid !== 0 && uid !== process.getuid?.()) {
        throw new SetupError(`${folder} belongs to somebody else. Start the application from a copy of your own.`);
      }
      const takeBack = `sudo chown -R "$(id -un)" "${project}"`;
      throw new SetupError(
        `You may not write into ${folder}, perhaps since root has started this before. Take it back with:\n\n  ${takeBack}\n`,
      );
    }
  }
}

/**
 * Ends the application that runs from this folder, as its own "Quit" does. Called before its files are replaced, since
 * it reads many of them only when it needs them.
 */
export async function endRunningApplication(reason = 'since its files change') {
  const programs = ['dist/host/main.js', 'dist/cloud/main.js'].map((program) => join(root, program));
  if (programs.flatMap(processesOf).length === 0) return;
  console.log(`Quitting the running application, ${reason} …`);
  for (const program of programs) {
    const [left] = await endProcessesOf(program);
    if (left) throw new SetupError(`It still runs, as process ${left}. End it, then try again.`);
  }
}

/**
 * @typedef {{ name: string, command?: string, file?: string }} SystemPackage a Debian package and what proves it is there
 */

/**
 * Installs all missing packages at once. Those in `optional` aren't needed to go on: when they can't be installed, the
 * person is only told how to do it.
 * @param {SystemPackage[]} packages
 * @param {SystemPackage[]} [optional]
 */
export async function ensureSystemPackages(packages, optional = []) {
  const missing = [...packages, ...optional].filter((entry) => !isPresent(entry));
  if (missing.length === 0) return;
  const problem = await install([...new Set(missing.map((entry) => entry.name))]);
  if (!problem) return;
  if (!packages.every(isPresent)) throw new SetupError(problem);
  console.log(`${problem}\nUntil then, what needs them says so or does without.\n`);
}

/** Without root's rights, the person has to install what is missing. */
export const mayInstall = () => process.getuid?.() === 0;

/**
 * @param {string[]} names
 * @returns {Promise<string | undefined>} what the person can do, when it didn't work
 */
async function install(names) {
  if (!findCommand('apt-get')) {
    return `These programs are missing: ${names.join(', ')}. Install them with your package manager.`;
  }
  const command = ['apt-get', 'install', '-y', '--no-install-recommends', ...names].join(' ');
  const byHand = `Some programs are missing. Install them with:\n\n  sudo apt-get update; sudo ${command}\n`;
  if (!mayInstall()) return byHand;
  console.log(`Installing ${names.join(', ')} …`);
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  // Waits for other installations, such as the updates of a machine that has just been started.
  const patiently = ['-o', 'DPkg::Lock::Timeout=600'];
  try {
    await persist(async () => {
      // It fails for any broken source on the machine, and most need only one that works.
      await run('apt-get', ['update', '-qq'], env).catch(() => undefined);
      await run('apt-get', ['install', '-y', '-qq', ...patiently, '--no-install-recommends', ...names], env);
    });
    return undefined;
  } catch (error) {
    if (!(error instanceof SetupError)) throw error;
    return `${error.message} ${byHand}`;
  }
}

/**
 * Tries again what needs the network, since a registry may refuse for a moment.
 * @param {() => Promise<void>} action
 */
async function persist(action) {
  for (const pauseSeconds of [5, 30]) {
    try {
      return await action();
    } catch (error) {
      if (!(error instanceof SetupError)) throw error;
      console.log(`${error.message} Trying again in ${pauseSeconds} seconds …`);
      await delay(pauseSeconds * 1000);
    }
  }
  await action();
}

/** @param {SystemPackage} entry */
function isPresent(entry) {
  return (!entry.command || findCommand(entry.command) !== null) && (!entry.file || existsSync(entry.file));
}

/** @param {string} name */
export function findCommand(name) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    if (folder && existsSync(join(folder, name))) return join(folder, name);
  }
  return null;
}

/**
 * Runs a program in the project's folder and fails when it does.
 * @param {string} command
 * @param {string[]} args
 * @param {NodeJS.ProcessEnv} [env]
 * @returns {Promise<void>}
 */
export function run(command, args, env = process.env) {
  return new Promise((done, fail) => {
    const child = spawn(command, args, { cwd: root, stdio: ['ignore', 'inherit', 'inherit'], env });
    child.once('error', ({ message }) => fail(new SetupError(`${command} could not be started: ${message}`)));
    child.once('exit', (status) => {
      if (status === 0) done();
      else fail(new SetupError(`${[command, ...args.slice(0, 3)].join(' ')} ended with ${status}.`));
    });
  });
}

/** @param {string} folder below the project's own data folder, which git ignores and nobody else may enter */
export function localFolder(folder) {
  const all = join(root, '.local');
  const path = join(all, folder);
  mkdirSync(path, { recursive: true });
  chmodSync(all, 0o700);
  return path;
}

/**
 * Runs a script's main function; problems that the person can solve are shown as plain text.
 * @param {() => Promise<number | void> | number | void} main
 */
export async function runScript(main) {
  try {
    process.exitCode = (await main()) ?? 0;
  } catch (error) {
    console.error(error instanceof SetupError ? error.message : error);
    process.exitCode = 1;
  }
}
