import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { bundleForTest, hostWorkers } from '../scripts/bundle.mjs';

/** Bundles a program from `programs/` like the application, passes its path to `use`, and deletes it afterwards. */
export async function withProgram<T>(name: string, use: (program: string) => Promise<T>): Promise<T> {
  const { folder, remove } = await bundleForTest([`e2e/programs/${name}.ts`, ...hostWorkers()]);
  try {
    return await use(join(folder, `${name}.js`));
  } finally {
    remove();
  }
}

/** Waits for the next message of a process. Rejects if the process ends before. */
export async function messageOf(child: ChildProcess): Promise<unknown> {
  const heard = new AbortController();
  const { signal } = heard;
  const end = once(child, 'close', { signal }).then(([code]) => {
    throw new Error(`The process ended by itself with code ${code}`);
  });
  try {
    const [message] = await Promise.race([once(child, 'message', { signal }), end]);
    return message;
  } finally {
    heard.abort();
  }
}
