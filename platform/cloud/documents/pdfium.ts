import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { init } from '@embedpdf/pdfium';
import type { WrappedPdfiumModule } from '@embedpdf/pdfium';
import { useFallbackFonts } from './fallback-fonts';
import { DocumentError, needsPassword } from './method';
import { missingPackage } from './programs';
import type { Area } from './area';
import { withoutSwaps } from './swapped-letters';

/** Left, bottom, right, top in points, in the page's own space: before it is turned, y upwards. */
export type Box = [left: number, bottom: number, right: number, top: number];

export interface Character {
  text: string;
  /** As high as its line. */
  box: Box;
  /** The box around what is drawn of the character. */
  ink: Box;
  size: number;
  weight: number;
  /** In radians, against the page's own space. */
  angle: number;
  /** A space or line end that stands nowhere in the page's content. */
  invented: boolean;
  /** Its number in the library's text page, and that of an accent that is drawn apart from it. */
  index: number;
  accent?: number;
  /** Whether the text before it is cut off there, as at the side of a cell. */
  isAfterCut?: boolean;
}

/** A blank has no height but for what rounding makes of it. */
export const isDrawn = ({ ink: [left, bottom, right, top] }: Pick<Character, 'ink'>): boolean =>
  right - left > 0.1 && top - bottom > 0.1;

/** How the library gives a hyphen that parts a word at the end of a line. */
export const isLineEndHyphen = (text: string): boolean => text === '\u0002' || text === '\uFFFE';

export interface Picture {
  data: Buffer;
  width: number;
  height: number;
  /** Bytes of a row, which may be longer than its pixels. */
  stride: number;
  /** 1: gray; 4: red, green, blue and a byte without meaning. */
  channels: 1 | 4;
}

const NEEDS_PASSWORD = 4;
/** Viewers make the pages from a description of the form, in XFA; those in the file only ask to wait. */
const PAGES_MADE_ANEW = 2;
const NO_PAGES =
  'This form has no pages of its own: they are made each time it is opened (XFA). Print it to a new PDF first.';
const GRAY = 1;
const BGRX = 3;
const WITH_ANNOTATIONS = 0x01;
const IN_GRAY = 0x08;
const RED_FIRST = 0x10;
const NOT_INCREMENTAL = 2;
const TAB = 0x09;
const RETURN = 0x0d;
const WITHOUT_PROTECTION = 3;

/** The library itself, for what the classes below don't wrap. */
export const lib = await load();
const { malloc, free } = lib.pdfium.wasmExports;
/** The same without a look at each argument, which takes longer than the call: for numbers alone, by the thousand. */
export const direct = lib.pdfium.wasmExports as unknown as WrappedPdfiumModule;
const lacksFont = useFallbackFonts(lib, heap);

async function load(): Promise<WrappedPdfiumModule> {
  const wasmBinary = await readFile(fileURLToPath(import.meta.resolve('@embedpdf/pdfium/pdfium.wasm')));
  const library = await init({ wasmBinary: new Uint8Array(wasmBinary).buffer });
  library.PDFiumExt_Init();
  return library;
}

/** The library's memory; it moves when it grows, so nobody may keep this. */
function heap(): ArrayBuffer {
  // The package's types leave it out.
  return (lib.pdfium.wasmExports as unknown as { memory: WebAssembly.Memory }).memory.buffer;
}

/** Some of the library's memory for one call's results. */
export function scratch<T>(size: number, use: (pointer: number) => T): T {
  const pointer = malloc(size);
  try {
    return use(pointer);
  } finally {
    free(pointer);
  }
}

/** The same, with these bytes in it. */
export const scratchOf = <T>(bytes: Uint8Array, use: (pointer: number) => T): T =>
  scratch(bytes.length, (pointer) => {
    new Uint8Array(heap()).set(bytes, pointer);
    return use(pointer);
  });

export const readFloats = (pointer: number, count: number): number[] =>
  Array.from(new Float32Array(heap(), pointer, count));

/** Close it: the library's memory isn't collected. */
export class PdfDocument {
  /** What draws form fields; made when a page is drawn. */
  #fields: { info: number; handle: number } | undefined;

  private constructor(
    readonly handle: number,
    private readonly data: number,
  ) {}

  static open(bytes: Uint8Array, password = ''): PdfDocument {
    const data = malloc(bytes.length);
    new Uint8Array(heap()).set(bytes, data);
    const handle = lib.FPDF_LoadMemDocument(data, bytes.length, password);
    if (handle !== 0) {
      const document = new PdfDocument(handle, data);
      if (lib.FPDF_GetFormType(handle) !== PAGES_MADE_ANEW) return document;
      document.close();
      throw new DocumentError('NotSupported', NO_PAGES);
    }
    const error = lib.FPDF_GetLastError();
    free(data);
    if (error === NEEDS_PASSWORD) throw needsPassword();
    throw new DocumentError('DocumentFailed', 'The file is damaged or no PDF.');
  }

  get pageCount(): number {
    return lib.FPDF_GetPageCount(this.handle);
  }

  /** True as well where everybody may read, but not change it. */
  get isProtected(): boolean {
    return lib.EPDF_IsEncrypted(this.handle);
  }

  /** What the document says of itself, such as its “Title”. */
  property(key: string): string {
    const size = lib.FPDF_GetMetaText(this.handle, key, 0, 0);
    // A document without any properties doesn't even get an end of text.
    if (size === 0) return '';
    return scratch(size, (buffer) => {
      lib.FPDF_GetMetaText(this.handle, key, buffer, size);
      return lib.pdfium.UTF16ToString(buffer);
    });
  }

  /** A field for a signature that nobody has given yet doesn't count. */
  get isSigned(): boolean {
    return Array.from({ length: lib.FPDF_GetSignatureCount(this.handle) }, (_, index) =>
      lib.FPDF_GetSignatureObject(this.handle, index),
    ).some((signature) => lib.FPDFSignatureObj_GetByteRange(signature, 0, 0) > 0);
  }

  page<T>(index: number, use: (page: PdfPage) => T): T {
    const handle = lib.FPDF_LoadPage(this.handle, index);
    if (handle === 0) throw new DocumentError('DocumentFailed', `Page ${index + 1} is damaged.`);
    try {
      const result = use(new PdfPage(handle, () => this.#fieldPainter()));
      if (lacksFont()) throw missingPackage('A font for Chinese and Japanese is missing here.', 'fonts-droid-fallback');
      return result;
    } finally {
      lib.FPDF_ClosePage(handle);
    }
  }

  /** All of it anew, without older versions of its objects. */
  save({ isProtected = true } = {}): Buffer {
    const blocks: Uint8Array[] = [];
    const { pdfium } = lib;
    const write = (_: number, data: number, size: number): number => {
      blocks.push(new Uint8Array(heap(), data, size).slice());
      return 1;
    };
    const callback = pdfium.addFunction(write, 'iiii');
    try {
      return scratch(8, (writer) => {
        pdfium.setValue(writer, 1, 'i32');
        pdfium.setValue(writer + 4, callback, 'i32');
        if (!lib.FPDF_SaveAsCopy(this.handle, writer, isProtected ? NOT_INCREMENTAL : WITHOUT_PROTECTION)) {
          throw new DocumentError('DocumentFailed', 'The document could not be written.');
        }
        return Buffer.concat(blocks);
      });
    } finally {
      pdfium.removeFunction(callback);
    }
  }

  /** The pages alone, in a new document: all that can be saved where their list is damaged. */
  savePages(): Buffer {
    const copy = new PdfDocument(lib.FPDF_CreateNewDocument(), 0);
    try {
      if (!lib.FPDF_ImportPagesByIndex(copy.handle, this.handle, 0, 0, 0)) {
        throw new DocumentError('DocumentFailed', 'The pages of the document are damaged.');
      }
      return copy.save();
    } finally {
      copy.close();
    }
  }

  close(): void {
    if (this.#fields) {
      lib.PDFiumExt_ExitFormFillEnvironment(this.#fields.handle);
      lib.PDFiumExt_CloseFormFillInfo(this.#fields.info);
    }
    lib.FPDF_CloseDocument(this.handle);
    free(this.data);
  }

  #fieldPainter(): number {
    if (!this.#fields) {
      const info = lib.PDFiumExt_OpenFormFillInfo();
      const handle = lib.PDFiumExt_InitFormFillEnvironment(this.handle, info);
      lib.FPDF_RemoveFormFieldHighlight(handle);
      this.#fields = { info, handle };
    }
    return this.#fields.handle;
  }
}

/** Closes the document as soon as it has been read. */
export function withDocument<T>(bytes: Uint8Array, use: (document: PdfDocument) => T): T {
  const document = PdfDocument.open(bytes);
  try {
    return use(document);
  } finally {
    document.close();
  }
}

export class PdfPage {
  /** The places of merged annotations, by the texts that these draw: the rest of a long text is out of sight. */
  readonly #frames = new Map<number, Box>();

  constructor(
    readonly handle: number,
    private readonly fieldPainter: () => number,
  ) {}

  /** In points, as the page is shown. */
  get width(): number {
    return lib.FPDF_GetPageWidthF(this.handle);
  }

  get height(): number {
    return lib.FPDF_GetPageHeightF(this.handle);
  }

  /** Quarter turns, clockwise. */
  get rotation(): number {
    return lib.FPDFPage_GetRotation(this.handle);
  }

  /** What is shown of the page, in its own space. */
  get box(): Box {
    return scratch(16, (p) => {
      // The library is asked, since it knows the page's rotation, cuts its boxes to each other and adds a missing one.
      const corners = [0, 1].map((end) => {
        lib.FPDF_DeviceToPage(this.handle, 0, 0, 1, 1, 0, end, end, p, p + 8);
        return [lib.pdfium.getValue(p, 'double'), lib.pdfium.getValue(p + 8, 'double')] as const;
      });
      const [[x0, y0], [x1, y1]] = corners as [readonly [number, number], readonly [number, number]];
      return [Math.min(x0, x1), Math.min(y0, y1), Math.max(x0, x1), Math.max(y0, y1)];
    });
  }

  /** Makes the look of an annotation part of the page. */
  merge(annotation: number): boolean {
    const frame = annotationRect(annotation);
    if (!lib.EPDFAnnot_Flatten(this.handle, annotation)) return false;
    const merged = lib.FPDFPage_GetObject(this.handle, lib.FPDFPage_CountObjects(this.handle) - 1);
    for (let index = lib.FPDFFormObj_CountObjects(merged) - 1; index >= 0; index -= 1) {
      this.#frames.set(lib.FPDFFormObj_GetObject(merged, index), frame);
    }
    return true;
  }

  /** Whether the object belongs to an annotation that was merged. */
  isMerged(object: number): boolean {
    return this.#frames.has(object);
  }

  /** In reading order. */
  characters(): Character[] {
    return this.#charactersIn(true);
  }

  /** What merged annotations draw beyond their frames. */
  unseenCharacters(): Character[] {
    return this.#frames.size === 0 ? [] : this.#charactersIn(false);
  }

  #charactersIn(isSeen: boolean): Character[] {
    return this.withText((text) => {
      const count = Math.max(0, lib.FPDFText_CountChars(text));
      const characters = withoutSwaps(
        scratch(32, (p) => Array.from({ length: count }, (_, index) => readCharacter(text, index, p))),
      );
      return characters
        .filter((character) => this.#isInFrame(text, character) === isSeen)
        .filter((character, at, all) => !isBreak(character) || !isWithinWord(all, at));
    });
  }

  #isInFrame(text: number, { index, box }: Character): boolean {
    if (this.#frames.size === 0) return true;
    const frame = this.#frames.get(lib.FPDFText_GetTextObject(text, index));
    const x = (box[0] + box[2]) / 2;
    const y = (box[1] + box[3]) / 2;
    return !frame || (x > frame[0] && x < frame[2] && y > frame[1] && y < frame[3]);
  }

  /** For the library's own calls on text. */
  withText<T>(use: (text: number) => T): T {
    const text = lib.FPDFText_LoadPage(this.handle);
    try {
      return use(text);
    } finally {
      lib.FPDFText_ClosePage(text);
    }
  }

  /** The page as it is shown, with its comments and form fields, or a part of it in dots; quarter turns go clockwise. */
  render(
    dpi: number,
    { gray = false, turns = 0, part }: { gray?: boolean; turns?: number; part?: Area | undefined } = {},
  ): Picture {
    const sides = [this.width, this.height].map((side) => Math.max(1, Math.round((side * dpi) / 72))) as [
      number,
      number,
    ];
    const whole = (turns % 2 === 0 ? sides : sides.toReversed()) as [number, number];
    const { x0, y0, x1, y1 } = part ?? { x0: 0, y0: 0, x1: whole[0], y1: whole[1] };
    const width = x1 - x0;
    const height = y1 - y0;
    const bitmap = lib.FPDFBitmap_CreateEx(width, height, gray ? GRAY : BGRX, 0, 0);
    if (bitmap === 0) throw new DocumentError('DocumentFailed', 'A page is too large to be drawn.');
    try {
      lib.FPDFBitmap_FillRect(bitmap, 0, 0, width, height, 0xffffffff);
      const flags = WITH_ANNOTATIONS | (gray ? IN_GRAY : RED_FIRST);
      lib.FPDF_RenderPageBitmap(bitmap, this.handle, -x0, -y0, ...whole, turns, flags);
      lib.FPDF_FFLDraw(this.fieldPainter(), bitmap, this.handle, -x0, -y0, ...whole, turns, flags);
      const stride = lib.FPDFBitmap_GetStride(bitmap);
      const data = Buffer.from(new Uint8Array(heap(), lib.FPDFBitmap_GetBuffer(bitmap), stride * height));
      return { data, width, height, stride, channels: gray ? 1 : 4 };
    } finally {
      lib.FPDFBitmap_Destroy(bitmap);
    }
  }
}

export const annotationRect = (annotation: number): Box =>
  scratch(16, (p) => {
    lib.FPDFAnnot_GetRect(annotation, p);
    const [left = 0, top = 0, right = 0, bottom = 0] = readFloats(p, 4);
    return [Math.min(left, right), Math.min(top, bottom), Math.max(left, right), Math.max(top, bottom)];
  });

const isBreak = ({ invented, text }: Character): boolean => invented && (text === '\r' || text === '\n');

/** On a page that the library takes for written downwards, it invents a line break after each letter. */
function isWithinWord(characters: readonly Character[], at: number): boolean {
  const before = characters.slice(Math.max(0, at - 2), at).findLast((character) => !isBreak(character));
  const after = characters.slice(at + 1, at + 3).find((character) => !isBreak(character));
  if (!before?.text.trim() || !after?.text.trim()) return false;
  const near = (a: number, b: number): boolean => Math.abs(a - b) < 0.02 * (after.box[3] - after.box[1]);
  return near(before.box[2], after.box[0]) && near(before.box[1], after.box[1]);
}

/** In radians, against the page's own space. Some programs turn letters of a size below zero, which stand upright then. */
const angleOf = (text: number, index: number): number =>
  (direct.FPDFText_GetCharAngle(text, index) + (direct.FPDFText_GetFontSize(text, index) < 0 ? Math.PI : 0)) %
  (2 * Math.PI);

export function readCharacter(text: number, index: number, p: number): Character {
  const code = direct.FPDFText_GetUnicode(text, index);
  direct.FPDFText_GetLooseCharBox(text, index, p);
  const [left = 0, top = 0, right = 0, bottom = 0] = new Float32Array(heap(), p, 4);
  direct.FPDFText_GetCharBox(text, index, p, p + 8, p + 16, p + 24);
  const [l = 0, r = 0, b = 0, t = 0] = new Float64Array(heap(), p, 4);
  const invented = direct.FPDFText_IsGenerated(text, index) === 1;
  const ink: Box = [l, b, r, t];
  // Fonts without meanings number their letters, also with the codes of blanks.
  const isLetter = code >= TAB && code <= RETURN && !invented && isDrawn({ ink });
  return {
    text: code > 0 && code <= 0x10ffff && !isLetter ? String.fromCodePoint(code) : '\uFFFD',
    box: [left, bottom, right, top],
    ink,
    size: Math.abs(direct.FPDFText_GetFontSize(text, index)),
    weight: direct.FPDFText_GetFontWeight(text, index),
    angle: angleOf(text, index),
    invented,
    index,
  };
}
