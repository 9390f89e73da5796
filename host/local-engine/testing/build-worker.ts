import { writeFileSync } from 'node:fs';
import { bundleForTest } from '../../../scripts/bundle.mjs';

/** The worker as the application's build makes it, with the scripted library beside it. */
export async function buildWorker(): Promise<{ folder: string; remove: () => void }> {
  const worker = await bundleForTest({
    'local-engine.worker': 'host/local-engine/local-engine.worker.ts',
    'paxlin.es': 'host/local-engine/testing/scripted-library.ts',
  });
  writeFileSync(`${worker.folder}/paxlin_engine.wasm`, '');
  return worker;
}
