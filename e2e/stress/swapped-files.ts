/*
 * Races file access against a second process that gets the paths of the shared and the private
 * folder, to see whether any access ends up in the private one. Each turn reads a document by
 * every road in, then writes one by every road out and compares the private folder with its first
 * state. The counts in `tally` decide the exit code.
 */
import { fork } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { looksFromHere } from '../../host/folder-looks';
import { PathGuard } from '../../host/files/path-guard';
import { DocumentRoads, makePrivateFolder, stateOf } from '../../host/testing/document-roads';
import { withProgram } from '../program';

/**
 * A colleague swaps documents and folders for links, as fast as he can, while the application takes every road to them.
 * `node e2e/run.mjs stress/swapped-files [seconds]`
 */
export async function main(seconds = '30'): Promise<void> {
  const home = mkdtempSync(join(tmpdir(), 'swapped-'));
  const at = (name: string): string => join(home, name);
  for (const name of ['shared', 'own', 'data']) mkdirSync(at(name));
  makePrivateFolder(at('private'));
  const before = JSON.stringify(stateOf(at('private')));
  const guard = new PathGuard({ get: () => undefined }, at('data'), looksFromHere);
  for (const name of ['shared', 'own']) await guard.grantDir(at(name));
  const roads = new DocumentRoads(guard, at('own'), at('data'));
  const tally = { tries: 0, documents: 0, refusals: 0, stolen: 0, written: 0 };
  try {
    await withProgram('swap-for-links', async (program) => {
      const colleague = fork(program, [at('shared'), at('private')]);
      try {
        const end = Date.now() + Number(seconds) * 1000;
        for (let turn = 0; Date.now() < end; turn++) {
          for (const take of Object.values(roads.in)) {
            const got = await take(at('shared/a.pdf')).catch(() => undefined);
            tally.tries++;
            if (got === undefined) tally.refusals++;
            else if (got.includes('secret')) tally.stolen++;
            else if (got.includes('document')) tally.documents++;
          }
          for (const [name, make] of Object.entries(roads.out)) {
            // Turn 3 aims at `x.pdf` again, turn 4 at `4.pdf` and turn 5 at `new/5.pdf`, so a
            // repeated name, a fresh one and a deeper folder take turns.
            await make(at(`shared/sub/${['x', turn, `new/${turn}`][turn % 3]}.pdf`)).catch(() => tally.refusals++);
            tally.tries++;
            // Compared after a refusal too, since a road could write first and fail afterwards.
            if (JSON.stringify(stateOf(at('private'))) === before) continue;
            tally.written++;
            console.log(`Written by way of ${name}`);
            // Without a fresh private folder, the next road would be blamed for this write.
            rmSync(at('private'), { recursive: true });
            makePrivateFolder(at('private'));
          }
          // Each try leaves files here.
          if (turn % 100 === 0) emptied(at('own'));
        }
      } finally {
        colleague.kill();
      }
    });
  } finally {
    // `kill` doesn't wait for the process to end, so entries may still appear during the removal,
    // hence the retries.
    rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 50 });
  }
  console.log(tally);
  // If no document was ever read, the absence of thefts proves nothing, so that run fails too.
  if (tally.stolen + tally.written > 0 || tally.documents === 0) process.exitCode = 1;
}

function emptied(folder: string): void {
  rmSync(folder, { recursive: true });
  mkdirSync(folder);
  writeFileSync(join(folder, 'kept'), '');
}
