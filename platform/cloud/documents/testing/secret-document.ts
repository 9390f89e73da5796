/*
 * Builds PDFs in memory that carry one known word in many places: page text, shared forms, a
 * photo, annotations, form fields, bookmarks, an attachment, metadata and catalog entries.
 * secretDocument draws the same basics on both pages and then hands the one document to helpers,
 * which add more to the first or the second page. Most helpers write raw PDF objects, which have
 * to be registered, or assigned to a reserved reference, before the document is saved.
 * patternDocument makes a separate file of one page. Both save without object streams, so that
 * dictionaries aren't packed together in the file.
 */
import {
  PDFDocument,
  PDFHexString,
  PDFName,
  PDFOperator,
  PDFOperatorNames as Operators,
  PDFString,
  StandardFonts,
} from '@cantoo/pdf-lib';
import type { PDFFont, PDFPage } from '@cantoo/pdf-lib';
import sharp from 'sharp';

/**
 * Letters and digits only, so it can go unescaped into PDF strings, names, XML, a script and a
 * mail address alike.
 */
export const SECRET = 'SECRET4711';
/** A coordinate of the drawing that has to go. */
export const SECRET_LINE = '123.457';

/**
 * In points, with y growing downwards, whereas the drawing calls below count y upwards from the
 * bottom edge. On a page 400 high, a box at y 20 with height 200 covers the drawing heights 180 to
 * 380.
 */
type Box = [x: number, y: number, width: number, height: number];

/** From the upper left corner, as they go over the wire: nearly all of the first page. */
export const SECRET_BOXES: { pageIndex: number; boundingBox: Box }[] = [
  { pageIndex: 0, boundingBox: [50, 20, 75, 200] },
  { pageIndex: 0, boundingBox: [20, 240, 100, 40] },
  { pageIndex: 0, boundingBox: [20, 300, 150, 60] },
];

/**
 * Two equal pages that hold a secret wherever one can hide. On the first it lies in the boxes above; the second, and
 * all that stands beside them, has to stay as it is.
 */
export async function secretDocument(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const font = await document.embedFont(StandardFonts.Helvetica);
  const pages = [document.addPage([400, 400]), document.addPage([400, 400])] as const;
  const [first, second] = pages;
  // Noise makes neighbouring pixels differ; in a flat fill, a change to a part would hardly show.
  const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const;
  // The secret lies in the JPEG's EXIF data, which goes into the PDF with the picture although no
  // pixel shows it.
  const photo = await sharp({ create: { width: 200, height: 100, channels: 3, noise, background: '#fff' } })
    .jpeg({ quality: 90 })
    .withExif({ IFD0: { Artist: SECRET } })
    .toBuffer();
  // One image object serves both pages, and so does the stamp: changing either in place for the
  // first page would change the second as well.
  const picture = await document.embedJpg(photo);
  const stamp = await stampPage(document);
  for (const page of pages) {
    page.drawText(`Left ${SECRET} right`, { x: 20, y: 365, size: 12, font });
    page.drawPage(stamp, { x: 20, y: 340 });
    // The picture takes the heights 100 to 160. The second box covers 120 to 160 and only the left
    // half of the width, so part of the picture lies outside it.
    page.drawImage(picture, { x: 20, y: 100, width: 200, height: 60 });
  }

  spoken(document, first, font);
  comments(document, first);
  // Both ends, (60, 190) and (123.457, 185), lie in the first box, which spans x 50 to 125. The
  // operands are strings, so the content holds the number exactly as SECRET_LINE has it.
  first.pushOperators(
    PDFOperator.of(Operators.MoveTo, ['60', '190']),
    PDFOperator.of(Operators.LineTo, [SECRET_LINE, '185']),
    PDFOperator.of(Operators.StrokePath),
  );

  // One field with a widget on each page: the value is held once, so emptying it for the first
  // page affects the second too. The dot in the name makes a parent field “person” with a child
  // “name”.
  const field = document.getForm().createTextField('person.name');
  field.setText(`${SECRET} field`);
  field.addToPage(first, { x: 20, y: 50, width: 150, height: 20, font });
  field.addToPage(second, { x: 20, y: 50, width: 150, height: 20, font });
  // Stands on the first page without the secret and starts at x 250, right of all three boxes.
  const other = document.getForm().createTextField('other');
  other.setText('other value');
  other.addToPage(first, { x: 250, y: 50, width: 100, height: 20, font });

  bookmark(document, second, `Letter to ${SECRET}`);
  await mentions(document, second);
  hidingPlaces(document, second);
  document.setTitle(`About ${SECRET} and more`);
  const xmp = `<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:li>${SECRET}</rdf:li></x:xmpmeta>`;
  // The stream isn't compressed, so the secret can be read in the file's bytes.
  const metadata = document.context.stream(Buffer.from(xmp), { Type: 'Metadata', Subtype: 'XML' });
  document.catalog.set(PDFName.of('Metadata'), document.context.register(metadata));
  return Buffer.from(await document.save({ useObjectStreams: false }));
}

/** A form of its own that both pages share, as watermarks are. */
async function stampPage(document: PDFDocument) {
  // Drawn in a document of its own, because embedding a page of another document yields a form
  // that pages merely refer to.
  const inner = await PDFDocument.create();
  const font = await inner.embedFont(StandardFonts.Helvetica);
  inner.addPage([250, 20]).drawText(`Stamp ${SECRET} end`, { x: 0, y: 5, size: 12, font });
  const [stamp] = await document.embedPdf(await inner.save());
  if (!stamp) throw new Error('The stamp has no page.');
  return stamp;
}

/** What a screen reader says, in the content, in a list of the page and in the document's structure. */
function spoken(document: PDFDocument, page: PDFPage, font: PDFFont): void {
  const { context, catalog } = document;
  const said = PDFString.of(`${SECRET} spoken`);
  const lists = context.obj({ Said: context.obj({ ActualText: said }) });
  // Properties is where a marked passage looks up a list that it calls by name, here “Said”.
  page.node.normalizedEntries().Resources.set(PDFName.of('Properties'), lists);
  // Three ways to give a passage its spoken text: written inline, by a name in the page's
  // resources, and by the content id 3, which the structure element below repeats as K.
  const marked = [context.obj({ ActualText: said }), PDFName.of('Said'), context.obj({ MCID: 3 })];
  marked.forEach((list, index) => {
    page.pushOperators(PDFOperator.of(Operators.BeginMarkedContentSequence, ['/Span', list.toString()]));
    // The baselines are 320, 300 and 280, all in the first box. The visible letters don't hold the
    // secret.
    page.drawText('abcdefghijklm', { x: 20, y: 320 - index * 20, size: 12, font });
    page.pushOperators(PDFOperator.of(Operators.EndMarkedContent));
  });
  // Element and root refer to each other, so the element's reference is reserved first and filled
  // once the root has its own.
  const element = context.nextRef();
  const root = context.register(context.obj({ Type: 'StructTreeRoot', K: element }));
  context.assign(element, context.obj({ Type: 'StructElem', S: 'Span', P: root, Pg: page.ref, K: 3, Alt: said }));
  catalog.set(PDFName.of('StructTreeRoot'), root);
}

/** A marked passage with its window and an answer to it, and a picture that was stamped on. */
function comments({ context }: PDFDocument, page: PDFPage): void {
  // Becomes UTF-16 in hex digits, so a search of the file's bytes for the plain letters misses it.
  const text = PDFHexString.fromText(`${SECRET} comment`);
  const note = context.nextRef();
  const Rect = [40, 260, 200, 275];
  const popup = context.register(
    context.obj({ Type: 'Annot', Subtype: 'Popup', Rect: [300, 300, 380, 350], Parent: note }),
  );
  // Corner order is upper left, upper right, lower left, lower right, as viewers expect it.
  const QuadPoints = [40, 275, 200, 275, 40, 260, 200, 260];
  context.assign(
    note,
    context.obj({ Type: 'Annot', Subtype: 'Highlight', Rect, QuadPoints, C: [1, 1, 0], Contents: text, Popup: popup }),
  );
  // Lies at x 300, outside the boxes. Only IRT ties it to the marked passage, so a search by
  // position alone doesn't find it.
  const answer = { Type: 'Annot', Subtype: 'Text', Rect: [300, 200, 320, 220], IRT: note, Contents: text };
  // The stamp's look holds the secret in its own content, apart from the annotation's Contents;
  // changing one leaves the other.
  const look = context.stream(`BT /F 12 Tf 5 5 Td (Approved ${SECRET} today) Tj ET`, {
    ...{ Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 200, 20] },
    Resources: { Font: { F: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' } } },
  });
  const AP = { N: context.register(look) };
  const stamp = context.obj({ Type: 'Annot', Subtype: 'Stamp', Rect: [20, 230, 220, 250], Contents: text, AP });
  const others = [context.register(context.obj(answer)), context.register(stamp)];
  for (const entry of [note, popup, ...others]) page.node.addAnnot(entry);
}

/**
 * Adds an outline with a single entry, which is therefore both First and Last. Entry and root
 * refer to each other, so the entry's reference is reserved before the root is made. The outline
 * replaces one that the catalog already has.
 */
function bookmark({ catalog, context }: PDFDocument, page: PDFPage, title: string): void {
  const item = context.nextRef();
  const root = context.register(context.obj({ Type: 'Outlines', First: item, Last: item, Count: 1 }));
  const Title = PDFHexString.fromText(title);
  context.assign(item, context.obj({ Title, Parent: root, Dest: [page.ref, 'Fit'] }));
  catalog.set(PDFName.of('Outlines'), root);
}

/** Where the page doesn't show it: behind a comment and a link, and in an attached file. */
async function mentions(document: PDFDocument, page: PDFPage): Promise<void> {
  const { context } = document;
  const T = PDFString.of(SECRET);
  const Contents = PDFHexString.fromText(`Ask ${SECRET} about it`);
  const A = { S: 'URI', URI: PDFString.of(`mailto:${SECRET}@example.com`) };
  const annotations = [
    { Type: 'Annot', Subtype: 'Text', Rect: [300, 300, 320, 320], T, Contents },
    { Type: 'Annot', Subtype: 'Link', Rect: [300, 200, 320, 220], A },
  ];
  for (const annotation of annotations) page.node.addAnnot(context.register(context.obj(annotation)));
  await document.attach(Buffer.from(`<?xml version="1.0"?><Buyer>${SECRET}</Buyer>`), 'invoice.xml');
}

/** Where only programs look, or people who want to find it. */
function hidingPlaces({ context, catalog }: PDFDocument, page: PDFPage): void {
  const said = PDFString.of(SECRET);
  const script = context.register(context.stream(`app.alert("${SECRET}")`));
  const signature = { Type: 'Sig', ByteRange: [0, 1, 2, 3], Contents: said, Reason: said };
  const layer = context.register(context.obj({ Type: 'OCG', Name: said }));
  // The secret serves as a value and, in Dests, as a key. MaybeLater is no key that the PDF
  // standard knows, so a walk through the known ones passes it by.
  const entries = {
    OpenAction: { S: 'JavaScript', JS: script },
    PageLabels: { Nums: [0, { P: said }] },
    OCProperties: { OCGs: [layer], D: { Order: [said, [layer]] } },
    Dests: { [SECRET]: [page.ref, 'Fit'] },
    MaybeLater: { Anything: [{ Whatever: said }] },
  };
  // In context.obj a plain string becomes a PDF name, and only PDFString.of gives a string. So the
  // link's Dest below is a name that matches the key in Dests.
  for (const [key, value] of Object.entries(entries)) catalog.set(PDFName.of(key), context.obj(value));

  const place = { Type: 'Annot', Subtype: 'Link', Rect: [300, 150, 320, 170], Dest: SECRET };
  // The flag 2 hides the widget, yet its name and value remain in the file.
  const field = { Type: 'Annot', Subtype: 'Widget', FT: 'Tx', T: said, V: said, F: 2, Rect: [300, 10, 380, 30] };
  // The empty rectangle takes no room on the page; the secret is in the signature's Contents and
  // Reason.
  const signed = {
    Type: 'Annot',
    Subtype: 'Widget',
    FT: 'Sig',
    T: PDFString.of('sign'),
    V: signature,
    Rect: [0, 0, 0, 0],
  };
  const look = context.register(context.stream('', { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 9, 9] }));
  // The secret is the name of the ticked state. V, AS and the key under N have to agree, or a
  // viewer finds no look for the state.
  const ticked = {
    ...{ Type: 'Annot', Subtype: 'Widget', FT: 'Btn', T: PDFString.of('choice'), Rect: [350, 50, 359, 59] },
    ...{ V: SECRET, AS: SECRET, AP: { N: { [SECRET]: look, Off: look } } },
  };
  for (const annotation of [place, field, signed, ticked])
    page.node.addAnnot(context.register(context.obj(annotation)));
}

/** A page that is painted with a pattern, in which the secret stands 200 points from the top. */
export async function patternDocument(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const { context } = document;
  const page = document.addPage([400, 400]);
  // The tile is as large as the page and repeats every 400 points, so the page shows it once. Its
  // text starts at (110, 200).
  const pattern = context.stream(`BT /F 12 Tf 110 200 Td (${SECRET}) Tj ET`, {
    ...{ Type: 'Pattern', PatternType: 1, PaintType: 1, TilingType: 1, BBox: [0, 0, 400, 400], XStep: 400, YStep: 400 },
    Resources: { Font: { F: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' } } },
  });
  page.node.set(PDFName.of('Resources'), context.obj({ Pattern: { P: context.register(pattern) } }));
  // Fills the whole page with the pattern that the resources call P. The page's own content has no
  // text operator.
  const content = context.stream('/Pattern cs /P scn 0 0 400 400 re f');
  page.node.set(PDFName.of('Contents'), context.register(content));
  return Buffer.from(await document.save({ useObjectStreams: false }));
}
