// Creates the two documents for the benchmark. Their bytes are the same on every machine.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { deflateSync } from 'node:zlib';

const WORDS =
  'the of and agreement party shall invoice payment date account under section notice service delivery period amount ' +
  'supplier customer confidential report annual review budget quarter contract liability term schedule interest total';

/**
 * Goes into both the JPEG header and the PDF image dictionary, which have to agree.
 */
const PHOTO = { width: 2400, height: 1800 };

/** Returns the paths of the two files. */
export function sampleFiles(folder: string): { text: string; photos: string } {
  // A file that exists is used again, so a change to the generators shows only after the old file
  // is deleted or the name is changed.
  const files = { text: join(folder, 'text-311-pages.pdf'), photos: join(folder, 'photos-54-pages.pdf') };
  mkdirSync(folder, { recursive: true });
  if (!existsSync(files.text)) writePacked(textDocument(311), files.text);
  // 54 pages with 2 photos of 990,000 bytes make about 102 MB.
  if (!existsSync(files.photos)) writePacked(photoDocument(54, 2, 990_000), files.photos);
  return files;
}

/** Stores small objects in object streams, like current office programs and LaTeX do. */
function writePacked(pdf: Buffer, path: string): void {
  // The final name appears only with the last rename. If qpdf fails or the run is interrupted, no
  // half-written file is left that the next run would accept.
  const plain = `${path}.plain`;
  writeFileSync(plain, pdf);
  execFileSync('qpdf', ['--object-streams=generate', plain, `${path}.new`]);
  rmSync(plain);
  renameSync(`${path}.new`, path);
}

/**
 * Builds pages full of text and links. The fixed seed and the order of the `random()` calls decide
 * the bytes, so an added or moved call changes all that follows.
 */
function textDocument(pageCount: number): Buffer {
  const random = randomNumbers(1);
  const words = WORDS.split(' ');
  const pdf = new PdfBuilder();
  const font = pdf.add('<</Type/Font/Subtype/Type1/BaseFont/Times-Roman/Encoding/WinAnsiEncoding>>');
  // The numbers are reserved before any page is written, because links may point to later pages.
  const pages = Array.from({ length: pageCount }, () => pdf.reserve());
  for (const [index, page] of pages.entries()) {
    // 95 lines, 8 units apart from 780 down, end at 780 - 94 * 8 = 28, still on the page.
    let text = 'BT /F1 7 Tf 8 TL 60 780 Td\n';
    for (let line = 0; line < 95; line++) {
      const count = 22 + Math.floor(random() * 5);
      const picked = Array.from({ length: count }, () => words[Math.floor(random() * words.length)]);
      text += `(${picked.join(' ')} ${Math.floor(random() * 1e6)}) Tj T*\n`;
    }
    // The boxes step down by 70 units, from 770 to 280. Even ones open a web address and odd ones
    // jump to a random page.
    const links = Array.from({ length: 8 }, (_, i) => {
      const box = `/Rect[60 ${770 - i * 70} 200 ${782 - i * 70}]/Border[0 0 0]`;
      const target = pages[Math.floor(random() * pageCount)];
      const action = i % 2 ? `/Dest[${target} 0 R/XYZ 0 800 0]` : `/A<</S/URI/URI(https://example.com/${index}/${i})>>`;
      return pdf.add(`<</Type/Annot/Subtype/Link${box}${action}>>`);
    });
    pdf.set(
      page,
      `<</Type/Page/Parent ${pdf.pagesRoot} 0 R/MediaBox[0 0 595 842]/Resources<</Font<</F1 ${font} 0 R>>>>` +
        `/Contents ${pdf.stream('', Buffer.from(`${text}ET`))} 0 R/Annots[${links.map((link) => `${link} 0 R`).join(' ')}]>>`,
    );
  }
  return pdf.finish(pages);
}

function photoDocument(pageCount: number, photosPerPage: number, photoBytes: number): Buffer {
  // All photos draw from one generator, so no two get the same data.
  const random = randomNumbers(2);
  const pdf = new PdfBuilder();
  const pages = Array.from({ length: pageCount }, () => {
    const photos = Array.from({ length: photosPerPage }, () => {
      const dict = `/Type/XObject/Subtype/Image/Width ${PHOTO.width}/Height ${PHOTO.height}/ColorSpace/DeviceGray/BitsPerComponent 8/Filter/DCTDecode`;
      // The data is already a JPEG, so it is stored without a second compression.
      return pdf.stream(dict, noisePhoto(photoBytes, random), false);
    });
    // 500 by 375 keeps the 4:3 shape of the photo. The two lie at heights 420 and 30 and do not
    // overlap.
    const drawing = photos.map((_, i) => `q 500 0 0 375 47 ${420 - i * 390} cm /P${i} Do Q`).join('\n');
    return pdf.add(
      `<</Type/Page/Parent ${pdf.pagesRoot} 0 R/MediaBox[0 0 595 842]` +
        `/Resources<</XObject<<${photos.map((photo, i) => `/P${i} ${photo} 0 R`).join('')}>>>>` +
        `/Contents ${pdf.stream('', Buffer.from(drawing))} 0 R>>`,
    );
  });
  return pdf.finish(pages);
}

/** A grey JPEG of random data, which is as large and hard to compress as a photograph. */
function noisePhoto(length: number, random: () => number): Buffer {
  // A JPEG segment states its length in two bytes, high byte first, and counts these two as well:
  // a body of 65 bytes gives 67.
  const segment = (marker: number, body: number[]) =>
    Buffer.from([0xff, marker, (body.length + 2) >> 8, (body.length + 2) & 255, ...body]);
  // Fifteen codes of four bits and one of each greater length: with this table any data without 0xff can be decoded.
  const table = (id: number, values: number[]) =>
    segment(0xc4, [
      id,
      0,
      0,
      0,
      15,
      ...Array<number>(12).fill(1),
      ...values,
      ...Array<number>(12).fill(values[0] ?? 0),
    ]);
  // The tables and the frame have to come before the scan header, after which a decoder expects
  // the image data.
  const head = Buffer.concat([
    Buffer.from([0xff, 0xd8]),
    segment(0xdb, [0, ...Array<number>(64).fill(8)]),
    segment(0xc0, [8, PHOTO.height >> 8, PHOTO.height & 255, PHOTO.width >> 8, PHOTO.width & 255, 1, 1, 0x11, 0]),
    table(0x00, [0, 1, 2, 3, 4, 0, 1, 2, 3, 4, 0, 1, 2, 3, 0]),
    table(0x10, [0x01, 0x02, 0x11, 0x12, 0x03, 0x21, 0x01, 0x02, 0x11, 0x31, 0x01, 0x02, 0x11, 0x01, 0x00]),
    segment(0xda, [1, 1, 0x00, 0, 63, 0]),
  ]);
  // The header and the two bytes of the end marker are taken off, so the whole photo is exactly
  // `length` bytes.
  const data = Buffer.alloc(length - head.length - 2);
  // The values end at 254, because 0xff would start a marker within the data.
  for (let i = 0; i < data.length; i++) data[i] = Math.floor(random() * 255);
  return Buffer.concat([head, data, Buffer.from([0xff, 0xd9])]);
}

/**
 * Collects numbered PDF objects and writes them as one file. A number can be reserved and referred
 * to before its body is set, which lets objects point at each other. `finish` comes last, when all
 * pages are set.
 */
class PdfBuilder {
  /**
   * The index is the object number. Slot 0 stays empty, since PDF reserves that number for the
   * list of free objects.
   */
  readonly #objects: (Buffer | undefined)[] = [undefined];
  /**
   * Has to follow `#objects`, as fields are initialized in order. It takes number 1.
   */
  readonly pagesRoot = this.reserve();

  reserve(): number {
    return this.#objects.push(undefined) - 1;
  }

  set(num: number, body: string | Buffer): void {
    this.#objects[num] = Buffer.from(body);
  }

  add(body: string | Buffer): number {
    const num = this.reserve();
    this.set(num, body);
    return num;
  }

  /**
   * The length has to be that of the stored bytes, so it is taken after compression.
   */
  stream(entries: string, data: Buffer, isDeflated = true): number {
    const stored = isDeflated ? deflateSync(data) : data;
    const dict = `<<${entries}${isDeflated ? '/Filter/FlateDecode' : ''}/Length ${stored.length}>>`;
    return this.add(Buffer.concat([Buffer.from(`${dict}\nstream\n`), stored, Buffer.from('\nendstream')]));
  }

  finish(pages: number[]): Buffer {
    this.set(
      this.pagesRoot,
      `<</Type/Pages/Count ${pages.length}/Kids[${pages.map((page) => `${page} 0 R`).join(' ')}]>>`,
    );
    const outline = this.reserve();
    const chapters = pages.filter((_, i) => i % 10 === 0);
    // The chapters get consecutive numbers from here, so each can name its neighbours before they
    // exist. Nothing else may be added in between.
    const first = this.#objects.length;
    chapters.forEach((page, i) => {
      const siblings = `${i > 0 ? `/Prev ${first + i - 1} 0 R` : ''}${i + 1 < chapters.length ? `/Next ${first + i + 1} 0 R` : ''}`;
      this.add(`<</Title(Chapter ${i + 1})/Parent ${outline} 0 R/Dest[${page} 0 R/Fit]${siblings}>>`);
    });
    this.set(
      outline,
      `<</Type/Outlines/First ${first} 0 R/Last ${first + chapters.length - 1} 0 R/Count ${chapters.length}>>`,
    );
    const root = this.add(`<</Type/Catalog/Pages ${this.pagesRoot} 0 R/Outlines ${outline} 0 R>>`);
    // In latin1 each of these four characters is one byte above 127, which marks the file as
    // binary; UTF-8 would write two bytes for each.
    const parts = [Buffer.from('%PDF-1.7\n%\xe2\xe3\xcf\xd3\n', 'latin1')];
    let length = parts[0]?.length ?? 0;
    let table = `xref\n0 ${this.#objects.length}\n0000000000 65535 f \n`;
    this.#objects.forEach((body, num) => {
      // Only slot 0, whose entry is already in the table, may be empty here. A number reserved but
      // never set would shift the entries after it.
      if (!body) return;
      // `length` is the byte offset of this object. An entry must be exactly 20 bytes, including
      // the space before the line break.
      table += `${String(length).padStart(10, '0')} 00000 n \n`;
      const part = Buffer.concat([Buffer.from(`${num} 0 obj\n`), body, Buffer.from('\nendobj\n')]);
      parts.push(part);
      length += part.length;
    });
    // After the last object, `length` is where the cross-reference table starts, as startxref
    // requires.
    const end = `${table}trailer\n<</Size ${this.#objects.length}/Root ${root} 0 R>>\nstartxref\n${length}\n%%EOF\n`;
    return Buffer.concat([...parts, Buffer.from(end)]);
  }
}

/**
 * A linear congruential generator. `Math.imul` keeps the low 32 bits exact where a plain product
 * would be rounded, and the mask leaves 31, so results lie from 0 to just below 1. Seed 1 gives
 * 1103527590 / 2147483648, about 0.514.
 */
function randomNumbers(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff;
    return state / 0x80000000;
  };
}
