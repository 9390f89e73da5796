import { spawn } from 'node:child_process';
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { documentPackages } from './packages.mjs';
import { DocumentError } from './method';

export type Program = 'bwrap' | 'chromium' | 'gs' | '/usr/bin/python3' | 'qpdf' | 'soffice' | 'tesseract' | 'tiff2rgba';

export interface ProgramOptions {
  /** On top of the request's own environment. */
  env?: Record<string, string>;
  /** Exit codes that mean success; 0 when left out. */
  successCodes?: readonly number[];
}

/** Only the end of a longer output is kept, which tells the error. */
const MAX_OUTPUT = 64 * 1024;

/**
 * Runs another program and answers what it said. One that takes too long, or leaves something running, needs no care:
 * all of it ends with the request.
 */
export function runProgram(program: Program, args: string[], options?: ProgramOptions): Promise<string> {
  const { child, ended } = startProgram(program, args, options);
  child.stdin.end();
  return ended;
}

/** The same for one that is told what to do while it runs. */
export function startProgram(
  program: Program,
  args: string[],
  { env = {}, successCodes = [0] }: ProgramOptions = {},
): { child: ChildProcessWithoutNullStreams; ended: Promise<string> } {
  const child = spawn(program, args, { env: { ...process.env, ...env } });
  const ended = new Promise<string>((resolve, reject) => {
    let output = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream.setEncoding('utf8').on('data', (text: string) => (output = (output + text).slice(-MAX_OUTPUT)));
    }
    child.once('error', (error: NodeJS.ErrnoException) => {
      reject(error.code === 'ENOENT' ? missingProgram(program) : error);
    });
    child.once('close', (code, signal) => {
      if (code !== null && successCodes.includes(code)) resolve(output);
      else reject(new ProgramError(program, code ?? signal ?? 'nothing', output));
    });
  });
  return { child, ended };
}

/** The program could not do it; a method that knows why says so in its own words. */
export class ProgramError extends DocumentError {
  /** For the log: people can't do anything with it. */
  readonly said: string;

  constructor(
    program: Program,
    readonly code: number | string,
    output: string,
  ) {
    super('DocumentFailed', 'The document could not be processed; it may be damaged.');
    const last = output.trim().split('\n').at(-1)?.slice(0, 300);
    this.said = `${program} ended with ${code}${last ? `: ${last}` : '.'}`;
  }
}

export function programPath(program: Program): string {
  const found = pathOf(program);
  if (!found) throw missingProgram(program);
  return found;
}

/** Undefined if it isn't installed. */
export const pathOf = (program: Program): string | undefined =>
  (process.env['PATH'] ?? '')
    .split(delimiter)
    .map((folder) => join(folder, program))
    .find((place) => existsSync(place));

export function missingProgram(program: Program): DocumentError {
  const packages = documentPackages.filter(({ command }) => command === program).map(({ name }) => name);
  // No package is listed for Chromium; Debian's has the program's name.
  const names = packages.length > 0 ? packages.join(' ') : program;
  return missingPackage(`The program “${program}” is not installed on this machine.`, names);
}

export function missingPackage(problem: string, packages: string): DocumentError {
  const command = `sudo apt-get update; sudo apt-get install -y --no-install-recommends ${packages}`;
  return new DocumentError('ProgramMissing', `${problem} Install it with: ${command}`);
}
