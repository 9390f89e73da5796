import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { PDFDocument, PDFName } from '@cantoo/pdf-lib';

/**
 * @import { Operation } from './operations'
 */

const NEEDS_PASSWORD = 4;
const PROTECTED = 'The document is protected with a password. Remove its protection first.';
const UNREADABLE = 'The file is damaged or no PDF.';

/** @type {Promise<import('@embedpdf/pdfium').WrappedPdfiumModule> | undefined} */
let library;

function loadLibrary() {
  library ??= (async () => {
    const { init } = await import('@embedpdf/pdfium');
    const wasmBinary = await readFile(fileURLToPath(import.meta.resolve('@embedpdf/pdfium/pdfium.wasm')));
    const pdfium = await init({ wasmBinary: new Uint8Array(wasmBinary).buffer });
    pdfium.PDFiumExt_Init();
    return pdfium;
  })();
  return library;
}

/**
 * @param {Uint8Array} bytes
 * @returns {Promise<Record<string, unknown>>}
 */
export async function readProperties(bytes) {
  const lib = await loadLibrary();
  const { pdfium } = lib;
  const file = pdfium.wasmExports.malloc(bytes.length);
  // The package's types leave the engine's memory out.
  const { memory } = /** @type {{ memory: WebAssembly.Memory }} */ (/** @type {unknown} */ (pdfium.wasmExports));
  new Uint8Array(memory.buffer).set(bytes, file);
  // The empty password opens what only restricts its readers.
  const document = lib.FPDF_LoadMemDocument(file, bytes.length, '');
  try {
    if (document === 0) throw new Error(lib.FPDF_GetLastError() === NEEDS_PASSWORD ? PROTECTED : UNREADABLE);
    const text = (/** @type {string} */ key) => readText(lib, document, key);
    return {
      pageCount: lib.FPDF_GetPageCount(document),
      encrypted: lib.EPDF_IsEncrypted(document),
      title: text('Title'),
      author: text('Author'),
      subject: text('Subject'),
      keywords: text('Keywords'),
      creator: text('Creator'),
      producer: text('Producer'),
      creationDate: readDate(text('CreationDate')),
      modificationDate: readDate(text('ModDate')),
    };
  } finally {
    if (document !== 0) lib.FPDF_CloseDocument(document);
    pdfium.wasmExports.free(file);
  }
}

/**
 * @param {import('@embedpdf/pdfium').WrappedPdfiumModule} lib
 * @param {number} document
 * @param {string} key
 */
function readText(lib, document, key) {
  const { pdfium } = lib;
  const size = lib.FPDF_GetMetaText(document, key, 0, 0);
  const buffer = pdfium.wasmExports.malloc(size);
  try {
    lib.FPDF_GetMetaText(document, key, buffer, size);
    return pdfium.UTF16ToString(buffer);
  } finally {
    pdfium.wasmExports.free(buffer);
  }
}

/**
 * "D:20260729102030+02'00'" as ISO 8601; undefined for what is no such date.
 * @param {string} value
 */
function readDate(value) {
  const parts = /^D:(\d{4})(\d\d)?(\d\d)?(\d\d)?(\d\d)?(\d\d)?(?:Z|([+-]\d\d)'?(\d\d)?)?/.exec(value);
  if (!parts) return undefined;
  const [, year, month = '01', day = '01', hour = '00', minute = '00', second = '00', zone, zoneMinutes = '00'] = parts;
  const offset = zone ? `${zone}:${zoneMinutes}` : 'Z';
  const date = new Date(`${year}-${month}-${day}T${hour}:${minute}:${second}${offset}`);
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString();
}

/**
 * @param {Uint8Array} bytes
 * @param {Extract<Operation, { method: 'set-properties' }>['params']} properties
 */
export async function setProperties(bytes, { title, author, subject, keywords }) {
  const document = await PDFDocument.load(bytes, { updateMetadata: false, ignoreEncryption: true });
  // This library would write it without its protection.
  if (document.isEncrypted) throw new Error(PROTECTED);
  if (title) document.setTitle(title);
  if (author) document.setAuthor(author);
  if (subject) document.setSubject(subject);
  if (keywords) document.setKeywords([keywords]);
  document.setModificationDate(new Date());
  // Viewers prefer this second record of the same properties, which would still say the old ones.
  document.catalog.delete(PDFName.of('Metadata'));
  return document.save();
}
