/*
 * Runs the redaction over a folder of documents and reports for each wanted text whether it is
 * gone, left or was not found. Before that, a trial run shows that the check can notice a text
 * that remains. All documents share one service, which is closed at the end even after an error.
 * The totals are collected while several documents are in progress, and decide the exit code.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import * as z from 'zod';
import { mapAtOnce } from '../../platform/cloud/documents/at-once';
import { proveRedaction } from '../../platform/cloud/documents/testing/prove-redaction';
import { ServiceCaller } from '../../platform/cloud/documents/testing/service-caller';

const AT_ONCE = 3;
const DOCUMENT = z.object({
  file: z.string(),
  kind: z.string(),
  wanted: z.array(z.object({ text: z.string(), page: z.number() })),
});
type Document = z.output<typeof DOCUMENT>;

/**
 * Redacts real documents and searches the results for remaining text:
 * `node e2e/run.mjs steps/redaction FOLDER [part of a file's name] [step in between …]`.
 * The folder's `names.json` lists the texts in each document: `[{ file, kind, wanted: [{ text, page }] }]`.
 */
export async function main(folder = '.', part = '', ...between: string[]): Promise<void> {
  // A list with a wrong shape throws here, before the service is started.
  const all = z.array(DOCUMENT).parse(JSON.parse(await readFile(join(folder, 'names.json'), 'utf8')));
  const documents = all.filter(({ file }) => file.includes(part));
  const service = await ServiceCaller.start();
  let silent = 0;
  const sums = { gone: 0, 'not found': 0, left: 0, failed: 0 };
  try {
    // If this throws, no document is processed, since the results would mean nothing.
    await proveCheck(service, folder, documents[0]);
    await mapAtOnce(documents, AT_ONCE, async ({ file, kind, wanted }) => {
      const pdf = await readFile(join(folder, file));
      // An error becomes a text, so that the document is counted as failed and the others
      // continue.
      const proofs = await proveRedaction(service, pdf, wanted, { between }).catch((error: unknown) => String(error));
      if (typeof proofs === 'string') {
        sums.failed += 1;
        console.log(`${file} (${kind}): ${proofs}`);
        return;
      }
      silent += proofs.silentPages.length;
      if (proofs.silentPages.length > 0) console.log(`${file}: now pictures: pages ${proofs.silentPages.join(', ')}`);
      for (const { text, places, left } of proofs.words) {
        // A text without any place was never there to redact, so it counts neither as gone nor as
        // left.
        const outcome = places === 0 ? 'not found' : left.length > 0 ? 'left' : 'gone';
        sums[outcome] += 1;
        const where = left.length > 0 ? `still in ${left.join(', ')}` : '';
        console.log(
          [file.padEnd(30), kind.padEnd(20), outcome.padEnd(10), String(places).padStart(4), text, where].join(' '),
        );
      }
    });
  } finally {
    await service.close();
  }
  console.log(`${documents.length} documents:`, sums, `${silent} pages became pictures`);
  // Texts that were not found don't fail the run. Setting the code, rather than exiting, lets
  // pending output finish.
  if (sums.left + sums.failed > 0) process.exitCode = 1;
}

/** A check that sees nothing proves nothing: one word is forgotten on purpose, and has to be missed. */
async function proveCheck(service: ServiceCaller, folder: string, document?: Document): Promise<void> {
  const [first, ...others] = document?.wanted ?? [];
  // Needs at least two texts, so that one is still redacted while the first is forgotten;
  // otherwise the trial is skipped.
  if (!document || !first || others.length === 0) return;
  const pdf = await readFile(join(folder, document.file));
  const { words } = await proveRedaction(service, pdf, document.wanted, { forgotten: first.text });
  // Relies on the proofs being in the order of the wanted texts, so that the first one belongs to
  // the forgotten text.
  const left = words[0]?.left ?? [];
  if (left.length === 0) throw new Error(`“${first.text}” was left in ${document.file}, and nobody has seen it.`);
  console.log(`“${first.text}” was left in ${document.file} on purpose, and is seen in its ${left.join(', ')}.`);
}
