import { spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openStore, readBack } from '../programs/saved-settings';
import { withProgram } from '../program';

/** Long enough for a kill to happen in any phase of writing the file. */
const MAX_SAVING_MS = 60;

type EndSignal = 'SIGKILL' | 'SIGTERM';

/**
 * Repeatedly ends a process that constantly saves settings, and checks that nothing is lost: after SIGKILL everything
 * that was reported as saved, after SIGTERM (a normal quit) everything.
 */
export async function endWhileSaving(
  times: number,
  signal: EndSignal = 'SIGKILL',
): Promise<{ saves: number; restoredFromBackup: number }> {
  const folder = await mkdtemp(join(tmpdir(), 'settings-kill-'));
  try {
    return await withProgram('save-settings', async (program) => {
      const total = { saves: 0, restoredFromBackup: 0 };
      for (let round = 1; round <= times; round++) {
        const acknowledged = await saveUntil(signal, program, folder);
        // Checked before the next save replaces the backup, since it must never be incomplete.
        JSON.parse(await readFile(join(folder, 'settings.json.bak'), 'utf8').catch(() => '{}'));
        const store = await openStore(folder);
        const found = readBack(store);
        for (const [key, value] of acknowledged) {
          if (!(Number(found[key]) >= value)) {
            throw new Error(`Round ${round}: ${key} was saved as ${value} and is ${found[key]} after ${signal}`);
          }
        }
        if (store.loadWarning) total.restoredFromBackup++;
        total.saves = Math.max(...acknowledged.values());
      }
      if ((await readFile(join(folder, 'settings.json'), 'utf8')).includes('password-')) {
        throw new Error('A password stands in the file');
      }
      return total;
    });
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** Returns the last value of each key that the process has reported as saved. */
function saveUntil(signal: EndSignal, program: string, folder: string): Promise<Map<string, number>> {
  return new Promise((resolve, reject) => {
    const child = spawn(process.execPath, [program, folder], { stdio: ['ignore', 'pipe', 'inherit'] });
    let output = '';
    child.stdout.setEncoding('utf8');
    child.stdout.once('data', () => setTimeout(() => child.kill(signal), Math.random() * MAX_SAVING_MS));
    child.stdout.on('data', (text: string) => (output += text));
    child.once('error', reject);
    child.once('close', (code, endedBy) => {
      if (endedBy !== 'SIGKILL' && code !== 0) {
        reject(new Error(`The saving process ended by itself with code ${code}`));
        return;
      }
      const lines = output.split('\n').slice(0, -1);
      resolve(new Map(lines.map((line) => line.split(' ')).map(([key = '', value]) => [key, Number(value)])));
    });
  });
}

/** `node e2e/run.mjs stress/settings-kill [times] [SIGKILL | SIGTERM]` */
export async function main(times = '200', signal?: string): Promise<void> {
  const endSignal = signal === 'SIGTERM' ? 'SIGTERM' : 'SIGKILL';
  const { saves, restoredFromBackup } = await endWhileSaving(Number(times), endSignal);
  console.log(
    `${endSignal} ${times} times within ${saves} saves of each key; nothing lost, ${restoredFromBackup} restored`,
  );
}
