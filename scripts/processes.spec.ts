/*
 * Runs two copies of a small script that saves a file when asked to end, and ends them one after
 * the other by path. This shows that endProcessesOf waits for the saving and spares processes of
 * another script.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { endProcessesOf, processesOf } from './processes.mjs';

const folder = mkdtempSync(join(tmpdir(), 'processes-'));
afterAll(() => rmSync(folder, { recursive: true }));

it('ends what runs a script, and waits until it has saved', async () => {
  const script = join(folder, 'main.js');
  // Saving starts 300 ms after the signal, so a call that returned at once would find no saved
  // file.
  writeFileSync(
    script,
    `process.on('SIGTERM', () => setTimeout(() => {
      require('node:fs').writeFileSync(process.argv[2], 'saved');
      process.exit();
    }, 300));
    setInterval(() => {}, 1000);
    console.log('ready');`,
  );
  writeFileSync(join(folder, 'other.js'), readFileSync(script));
  const start = async (name: string): Promise<number> => {
    const child = spawn(process.execPath, [join(folder, name), join(folder, `${name}.saved`)]);
    // The script prints after it has set its handler; a signal before that would end it unsaved.
    await once(child.stdout, 'data');
    return child.pid!;
  };
  await start('main.js');
  const other = await start('other.js');
  expect(await endProcessesOf(script)).toEqual([]);
  expect(readFileSync(join(folder, 'main.js.saved'), 'utf8')).toBe('saved');
  expect([processesOf(script), processesOf(join(folder, 'other.js'))]).toEqual([[], [other]]);
  await endProcessesOf(join(folder, 'other.js'));
});
