// What the benchmark measures: each operation as the engine's worker carries it out, and its counterpart in qpdf.
import { readFileSync, writeFileSync } from 'node:fs';

/** @typedef {import('../../platform/paxlin/src/surface').SdkModuleExports} Library */
/** @typedef {import('../../platform/paxlin/src/surface').PaxlinEngineInstance} Engine */
/** @typedef {import('../../platform/paxlin/src/surface').SdkDocument} OpenDocument */

const EVERYTHING = {
  addRotation: true,
  copyLinks: true,
  copyAnnotations: true,
  copyWidgets: true,
  joinDuplicateWidgets: true,
};
const CENTERED = { centerOnPage: true, fitToPageWidth: true, fitToPageHeight: false, rotateWithPage: false };

/**
 * @typedef {object} Job
 * @property {Library} library
 * @property {Engine} engine
 * @property {string} input
 * @property {string} other a second document, for merging
 * @property {string} protectedInput
 * @property {string} logo
 * @property {string} output
 */

/** @type {Record<string, (job: Job) => void>} */
export const OPERATIONS = {
  rotate: (job) =>
    edit(job, (document) => {
      for (let page = 1; page <= document.getPageCount(); page++) document.rotateRight(page);
    }),
  delete: (job) =>
    edit(job, (document) => {
      for (let page = document.getPageCount(); page >= 1; page--) if (page % 2 === 0) document.deletePage(page);
    }),
  split: ({ engine, input, output }) => {
    const bytes = readFileSync(input);
    for (const part of [0, 1]) {
      const document = engine.openDocument(bytes);
      const half = Math.ceil(document.getPageCount() / 2);
      for (let page = document.getPageCount(); page >= 1; page--) {
        if (page > half !== (part === 1)) document.deletePage(page);
      }
      writeFileSync(`${output}.${part}`, Buffer.from(document.save()));
      document.close();
    }
  },
  merge: (job) =>
    edit(job, (document) => {
      const other = job.engine.openDocument(readFileSync(job.other));
      document.insertEntirePdf(other, EVERYTHING);
      other.close();
    }),
  flatten: (job) =>
    edit(job, (document) => {
      document.flattenPageAnnotations(Array.from({ length: document.getPageCount() }, (_, index) => index + 1));
    }),
  watermark: (job) =>
    edit(job, (document) => {
      const { CustomContent } = job.library;
      const { sdk } = job.engine;
      const logo = new CustomContent(readFileSync(job.logo), sdk.FileTypeHint.png, 'logo.png');
      const { width, height } = logo.getSize();
      const pages = Array.from({ length: document.getPageCount() }, (_, index) => index + 1);
      const placement = { center: { x: width / 2, y: height / 2 }, width, height, rotation: 0 };
      const appearance = { opacity: 0.5, flip: sdk.FlipMode.None, depth: sdk.ContentDepth.AboveExisting };
      document.addWatermark(logo, pages, placement, appearance, CENTERED);
      logo.close();
    }),
  protect: (job) =>
    edit(job, (document) => {
      const { PasswordType } = job.engine.sdk;
      document.addPassword(PasswordType.Owner, 'owner');
      document.addPassword(PasswordType.User, 'user');
    }),
  unprotect: ({ library, engine, protectedInput, output }) => {
    const document = new library.Document(readFileSync(protectedInput), 'owner');
    document.removePassword(engine.sdk.PasswordType.User);
    document.removePassword(engine.sdk.PasswordType.Owner);
    writeFileSync(output, Buffer.from(document.save()));
    document.close();
  },
};

/** @type {Record<string, (job: Pick<Job, 'input' | 'other' | 'protectedInput' | 'output'> & { stamp: string, pages: number }) => string[]>} */
export const QPDF_ARGUMENTS = {
  rotate: ({ input, output }) => [input, '--rotate=+90', output],
  delete: ({ input, output }) => [input, '--pages', '.', '1-z:odd', '--', output],
  split: ({ input, output, pages }) => [input, `--split-pages=${Math.ceil(pages / 2)}`, output],
  merge: ({ input, other, output }) => [input, '--pages', '.', other, '--', output],
  flatten: ({ input, output }) => [input, '--generate-appearances', '--flatten-annotations=all', output],
  watermark: ({ input, output, stamp }) => [input, '--overlay', stamp, '--repeat=1', '--', output],
  protect: ({ input, output }) => ['--encrypt', 'user', 'owner', '256', '--', input, output],
  unprotect: ({ protectedInput, output }) => ['--password=owner', '--decrypt', protectedInput, output],
};

/**
 * @param {Job} job
 * @param {(document: OpenDocument) => void} change
 */
function edit({ engine, input, output }, change) {
  const document = engine.openDocument(readFileSync(input));
  change(document);
  // The engine copies what it saves, since the library may reuse that memory.
  writeFileSync(output, Buffer.from(document.save()));
  document.close();
}
