import { fork } from 'node:child_process';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { messageOf, withProgram } from '../program';

/**
 * Scans, lists and watches a very large folder, and checks the number of files that are found. Returns the longest
 * delay of other requests for each of these steps, in milliseconds.
 */
export async function measureLargeFolder(count: number): Promise<Record<string, number>> {
  const home = await mkdtemp(join(tmpdir(), 'large-folder-'));
  const folder = join(home, 'in');
  try {
    await mkdir(folder);
    const names = Array.from({ length: count }, (_, index) => `document ${index}.${index % 5 === 0 ? 'txt' : 'pdf'}`);
    for (let start = 0; start < count; start += 500) {
      await Promise.all(names.slice(start, start + 500).map((name) => writeFile(join(folder, name), '%%EOF')));
    }
    const documents = names.filter((name) => name.endsWith('.pdf')).length;
    const measure = (program: string) => messageOf(fork(program, [home, folder, String(count), String(documents)]));
    return (await withProgram('use-large-folder', measure)) as Record<string, number>;
  } finally {
    await rm(home, { recursive: true, force: true });
  }
}

/** `node e2e/run.mjs stress/large-folder [files]` */
export async function main(files = '50000'): Promise<void> {
  console.log(`${files} files; others waited at most, in ms:`, await measureLargeFolder(Number(files)));
}
