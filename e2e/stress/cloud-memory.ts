import { fork } from 'node:child_process';
import { mkdtemp, rm, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { messageOf, withProgram } from '../program';
import type { TransferCosts } from '../programs/transfer';

const DOCUMENTS = ['a.pdf', 'b.pdf', 'c.pdf'];

/**
 * Uploads and downloads three large documents at once through the main process, and measures its memory and the delay
 * of other requests.
 */
export async function transferDocuments(megabytes: number): Promise<TransferCosts> {
  const folder = await mkdtemp(join(tmpdir(), 'cloud-memory-'));
  try {
    for (const name of DOCUMENTS) {
      await writeFile(join(folder, name), '');
      await truncate(join(folder, name), megabytes * 1024 * 1024);
    }
    // Client and server run in separate processes, so that only the client is measured.
    return await withProgram('document-store', async (store) => {
      const service = fork(store, [folder]);
      try {
        const services = JSON.stringify(await messageOf(service));
        const client = (program: string) => messageOf(fork(program, [folder, services, ...DOCUMENTS]));
        return (await withProgram('transfer', client)) as TransferCosts;
      } finally {
        service.kill();
      }
    });
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** `node e2e/run.mjs stress/cloud-memory [megabytes of each document]` */
export async function main(megabytes = '100'): Promise<void> {
  const { grownMegabytes, waits } = await transferDocuments(Number(megabytes));
  console.log(`The process grew by ${grownMegabytes.toFixed()} MB.`);
  console.log(`${waits.length} other requests took ${waits.at(-1)?.toFixed()} ms at most.`);
}
