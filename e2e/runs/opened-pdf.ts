import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** A PDF as other programs read it; reading fails if they can't open it. */
export interface OpenedPdf {
  readonly text: string;
  readonly title: string;
  readonly pages: number;
  /** The rotation of the first page in degrees. */
  readonly rotation: number;
  readonly isProtected: boolean;
}

export async function openPdf(file: string, password = ''): Promise<OpenedPdf> {
  await run('qpdf', ['--check', `--password=${password}`, file]);
  const [{ stdout: text }, { stdout: info }] = await Promise.all([
    run('pdftotext', ['-upw', password, file, '-']),
    run('pdfinfo', ['-upw', password, file]),
  ]);
  const field = (name: string) => new RegExp(`^${name}:\\s*(.*)$`, 'm').exec(info)?.[1] ?? '';
  return {
    text,
    title: field('Title'),
    pages: Number(field('Pages')),
    rotation: Number(field('Page rot')),
    isProtected: field('Encrypted').startsWith('yes'),
  };
}
