import { join } from 'node:path';
import { bundleForTest } from '../../../scripts/bundle.mjs';

/** Builds the process of the document methods, for services that run from their source. */
export async function buildMethodProcess(): Promise<{ entry: string; remove(): Promise<void> }> {
  const documents = 'platform/cloud/documents';
  const entryPoints = [`${documents}/processes/method-process.ts`, `${documents}/conversion/print-office.py`];
  const program = await bundleForTest(entryPoints, { splitting: true });
  const remove = (): Promise<void> => {
    program.remove();
    return Promise.resolve();
  };
  return { entry: join(program.folder, 'method-process.js'), remove };
}
