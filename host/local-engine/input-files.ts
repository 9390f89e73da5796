import { stat } from 'node:fs/promises';
import { errorMessage } from '../error-message';
import { readFailure } from '../file-failures';
import { inTime } from '../folder-looks';
import { logger } from '../logger';
import type { PathGuard } from '../path-guard';
import { LocalEngineError } from './failures';
import type { LocalOpRequest } from './protocol';

/** Limits the size of input files, since the library loads them into memory. */
export interface InputLimits {
  readonly maxInputBytesPerFile: number;
  readonly maxInputBytesPerOp: number;
}

/** The total size of a request's inputs. Fails when a file is not allowed, unreadable or too large. */
export async function measureInputs(
  { op, inputPaths, outputDir, outputPath }: LocalOpRequest,
  guard: Pick<PathGuard, 'allows'>,
  limits: InputLimits,
): Promise<number> {
  const paths = [...inputPaths, outputDir, ...(outputPath === undefined ? [] : [outputPath])];
  const allowed = await Promise.all(paths.map(async (path) => path !== '' && (await guard.allows(path))));
  if (allowed.includes(false)) {
    logger.warn('Local engine rejected request path', { op });
    throw new LocalEngineError('LOCAL_OP_FAILED', 'Path not allowed', { fileError: 'unreadable' });
  }
  let sum = 0;
  for (const path of inputPaths) {
    const { size } = await inTime(stat(path)).catch((error: unknown) => {
      const message = `Cannot read input file: ${errorMessage(error)}`;
      throw new LocalEngineError('LOCAL_OP_FAILED', message, { fileError: readFailure(error) });
    });
    if (size > limits.maxInputBytesPerFile) {
      throw new LocalEngineError('LOCAL_UNSUPPORTED', 'Input file too large for local execution');
    }
    sum += size;
  }
  if (sum > limits.maxInputBytesPerOp) {
    throw new LocalEngineError('LOCAL_UNSUPPORTED', 'Combined input size too large for local execution');
  }
  return sum;
}
