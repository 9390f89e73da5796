import { readFileSync, readdirSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';

/** Long enough for a window that saves, and for a sign-in that is being renewed. */
const END_LIMIT_MS = 30_000;

/**
 * Also checks the process's state: an ended one keeps its id until its parent notices, in a container perhaps for ever.
 * @param {number} pid
 */
export function isRunning(pid) {
  try {
    return !/\) [ZX] /.test(readFileSync(`/proc/${pid}/stat`, 'utf8'));
  } catch {
    return false;
  }
}

/**
 * Asks every process that runs this script to end, and waits for it.
 * @param {string} script its full path
 * @returns {Promise<number[]>} the processes that go on all the same
 */
export async function endProcessesOf(script) {
  const processes = processesOf(script);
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
  return readdirSync('/proc')
    .map(Number)
    .filter((pid) => pid > 0 && commandLine(pid).includes(script));
}

/** @param {number} pid */
function commandLine(pid) {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8').split('\0');
  } catch {
    return []; // it has just ended
  }
}
