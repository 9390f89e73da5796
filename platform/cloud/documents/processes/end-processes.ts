import { readFile, readdir } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

/** Names the request in the environment of everything that was started for it. */
export const REQUEST_MARK = 'ORVEND_DOCUMENT_REQUEST';

const MAX_ROUNDS = 100;
const ROUND_MS = 20;

interface RunningProcess {
  pid: number;
  session: number;
  isMarked: boolean;
}

/**
 * Ends all that a request has started, `session` being its first process. Office programs and browsers leave that
 * session; the mark finds them, and their own sessions the children that have painted over their environment.
 */
export async function endProcesses(request: string, session: number): Promise<void> {
  // What starts another process at this very moment is found in the next round; a process in a system call may take
  // a moment to end.
  for (let round = 0; round < MAX_ROUNDS; round += 1) {
    const running = (await runningProcesses(request)).filter(({ pid }) => pid !== process.pid);
    const sessions = new Set([session, ...running.filter(({ isMarked }) => isMarked).map((entry) => entry.session)]);
    const left = running.filter((entry) => entry.isMarked || sessions.has(entry.session));
    if (left.length === 0) return;
    for (const { pid } of left) kill(pid);
    await wait(ROUND_MS);
  }
}

async function runningProcesses(request: string): Promise<RunningProcess[]> {
  const mark = `${REQUEST_MARK}=${request}\0`;
  const pids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name));
  const found = await Promise.all(
    pids.map(async (pid) => {
      const [stat, environment] = await Promise.all(
        // Unreadable if the process belongs to another user or has ended.
        ['stat', 'environ'].map((file) => readFile(`/proc/${pid}/${file}`, 'latin1').catch(() => '')),
      );
      // The name before the bracket may hold anything; then come state, parent, group, session.
      const [state, , , session] = (stat ?? '').slice((stat ?? '').lastIndexOf(')') + 2).split(' ');
      const isMarked = (environment ?? '').includes(mark);
      return state && state !== 'Z' ? [{ pid: Number(pid), session: Number(session), isMarked }] : [];
    }),
  );
  return found.flat();
}

function kill(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // It has just ended.
  }
}
