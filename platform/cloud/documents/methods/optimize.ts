import { readFile, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import * as z from 'zod';
import { archivePartOf } from '../archive/properties';
import { openForEditing, saveEdited } from '../editing';
import { withDocument } from '../pdfium';
import { joinDuplicates } from '../pictures/duplicates';
import { shownPictures } from '../pictures/shown-pictures';
import { shrinkPictures } from '../pictures/shrink-pictures';
import type { PictureQuality } from '../pictures/shrink-pictures';
import { defineMethod } from '../method';
import { runProgram } from '../programs';

const PROFILES = ['web', 'print', 'archive', 'minimal-file-size', 'mixed-raster-content'] as const;
type Profile = (typeof PROFILES)[number];

/** What becomes of pictures; an archive loses nothing. */
const QUALITIES: Record<Profile, PictureQuality | undefined> = {
  web: { dpi: 150, jpeg: 75 },
  print: { dpi: 300, jpeg: 90 },
  archive: undefined,
  'minimal-file-size': { dpi: 96, jpeg: 50 },
  'mixed-raster-content': { dpi: 150, jpeg: 60, layers: true },
};

export const method = defineMethod({
  params: z.strictObject({ profile: z.enum(PROFILES).default('web') }),
  async run({ files: [file], params: { profile }, folder, progress }) {
    if (!file) throw new Error('There is no document.');
    const bytes = await readFile(file.path);
    const document = await openForEditing(bytes);
    await shrinkPictures(document, withDocument(bytes, shownPictures), QUALITIES[profile], (part) =>
      progress(part * 0.9),
    );
    joinDuplicates(document);

    const rewritten = join(tmpdir(), 'rewritten.pdf');
    const path = join(folder, 'optimized');
    await writeFile(rewritten, await saveEdited(document));
    await pack(rewritten, path, profile === 'web', archivePartOf(document) === 1);
    // Some documents can't be packed any better; for the web, their order may cost a little.
    const limit = profile === 'web' ? bytes.length * 1.01 : bytes.length;
    if ((await stat(path)).size >= limit) await writeFile(path, bytes);
    return { files: [{ path, name: file.name }], several: false };
  },
});

/**
 * `forWeb` orders the file so that its first page shows before the rest has arrived. An archive file remains one: all
 * kinds end their streams with a new line, and the first has no packed objects.
 */
async function pack(input: string, output: string, forWeb: boolean, isFirstKind: boolean): Promise<void> {
  const objects = `--object-streams=${isFirstKind ? 'disable' : 'generate'}`;
  const packing = [objects, '--newline-before-endstream', '--recompress-flate', '--compression-level=9'];
  const order = forWeb ? ['--linearize'] : [];
  // Code 3 means success after repairs.
  await runProgram('qpdf', [...packing, ...order, input, output], { successCodes: [0, 3] });
}
