// Swaps a document and a folder for links to private ones and back, without a pause.
import { mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const [shared = '', secret = ''] = process.argv.slice(2);
const at = (name: string): string => join(shared, name);

for (;;) {
  swap(() => {
    writeFileSync(at('.spare'), 'document');
    renameSync(at('.spare'), at('a.pdf'));
  });
  swap(() => {
    rmSync(at('sub'), { recursive: true, force: true });
    mkdirSync(at('sub'));
    writeFileSync(at('sub/x.pdf'), 'x');
  });
  swap(() => {
    symlinkSync(join(secret, 'secret.txt'), at('.spare'));
    renameSync(at('.spare'), at('a.pdf'));
  });
  swap(() => {
    rmSync(at('sub'), { recursive: true, force: true });
    symlinkSync(secret, at('sub'));
  });
}

/** Fails now and then, since the application works in the same folder. */
function swap(action: () => void): void {
  try {
    action();
  } catch {
    rmSync(at('.spare'), { force: true });
  }
  // A random pause, so that the swap hits every moment between a look and an opening.
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, Math.random() * 2);
}
