import { Importer } from '../merge/importer';
import { PdfFile } from '../objects/pdf-file';
import { StoredObjects } from '../objects/stored-objects';
import { Dict, Name, PdfString, Ref, Stream, dictOf, isName } from '../objects/types';
import type { PdfValue } from '../objects/types';
import { writePdf } from '../objects/writer';
import { readPages } from '../pages/page-tree';
import { runningPdfium } from '../pdfium';

/**
 * Lets PDFium draw annotations that have no appearance of their own. They are copied into a document with one page,
 * since PDFium needs more time and memory the more a document contains.
 */
export function drawAppearances(file: PdfFile, annotations: readonly Dict[]): (Ref | undefined)[] {
  const empty = { entries: new Map<number, never>(), trailer: new Dict() };
  const small = new PdfFile(new StoredObjects(Buffer.from('%PDF-1.7\n'), '', empty));
  const importer = new Importer(file, small, 0);
  const boxes = annotations.map((annotation) => {
    const box = new Dict(annotation);
    // These entries refer to the rest of the document, which would be copied too.
    for (const key of ['P', 'Parent', 'Popup', 'IRT', 'Kids', 'AP', 'A', 'AA', 'StructParent', 'OC']) box.delete(key);
    return small.add(importer.copy(box));
  });
  const form = file.dict(file.catalog.get('AcroForm'));
  const page = dictOf({ Type: Name.of('Page'), MediaBox: [0, 0, 612, 792], Annots: boxes, Resources: dictOf({}) });
  const root = small.add(dictOf({ Type: Name.of('Pages'), Count: 1, Kids: [small.add(page)] }));
  page.set('Parent', root);
  small.trailer.set(
    'Root',
    small.add(
      dictOf({
        Type: Name.of('Catalog'),
        Pages: root,
        AcroForm: dictOf({
          Fields: boxes.filter((box) => isName(small.dict(box)?.get('Subtype'), 'Widget')),
          DR: withEncodings(small, importer.copy(form?.get('DR') ?? null)),
          DA: importer.copy(form?.get('DA') ?? PdfString.ofText('/Helv 0 Tf 0 g')),
        }),
      }),
    ),
  );

  const drawn = new PdfFile(new StoredObjects(Buffer.from(runningPdfium().drawAnnotations(writePdf(small)))));
  const results = drawn.array(readPages(drawn).pages[0]?.dict.get('Annots')) ?? [];
  const back = new Importer(drawn, file, 0);
  return annotations.map((_, index) => {
    const picture = storedAppearance(drawn, drawn.dict(results[index]) ?? new Dict());
    const copy = picture && back.copy(picture);
    return copy instanceof Ref ? copy : undefined;
  });
}

/** Lets the usual fonts show all Western letters: where a form names no encoding for them, “ü” and “€” would be lost. */
function withEncodings(file: PdfFile, resources: PdfValue): Dict {
  const fonts = new Dict(file.dict(file.dict(resources)?.get('Font')));
  for (const [key, value] of fonts) {
    const font = file.dict(value);
    const name = file.get(font?.get('BaseFont'));
    const isUsual = name instanceof Name && /^(Helvetica|Times|Courier|Arial)/.test(name.text);
    if (!font || !isUsual || font.has('FontDescriptor') || file.get(font.get('Encoding')) instanceof Dict) continue;
    fonts.set(key, file.add(new Dict(font).set('Encoding', Name.of('WinAnsiEncoding'))));
  }
  return new Dict(file.dict(resources)).set('Font', fonts);
}

/** An annotation's appearance in its current state. */
export function storedAppearance(file: PdfFile, annotation: Dict): Ref | undefined {
  const normal = file.dict(annotation.get('AP'))?.get('N');
  const value = file.get(normal);
  if (value instanceof Stream) return normal instanceof Ref ? normal : file.add(value);
  if (!(value instanceof Dict)) return undefined;
  const state = file.get(annotation.get('AS') ?? annotation.get('V'));
  const picture = state instanceof Name ? value.get(state.text) : undefined;
  return picture instanceof Ref && file.get(picture) instanceof Stream ? picture : undefined;
}

/** Whether an annotation has an appearance for at least one of its states. */
export function hasPictures(file: PdfFile, annotation: Dict): boolean {
  const normal = file.get(file.dict(annotation.get('AP'))?.get('N'));
  const pictures = normal instanceof Dict ? [...normal.values()] : [normal];
  return pictures.some((picture) => file.get(picture) instanceof Stream);
}
