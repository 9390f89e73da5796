import { unzipSync } from 'fflate';
import { DocumentError } from '../method';

/** The folders in files from Word, Excel and PowerPoint; other packages that LibreOffice can read aren't supported. */
const PARTS = /^(?:word|xl|ppt)\//;
/** How the files begin that the programs wrote until 2007. */
const CONTAINER = Buffer.from([0xd0, 0xcf, 0x11, 0xe0]);
/** New documents lie whole in such a container, once they are encrypted. */
const ENCRYPTED = streamName('EncryptedPackage');
/** Some programs that write reports name them in capitals. */
const NAMES = ['WordDocument', 'Workbook', 'WORKBOOK', 'Book', 'BOOK', 'PowerPoint Document'];
const STREAMS = [ENCRYPTED, ...NAMES.map(streamName)];
/** A large workbook packs to a twentieth of its size; one that unpacks to more than this would take too long. */
const MAX_UNPACKED = 1024 ** 3;

/** Raises what is wrong with the file before LibreOffice gets it, which would only say that it can't. */
export function checkOfficeFile(name: string, file: Buffer): void {
  const isContainer = file.subarray(0, CONTAINER.length).equals(CONTAINER);
  if (file.subarray(0, 2).toString('latin1') === 'PK') checkPackage(name, file);
  else if (isContainer && !STREAMS.some((stream) => file.includes(stream))) throw unsupported(name);
}

function checkPackage(name: string, file: Buffer): void {
  const contents = { unpacked: 0, isOffice: false };
  try {
    // Nothing is unpacked: this only goes through the list of contents.
    unzipSync(file, {
      filter: (part) => {
        contents.unpacked += part.originalSize;
        contents.isOffice ||= PARTS.test(part.name);
        return false;
      },
    });
  } catch {
    throw new DocumentError('DocumentFailed', `“${name}” is damaged.`);
  }
  if (!contents.isOffice) throw unsupported(name);
  if (contents.unpacked <= MAX_UNPACKED) return;
  const size = Math.round(contents.unpacked / 1024 ** 2);
  throw new DocumentError('DocumentTooLarge', `“${name}” unpacks to ${size} MB, which is too large to be converted.`);
}

/** Says why LibreOffice couldn't open a file. Before, it says too much: Excel encrypts workbooks that anybody may read. */
export function isProtected(file: Buffer): boolean {
  if (!file.subarray(0, CONTAINER.length).equals(CONTAINER)) return false;
  return (
    [ENCRYPTED, PROTECTED_SLIDES].some((mark) => file.includes(mark)) || isProtectedWord(file) || isProtectedExcel(file)
  );
}

/** How the text of a Word file begins in all versions since 97. */
const TEXT = Buffer.from([0xec, 0xa5]);
const TEXT_FLAGS = 10;
const IS_ENCRYPTED = 0x0100;
/** Streams begin at multiples of it. */
const BLOCK = 64;

function isProtectedWord(file: Buffer): boolean {
  let at = file.indexOf(TEXT);
  while (at >= 0 && at % BLOCK !== 0) at = file.indexOf(TEXT, at + 1);
  return at >= 0 && at + BLOCK < file.length && (file.readUInt16LE(at + TEXT_FLAGS) & IS_ENCRYPTED) !== 0;
}

/** The beginning of a workbook: a record of 16 bytes for version 6. */
const WORKBOOK = Buffer.from([0x09, 0x08, 0x10, 0x00, 0x00, 0x06, 0x05, 0x00]);
const SHEET_RECORD = 0x85;
const PASSWORD_RECORD = 0x2f;

function isProtectedExcel(file: Buffer): boolean {
  let at = file.indexOf(WORKBOOK);
  while (at >= 0 && at + 4 < file.length) {
    const record = file.readUInt16LE(at);
    if (record === PASSWORD_RECORD) return true;
    if (record === SHEET_RECORD || record === 0) return false;
    at += 4 + file.readUInt16LE(at + 2);
  }
  return false;
}

/** Says in the stream “Current User” that the slides are encrypted. */
const PROTECTED_SLIDES = Buffer.from([0x14, 0, 0, 0, 0xdf, 0xc4, 0xd1, 0xf3]);

function streamName(name: string): Buffer {
  return Buffer.from(name, 'utf16le');
}

export const protectedFile = (name: string): DocumentError =>
  new DocumentError('PasswordRequired', `“${name}” is protected with a password. Save it without one first.`);

const unsupported = (name: string): DocumentError =>
  new DocumentError('UnsupportedFile', `“${name}” is no Word, Excel or PowerPoint document.`);
