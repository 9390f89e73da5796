import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { bundleForTest, hostWorkers } from '../scripts/bundle.mjs';

/** Hands out a program of `programs/`, made as the application is, and takes it away again. */
export async function withProgram<T>(name: string, use: (program: string) => Promise<T>): Promise<T> {
  const { folder, remove } = await bundleForTest([`e2e/programs/${name}.ts`, ...hostWorkers()]);
  try {
    return await use(join(folder, `${name}.js`));
  } finally {
    remove();
  }
}

/** The next message of a process, which must come before its end. */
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
