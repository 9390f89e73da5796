import { basename, dirname, resolve } from 'node:path';
import { RequestError, errorMessage } from '../tools/error-message';
import { readFailure } from '../files/file-failures';
import { inTime } from '../folder-looks';
import { holdFile, holdFolder } from '../files/held-files';
import type { Held, Paths } from '../files/held-files';
import { logger } from '../tools/logger';
import { LocalEngineError } from './failures';
import type { LocalOpRequest } from './protocol';

/** Limits the size of input files, since the library loads them into memory. */
export interface InputLimits {
  readonly maxInputBytesPerFile: number;
  readonly maxInputBytesPerOp: number;
}

/** The files and folders of a request, held open from their check until the worker is done with them. */
export interface HeldRequest {
  readonly inputBytes: number;
  /** Paths that lead to them whatever others do, by the paths in the request. */
  readonly places: ReadonlyMap<string, string>;
  close(): void;
}

/** Fails when a file or folder is not allowed, unreadable or too large. */
export async function holdRequest(request: LocalOpRequest, paths: Paths, limits: InputLimits): Promise<HeldRequest> {
  const { op, inputPaths, outputDir, outputPath } = request;
  const held: Held[] = [];
  const places = new Map<string, string>();
  const hold = (path: string, one: Held): void => {
    held.push(one);
    places.set(path, one.path);
  };
  const sizes = new Map<string, number>();
  const holdInput = async (path: string): Promise<void> => {
    const file = await inTime(holdFile(paths, path, { refusal }));
    hold(path, file);
    sizes.set(path, file.size);
  };
  /** `entry` is the folder for results itself, or a result in it. */
  const holdOutput = async (folder: string, entry: string): Promise<void> => {
    if (!entry || !(await paths.allows(entry))) throw refusal();
    const name = resolve(entry) === folder ? '' : basename(entry);
    hold(folder, await holdFolder(paths, folder, { name, within: folder }));
  };
  const opened = await Promise.allSettled([
    holdOutput(resolve(outputDir), outputDir),
    ...(outputPath === undefined ? [] : [holdOutput(dirname(resolve(outputPath)), outputPath)]),
    ...[...new Set(inputPaths)].map(holdInput),
  ]);
  const close = (): void => held.forEach((one) => one.close());
  try {
    const problems = opened.flatMap((one) => (one.status === 'rejected' ? [one.reason as unknown] : []));
    if (problems.length > 0) throw failureOf(problems.find(isRefusal) ?? problems[0], op);
    const inputBytes = totalOf(
      inputPaths.map((path) => sizes.get(path) ?? 0),
      limits,
    );
    return { inputBytes, places, close };
  } catch (error) {
    close();
    throw error;
  }
}

const refusal = (): RequestError => new RequestError('unreadable', 'Path not allowed');
const isRefusal = (error: unknown): boolean => error instanceof RequestError && error.code !== 'ENOENT';

function failureOf(error: unknown, op: string): LocalEngineError {
  if (isRefusal(error)) logger.warn('Local engine rejected request path', { op });
  const message = isRefusal(error) ? errorMessage(error) : `Cannot read input file: ${errorMessage(error)}`;
  return new LocalEngineError('LOCAL_OP_FAILED', message, { fileError: readFailure(error) });
}

function totalOf(sizes: readonly number[], { maxInputBytesPerFile, maxInputBytesPerOp }: InputLimits): number {
  if (sizes.some((size) => size > maxInputBytesPerFile)) {
    throw new LocalEngineError('LOCAL_UNSUPPORTED', 'Input file too large for local execution');
  }
  const sum = sizes.reduce((total, size) => total + size, 0);
  if (sum > maxInputBytesPerOp) {
    throw new LocalEngineError('LOCAL_UNSUPPORTED', 'Combined input size too large for local execution');
  }
  return sum;
}
