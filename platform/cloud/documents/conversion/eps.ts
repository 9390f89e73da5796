import { randomUUID } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runProgram } from '../programs';

/** Without it, Ghostscript draws the figure on a whole sheet of paper; some programs leave it out. */
const HEADER = '%!PS-Adobe-3.0 EPSF-3.0\n';
/** Some files hold a small picture too, for programs that can't draw; this number and the figure's place come first. */
const WITH_PREVIEW = 0xc6d3d0c5;

/** A PDF whose page is as large as the figure says. */
export async function distill(eps: Buffer): Promise<Buffer> {
  const hasPreview = eps.length > 12 && eps.readUInt32LE(0) === WITH_PREVIEW;
  const [start, size] = hasPreview ? [eps.readUInt32LE(4), eps.readUInt32LE(8)] : [0, eps.length];
  const name = join(tmpdir(), randomUUID());
  await writeFile(`${name}.eps`, Buffer.concat([Buffer.from(HEADER), eps.subarray(start, start + size)]));
  const options = ['-q', '-dSAFER', '-dBATCH', '-dNOPAUSE', '-dEPSCrop', '-sDEVICE=pdfwrite'];
  await runProgram('gs', [...options, `-sOutputFile=${name}.pdf`, `${name}.eps`]);
  return readFile(`${name}.pdf`);
}
