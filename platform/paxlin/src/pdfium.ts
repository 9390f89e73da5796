import { init } from '@embedpdf/pdfium';
import type { WrappedPdfiumModule } from '@embedpdf/pdfium';

const WRITER_BYTES = 8;
const SAVE_WITHOUT_INCREMENT = 2;
const WIDGET = 20;

let running: Pdfium | undefined;

/** The instance of this thread; fails before the engine was started. */
export function runningPdfium(): Pdfium {
  if (!running) throw new Error('The engine has not been started');
  return running;
}

/** Draws annotations and form fields that have no appearance of their own. */
export class Pdfium {
  private constructor(private readonly lib: WrappedPdfiumModule) {}

  static async boot(engine: Uint8Array): Promise<void> {
    const lib = await init({ wasmBinary: new Uint8Array(engine).buffer });
    lib.PDFiumExt_Init();
    running = new Pdfium(lib);
  }

  /** Draws the annotations of the first page that PDFium knows, and answers the changed document. */
  drawAnnotations(bytes: Uint8Array): Uint8Array {
    const { lib } = this;
    const { malloc, free } = lib.pdfium.wasmExports;
    const copy = malloc(bytes.length);
    new Uint8Array(this.#heap).set(bytes, copy);
    try {
      const document = lib.FPDF_LoadMemDocument(copy, bytes.length, '');
      if (document === 0) throw new Error('The annotations could not be drawn');
      try {
        this.#drawPage(document);
        return this.#save(document);
      } finally {
        lib.FPDF_CloseDocument(document);
      }
    } finally {
      free(copy);
    }
  }

  #drawPage(document: number): void {
    const { lib } = this;
    const page = lib.FPDF_LoadPage(document, 0);
    if (page === 0) throw new Error('The annotations could not be drawn');
    const count = lib.FPDFPage_GetAnnotCount(page);
    for (let index = 0; index < count; index++) {
      const annotation = lib.FPDFPage_GetAnnot(page, index);
      if (annotation === 0) continue;
      if (lib.FPDFAnnot_GetSubtype(annotation) === WIDGET) lib.EPDFAnnot_GenerateFormFieldAP(annotation);
      else lib.EPDFAnnot_GenerateAppearance(annotation);
      lib.FPDFPage_CloseAnnot(annotation);
    }
    lib.FPDF_ClosePage(page);
  }

  #save(document: number): Uint8Array {
    const { pdfium } = this.lib;
    const blocks: Uint8Array[] = [];
    const write = pdfium.addFunction((_: number, data: number, size: number) => {
      blocks.push(new Uint8Array(this.#heap, data, size).slice());
      return 1;
    }, 'iiii');
    const writer = pdfium.wasmExports.malloc(WRITER_BYTES);
    try {
      pdfium.setValue(writer, 1, 'i32');
      pdfium.setValue(writer + 4, write, 'i32');
      const isSaved = this.lib.FPDF_SaveAsCopy(document, writer, SAVE_WITHOUT_INCREMENT);
      if (!isSaved) throw new Error('The annotations could not be drawn');
      return Buffer.concat(blocks);
    } finally {
      pdfium.wasmExports.free(writer);
      pdfium.removeFunction(write);
    }
  }

  /** The memory is replaced when it grows, so it must be asked for at each use. */
  get #heap(): ArrayBuffer {
    const exports: object = this.lib.pdfium.wasmExports;
    const memory = 'memory' in exports ? exports.memory : undefined;
    // The package's type declarations lack this member.
    if (!(memory instanceof WebAssembly.Memory)) throw new Error('PDFium has no memory');
    return memory.buffer;
  }
}
