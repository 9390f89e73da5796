import { lstatSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { renameWithRetry } from '../../tools/atomic-file';
import { errorMessage } from '../../tools/error-message';
import type { LocalOpOutputFile, LocalOpRequest } from '../protocol';
import { failed } from './executor';
import { outputAt } from './held-places';

/** @param nameHint a name or path whose last part names the output, unless the request does. */
export function resolveOutputPath(
  request: Pick<LocalOpRequest, 'inputPaths' | 'outputDir' | 'outputPath'>,
  nameHint: string,
): string {
  const path = request.outputPath ?? join(request.outputDir, basename(nameHint));
  if (request.inputPaths.some((input) => resolve(input) === resolve(path))) {
    throw failed('Output path must differ from the input paths');
  }
  return path;
}

/** Writes the whole file or none, and never over another one. */
export function writeOutputAtomic(path: string, bytes: Uint8Array): LocalOpOutputFile {
  const output = outputAt(path);
  if (lstatSync(output, { throwIfNoEntry: false })) throw failed(`Output file already exists: ${path}`);
  // Doesn't contain the output's name, which may already have the greatest possible length.
  const temporary = join(dirname(output), `.tmp-${process.pid}-${Date.now()}`);
  try {
    writeFileSync(temporary, bytes);
    renameWithRetry(temporary, output);
  } catch (error) {
    removeQuietly(temporary);
    throw failed(errorMessage(error), { fileError: 'no-room-to-work' });
  }
  return { path, name: basename(path) };
}

function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // The error that led here is reported, and it says more.
  }
}
