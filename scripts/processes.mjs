import { readFileSync, readdirSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';

/** Long enough for a window that saves, and for a sign-in that is being renewed. */
const END_LIMIT_MS = 30_000;
const REST_MS = 300;
const REST_LIMIT_MS = 60_000;

/**
 * Also checks the process's state: an ended one keeps its id until its parent notices, in a container perhaps for ever.
 * @param {number} pid
 */
export function isRunning(pid) {
  return !['Z', 'X', undefined].includes(statOf(pid)[0]);
}

/**
 * A name that no other process ever gets: numbers start over, also within a day.
 * @param {number} pid
 */
export function processName(pid) {
  return `${pid}-${statOf(pid)[19]}`;
}

/**
 * Waits until a program has done all that it was busy with, however slow the machine is: it sleeps, and has used no
 * processor for a moment.
 * @param {number} pid
 */
export async function untilAtRest(pid) {
  const limit = Date.now() + REST_LIMIT_MS;
  let before = '';
  for (let since = Date.now(); Date.now() < Math.min(since + REST_MS, limit); await delay(20)) {
    const stat = statOf(pid);
    if (stat.length === 0) return;
    const used = `${stat[11]} ${stat[12]}`;
    if (used !== before || stat[0] !== 'S') since = Date.now();
    before = used;
  }
}

/**
 * State, parent and so on, as `proc(5)` lists them behind the command's name, which may hold anything.
 * @param {number} pid
 */
function statOf(pid) {
  try {
    const stat = readFileSync(`/proc/${pid}/stat`, 'utf8');
    return stat.slice(stat.lastIndexOf(')') + 2).split(' ');
  } catch {
    return []; // it has just ended
  }
}

/**
 * Asks every process that runs this script to end, and waits for it.
 * @param {string} script its full path
 * @returns {Promise<number[]>} the processes that go on all the same
 */
export function endProcessesOf(script) {
  return endProcesses(processesOf(script));
}

/** @param {number[]} processes @returns {Promise<number[]>} those that go on all the same */
export async function endProcesses(processes) {
  for (const pid of processes) {
    try {
      process.kill(pid);
    } catch {
      // It has just ended, or belongs to somebody else.
    }
  }
  const limit = Date.now() + END_LIMIT_MS;
  while (processes.some(isRunning) && Date.now() < limit) await delay(50);
  return processes.filter(isRunning);
}

/** @param {string} script */
export function processesOf(script) {
  return processesWhere((parts) => parts.includes(script));
}

/** @param {(commandLine: string[]) => boolean} condition */
export function processesWhere(condition) {
  return readdirSync('/proc')
    .map(Number)
    .filter((pid) => pid > 0 && condition(commandLine(pid)));
}

/** @param {number} pid */
function commandLine(pid) {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0');
  } catch {
    return []; // it has just ended
  }
}
