import type { PdfProblem } from '@orvend/bridge-contract';
import type { Run } from '../run';

/** Why a step can't work on a PDF, as far as the PDF itself tells; `password` is for the step that unlocks documents. */
export async function documentProblem(
  { host, stop }: Run,
  path: string,
  password?: string,
): Promise<PdfProblem | null> {
  const { pdfProblem } = host.pathOps ?? {};
  if (!pdfProblem) return null;
  const look = (withPassword?: string) => stop.during(() => pdfProblem(path, withPassword)).catch(() => null);
  const problem = await look(password);
  if (problem || password !== undefined) return problem;
  // It opens for everybody, and yet nobody but its owner may change it.
  return (await look('')) === 'password-needed' ? 'password-protected' : null;
}
