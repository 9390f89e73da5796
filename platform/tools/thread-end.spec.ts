/*
 * Runs the program that ends threads in a child process, so that a crash there shows as its exit
 * code or signal.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { expect, it } from 'vitest';
import { bundleForTest } from '../../scripts/bundle.mjs';

it('ends threads that unpack data, and nothing else', async () => {
  const { folder, remove } = await bundleForTest(['platform/tools/testing/end-threads.ts']);
  try {
    expect(await once(fork(`${folder}/end-threads.js`), 'exit')).toEqual([0, null]);
  } finally {
    remove();
  }
});
