/*
 * Puts one secret into documents in many ways and checks that redacting removes it from the whole
 * file, not just from sight. A drawing gives content and resources that show the secret under BOX,
 * a witness lets another part of the document refer to the same resources, and knownTwice builds a
 * document from one of each. The list runs through all their pairs and adds cases of their own for
 * fields, attachments, stamps and size. Most judges look into the unpacked bytes of the file, as
 * text that no viewer shows would otherwise go unnoticed.
 */
import assert from 'node:assert/strict';
import { PDFDocument, PDFName, PDFNull, PDFStream, PDFString } from '@cantoo/pdf-lib';
import type { PDFContext, PDFObject, PDFPage, PDFRef } from '@cantoo/pdf-lib';
import sharp from 'sharp';
import { faults, pictures, text, unpacked } from '../../../paxlin/fixtures/judges';
import { spelled } from '../redaction/spelled-words';
import type { MethodCase } from './method-cases';
import { SECRET } from './secret-document';

const name = (value: string): PDFName => PDFName.of(value);
const HELVETICA = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' };
/**
 * At 8 bits of grey a row of a picture takes 100 bytes, so offsets into the pixels are SIDE times
 * the row.
 */
const SIDE = 100;

/** On the first page, over the secret and not much more. */
const BOX = [40, 105, 220, 40];

/** A white picture, of which some pixels are the letters of the secret. */
const picture = (context: PDFContext, entries = {}): PDFRef => {
  // The secret fills rows 60 to 89, again and again. With PLACED the top row lies at y 350 and a
  // row is one point high, so these rows cover y 290 down to 260. Counted from the top of a page
  // of 400 that is 110 to 140, inside BOX, which runs from 105 to 145.
  const pixels = Buffer.alloc(SIDE ** 2, 255).fill(SECRET, SIDE * 60, SIDE * 90);
  const size = { Type: 'XObject', Subtype: 'Image', Width: SIDE, Height: SIDE, BitsPerComponent: 8 };
  // The extra entries come last, so a drawing can add a mask or other versions to the picture.
  return context.register(context.flateStream(pixels, { ...size, ColorSpace: 'DeviceGray', ...entries }));
};

/** A mask through whose holes color is painted. */
const stencil = (context: PDFContext): PDFRef => {
  // One bit for each pixel. Bits of 1 paint nothing by default, so the ground stays open and the
  // zero bits within the letters of the secret let color through.
  const holes = Buffer.alloc(SIDE ** 2 / 8, 255).fill(SECRET, SIDE * 8, SIDE * 11);
  // Rows of a stencil start on whole bytes, and 100 is no multiple of 8. The width becomes 96, or
  // 12 bytes a row, so the bytes of the secret follow each other without padding. They start at
  // byte 800, in row 66, and end in row 91, still under BOX.
  const size = { Type: 'XObject', Subtype: 'Image', Width: SIDE - (SIDE % 8), Height: SIDE, BitsPerComponent: 1 };
  return context.register(context.flateStream(holes, { ...size, ImageMask: true }));
};

/**
 * The BBox is as large as the page and no matrix is given, so coordinates in a form are those of
 * the page.
 */
const form = (context: PDFContext, content: string, resources: object): PDFRef =>
  context.register(
    context.stream(content, {
      ...{ Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 400, 400] },
      Resources: resources as Record<string, PDFObject>,
    }),
  );

/**
 * The text stands at y 270, which is 130 from the top and so under BOX.
 */
const textForm = (context: PDFContext): PDFRef =>
  form(context, `BT /F 12 Tf 50 270 Td (${SECRET}) Tj ET`, { Font: { F: HELVETICA } });

/** Each letter is a drawing; the only one shows the whole secret. */
function drawnFont(context: PDFContext): PDFRef {
  // The page itself says just “a”, while the secret is in the stream that draws this letter. Its
  // size of 200 times the font matrix of 0.04 gives letters of 8 points.
  const letter = context.stream(`900 0 0 0 900 900 d1 BT /F 200 Tf (${SECRET}) Tj ET`);
  return context.register(
    context.obj({
      ...{ Type: 'Font', Subtype: 'Type3', FontBBox: [0, 0, 900, 900], FontMatrix: [0.04, 0, 0, 0.04, 0, 0] },
      CharProcs: { a: context.register(letter) },
      Encoding: { Type: 'Encoding', Differences: [97, name('a')] },
      ...{ FirstChar: 97, LastChar: 97, Widths: [900], Resources: { Font: { F: HELVETICA } } },
    }),
  );
}

/**
 * The first page shows the drawing. The second is blank until a witness gives it something.
 */
interface Scene {
  context: PDFContext;
  document: PDFDocument;
  first: PDFPage;
  second: PDFPage;
}

/** The content of the first page, and the resources that it draws with. */
type Drawing = (scene: Scene) => { content: string; resources: Record<string, Record<string, PDFRef>> };

/**
 * Stretches the unit square of a picture to 200 by 100 points, with its lower left corner at 50,
 * 250.
 */
const PLACED = 'q 200 0 0 100 50 250 cm /X Do Q';

const DRAWINGS = {
  'a picture': ({ context }) => ({ content: PLACED, resources: { XObject: { X: picture(context) } } }),
  'a form': ({ context }) => ({ content: '/X Do', resources: { XObject: { X: textForm(context) } } }),
  'a form in a form': ({ context }) => {
    // The inner form is named in the resources of the outer one alone, so it is reached only by
    // following both.
    const outer = form(context, '/Y Do', { XObject: { Y: textForm(context) } });
    return { content: '/X Do', resources: { XObject: { X: outer } } };
  },
  'a picture’s mask': ({ context }) => {
    // Picture and mask both carry the secret, so cleaning the visible one is not enough.
    const shown = picture(context, { SMask: picture(context) });
    return { content: PLACED, resources: { XObject: { X: shown } } };
  },
  'a picture’s other version': ({ context }) => {
    // A version meant for printing, which a screen doesn't show but the file holds.
    const Alternates = [{ Image: picture(context), DefaultForPrinting: true }];
    return { content: PLACED, resources: { XObject: { X: picture(context, { Alternates }) } } };
  },
  'a stencil': ({ context }) => ({ content: PLACED, resources: { XObject: { X: stencil(context) } } }),
  'a picture’s stencil': ({ context }) => {
    const shown = picture(context, { Mask: stencil(context) });
    return { content: PLACED, resources: { XObject: { X: shown } } };
  },
  'a picture in the text': ({ context }) => {
    const settings = `/W ${SIDE} /H 2 /BPC 8 /CS /G`;
    // The settings promise 100 by 2 pixels of one byte each, so exactly 200 bytes have to stand
    // between ID and EI.
    const pixels = Buffer.alloc(2 * SIDE, SECRET).toString();
    // The picture is part of the content stream and no object of its own. It covers y 265 to 285,
    // which is under BOX.
    const content = `q 200 0 0 20 50 265 cm BI ${settings} ID ${pixels} EI Q`;
    return { content: '/X Do', resources: { XObject: { X: form(context, content, {}) } } };
  },
  'a hidden layer': ({ context, document }) => {
    const layer = context.register(context.obj({ Type: 'OCG', Name: PDFString.of('Hidden') }));
    // The layer is off from the start, so viewers show nothing of the form, yet its text is in the
    // file.
    document.catalog.set(name('OCProperties'), context.obj({ OCGs: [layer], D: { OFF: [layer], Order: [layer] } }));
    const shown = textForm(context);
    context.lookup(shown, PDFStream).dict.set(name('OC'), layer);
    return { content: '/X Do', resources: { XObject: { X: shown } } };
  },
  'a font of drawings': ({ context }) => ({
    content: 'BT /T 1 Tf 50 258 Td (a) Tj ET',
    resources: { Font: { T: drawnFont(context) } },
  }),
  'a pattern': ({ context }) => {
    // The steps are as large as the page, so the secret appears once, at the same place as in the
    // other drawings.
    const pattern = context.stream(`BT /F 12 Tf 50 270 Td (${SECRET}) Tj ET`, {
      ...{ Type: 'Pattern', PatternType: 1, PaintType: 1, TilingType: 1, BBox: [0, 0, 400, 400] },
      ...{ XStep: 400, YStep: 400, Resources: { Font: { F: HELVETICA } } },
    });
    const resources = { Pattern: { P: context.register(pattern) } };
    return { content: '/Pattern cs /P scn 0 200 400 200 re f', resources };
  },
  'a mask': ({ context }) => {
    const entries = {
      ...{ Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 400, 400] },
      Group: { S: 'Transparency', CS: 'DeviceGray' },
    };
    const Resources = { Font: { F: HELVETICA } };
    // In a luminosity mask white lets paint through. The letters are white on nothing, so the
    // rectangle painted under this mask shows as the letters of the secret.
    const mask = context.stream(`1 g BT /F 12 Tf 50 270 Td (${SECRET}) Tj ET`, { ...entries, Resources });
    const state = context.obj({ SMask: { Type: 'Mask', S: 'Luminosity', G: context.register(mask) } });
    return { content: '/G gs 0 200 400 200 re f', resources: { ExtGState: { G: context.register(state) } } };
  },
} satisfies Record<string, Drawing>;

/** Ways in which other parts of a document refer to the drawn things without showing them. */
const WITNESSES: Record<string, (scene: Scene, resources: PDFObject) => void> = {
  'another page names': ({ second }, resources) => second.node.set(name('Resources'), resources),
  'another page’s form names': ({ context, second }, resources) => {
    // The name of the drawn thing stands behind a percent sign, in a comment, so the form refers
    // to it in its resources without drawing it.
    const shown = form(context, '0 0 9 9 re f % /X Do', resources);
    second.node.set(name('Resources'), context.obj({ XObject: { Other: shown } }));
    // The second mention of /X Do is a string and no operator. A reader that just searches the
    // bytes would take it for a use.
    second.node.set(name('Contents'), context.register(context.stream('/Other Do (/X Do) pop')));
  },
  'a page that was taken out shows': ({ context, document, first }) => {
    // The copy is not in the page tree and is reached only through the outline. It takes over the
    // resources and content of the first page, so these must have been set before the witness
    // runs.
    const page = context.register(first.node.clone(context));
    // Item and root refer to each other, so the number of the item is reserved before either is
    // written.
    const item = context.nextRef();
    const root = context.register(context.obj({ Type: 'Outlines', First: item, Last: item, Count: 1 }));
    context.assign(item, context.obj({ Title: PDFString.of('Gone'), Parent: root, Dest: [page, 'Fit'] }));
    document.catalog.set(name('Outlines'), root);
  },
  'a list of names holds': ({ context, document }, resources) => {
    // The form draws nothing; it merely keeps the resources reachable from the list of names.
    const look = form(context, '', resources);
    document.catalog.set(name('Names'), context.obj({ AP: { Names: [PDFString.of('look'), look] } }));
  },
};

async function knownTwice(draw: Drawing, witness: (scene: Scene, resources: PDFObject) => void): Promise<Buffer> {
  const document = await PDFDocument.create();
  const { context } = document;
  const [first, second] = [document.addPage([400, 400]), document.addPage([400, 400])] as const;
  const scene = { context, document, first, second };
  const { content, resources } = draw(scene);
  // One object for both pages and the witnesses, so that they really share it. Copies would have
  // to be redacted one by one and would test something else.
  const shared = context.register(context.obj(resources));
  first.node.set(name('Resources'), shared);
  first.node.set(name('Contents'), context.register(context.stream(content)));
  // Runs last, because some witnesses copy or move what the first page has by now.
  witness(scene, shared);
  // Without object streams the objects are written one by one into the file.
  return Buffer.from(await document.save({ useObjectStreams: false }));
}

/** Two pages that show the same, the second without the part that holds the secret. */
const cutInTwo = (draw: Drawing): Promise<Buffer> =>
  knownTwice(draw, ({ first, second }) => {
    // Copies the references, not what they point to, so both pages use the same objects.
    for (const key of ['Resources', 'Contents']) second.node.set(name(key), first.node.get(name(key)) ?? PDFNull);
    // The second page shows y 0 to 255. Of a picture placed at 250 to 350 that is the lowest 5
    // points, while the secret at 260 to 290 is cut off there.
    second.setCropBox(0, 0, 400, 255);
  });

/** Each of them names all that stand before it, as some programs write the looks of fields. */
const manyForms = (): Promise<Buffer> =>
  knownTwice(
    ({ context }) => {
      const forms: Record<string, PDFRef> = { F0: textForm(context) };
      // F23 names F0 to F22, F22 names F0 to F21, and so on, which gives 2^22 ways from F23 to F0.
      // Work that follows each way anew, or copies a form for each, would not come to an end in
      // reasonable time.
      for (let count = 1; count < 24; count += 1) {
        forms[`F${count}`] = form(context, '0 0 9 9 re f', { XObject: { ...forms } });
      }
      return { content: '/F0 Do /F23 Do', resources: { XObject: forms } };
    },
    () => undefined,
  );

/** A form that two pages share, of which the second shows another part. */
export const sharedForm = (): Promise<Buffer> => cutInTwo(DRAWINGS['a form in a form']);

/**
 * Used for the pages and for the boxes, so that each page gets one.
 */
const PAGES = 12;

/** Pages with one photograph, which no box touches. */
async function letterheads(): Promise<Buffer> {
  const document = await PDFDocument.create();
  // Grey values from 0 to 250. The largest product is below 2^53, so the remainder is exact.
  const pixels = Buffer.from(Array.from({ length: SIDE ** 2 }, (_, index) => (index * index * 7919) % 251));
  const size = { Type: 'XObject', Subtype: 'Image', Width: SIDE, Height: SIDE, BitsPerComponent: 8 };
  const photo = document.context.register(document.context.stream(pixels, { ...size, ColorSpace: 'DeviceGray' }));
  for (let count = 0; count < PAGES; count += 1) {
    const page = document.addPage([400, 400]);
    page.node.setXObject(name('X'), photo);
    // The photo covers y 9 to 99, which is 301 to 391 from the top, far below BOX. Each page has
    // content of its own but the same photo.
    page.node.set(name('Contents'), document.context.register(document.context.stream('90 0 0 90 9 9 cm /X Do')));
  }
  return Buffer.from(await document.save());
}

/** A field whose text goes on below it, where a line of the page stands. */
async function scrolledField(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const page = document.addPage([400, 400]);
  page.drawText('This line has to stay.', { x: 40, y: 286, size: 12 });
  const field = document.getForm().createTextField('note');
  field.enableMultiline();
  // The field is 30 points high and the text has four lines of 12 points, so the lines with the
  // secret run out below, to where the line of the page stands at 286. The field clips them, and a
  // box drawn over them would hit that line.
  field.setText(`Dear all,\nas you know,\n${SECRET} is here,\n${SECRET}`);
  field.addToPage(page, { x: 40, y: 300, width: 200, height: 30 });
  // Set after the field was placed, as pdf-lib changes the size within the default look that
  // placing writes.
  field.setFontSize(12);
  // The form belongs to the catalog, as office programs write it, and isn't an object of its own.
  document.catalog.set(name('AcroForm'), document.catalog.lookup(name('AcroForm')) ?? PDFNull);
  return Buffer.from(await document.save());
}

/**
 * The judge of most cases. It looks at the source first, since a document that never held the
 * secret would pass the rest without proving anything.
 */
const isGone: MethodCase['judge'] = ([file], source) => {
  const pdf = file?.bytes ?? Buffer.alloc(0);
  assert(unpacked(source).includes(SECRET));
  assert(!unpacked(pdf).includes(SECRET), 'the secret is still in the file');
  assert.equal(faults(pdf), '');
  // Also asks what the pages say, as text can be put together from codes that don't hold the
  // secret in plain bytes.
  assert.doesNotMatch(text(pdf), /SECRET/);
};

/** A mail is attached that says the secret, in the way in which mails are sent. */
async function attachedMail(): Promise<Buffer> {
  const document = await PDFDocument.create();
  document.addPage([400, 400]).drawText(SECRET, { x: 40, y: 300, size: 12 });
  // In base64 the secret can't be found by searching the attachment for its letters, so the
  // attachment has to go as a whole.
  const mail = `Subject: Rent\nContent-Transfer-Encoding: base64\n\n${Buffer.from(SECRET).toString('base64')}\n`;
  await document.attach(Buffer.from(mail), 'rent.eml');
  return Buffer.from(await document.save({ useObjectStreams: false }));
}

/** Programs keep beside what they draw how it was before, in words that no search finds. */
const oldContent = (): Promise<Buffer> =>
  knownTwice(
    ({ context }) => {
      // Sets each letter in a string of its own with a small shift between them, as in (S) -3 (E)
      // -3 (C). The secret as one word is nowhere in it.
      const content = Array.from(SECRET, (letter) => `(${letter})`).join(' -3 ');
      const old = context.register(context.stream(`BT [${content}] TJ ET`));
      const records = context.obj({ Editor: { Private: [PDFString.of(content), old] } });
      const shown = textForm(context);
      const { dict } = context.lookup(shown, PDFStream);
      // A key that no standard names, so a cleaner that knows only certain keys would leave it.
      // The old stream hangs on it and on the records as well.
      dict.set(name('Before'), old);
      dict.set(name('PieceInfo'), records);
      return { content: '/X Do', resources: { XObject: { X: shown } } };
    },
    ({ second, first }) => {
      for (const key of ['Resources', 'Contents']) second.node.set(name(key), first.node.get(name(key)) ?? PDFNull);
    },
  );

/** A stamp that only says what it is called, on a page that has to become a picture when it is redacted. */
const plainStamp = (): Promise<Buffer> =>
  knownTwice(DRAWINGS['a pattern'], ({ context, first }) => {
    // There is no AP entry, so a program has to make up the look from the name. The stamp lies 250
    // to 350 from the top and so outside BOX; flag 4 lets it be printed.
    const stamp = { Type: 'Annot', Subtype: 'Stamp', Name: 'Approved', Rect: [50, 50, 350, 150], F: 4 };
    first.node.addAnnot(context.register(context.obj(stamp)));
  });

/**
 * Spread into the cases that redact BOX on the first page; what a case sets after it takes
 * precedence.
 */
const redacted = {
  method: 'redact',
  params: { redactions: [{ pageIndex: 0, boundingBox: BOX }] },
  judge: isGone,
} as const;

/**
 * Four witnesses times twelve drawings make 48 cases, named after both keys. A new entry in either
 * list is combined with all of the other.
 */
export const REDACTION_CASES: MethodCase[] = [
  ...Object.entries(WITNESSES).flatMap(([known, witness]) =>
    Object.entries(DRAWINGS).map(([drawn, draw]): MethodCase => ({
      ...redacted,
      name: `${drawn} leaves the file, though ${known} it`,
      document: () => knownTwice(draw, witness),
    })),
  ),
  {
    ...redacted,
    name: 'a picture keeps nothing beyond the edge of another page',
    document: () => cutInTwo(DRAWINGS['a picture']),
  },
  {
    ...redacted,
    name: 'a picture keeps nothing that was cut off, on whichever page',
    document: () =>
      knownTwice(
        (scene) => {
          const { content, resources } = DRAWINGS['a picture’s mask'](scene);
          // The clip leaves y 300 to 350 of the picture, so the secret at 260 to 290 is out of
          // sight from the start.
          return { content: `50 300 200 50 re W n ${content}`, resources };
        },
        ({ first, second }) => {
          for (const key of ['Resources', 'Contents']) {
            second.node.set(name(key), first.node.get(name(key)) ?? PDFNull);
            // Moves the content to the second page and empties the first. The box on the first
            // page then touches nothing, and the secret must still go, because no page shows that
            // part of the picture.
            first.node.delete(name(key));
          }
        },
      ),
  },
  {
    name: 'text that is out of sight in a field hides nothing of the page',
    method: 'redact',
    params: { redactions: spelled(SECRET) },
    document: scrolledField,
    judge: ([file]) => {
      const pdf = file?.bytes ?? Buffer.alloc(0);
      assert.match(text(pdf), /This line has to stay\./);
      assert(!unpacked(pdf).includes(SECRET));
      // The field is taken out of the form altogether, so its value can't stay behind there.
      assert.match(unpacked(pdf), /\/Fields \[\s*\]/);
    },
  },
  {
    name: 'a name that its cell cuts off takes nothing of the next cell with it',
    method: 'redact',
    params: { redactions: [{ pageIndex: 0, boundingBox: [48, 40, 150, 20] }, ...spelled(SECRET)] },
    document: async () => {
      const document = await PDFDocument.create();
      const { context } = document;
      const { node } = document.addPage([300, 100]);
      node.setFontDictionary(name('F'), context.register(context.obj(HELVETICA)));
      // The clip of the first cell ends at x 90, and the number starts at 92. The given box
      // reaches from 48 to 198 and thus over the number too, but the name is visible only up to
      // 90, so nothing beyond may go.
      const cells = `q 50 40 40 20 re W n BT /F 12 Tf 50 45 Td (${SECRET}) Tj ET Q BT /F 12 Tf 92 45 Td (250.00) Tj ET`;
      node.addContentStream(context.register(context.stream(cells)));
      return Buffer.from(await document.save());
    },
    judge: ([file]) => assert.equal(text(file?.bytes ?? Buffer.alloc(0)).trim(), '250.00'),
  },
  {
    ...redacted,
    name: 'a page that only a picture can show keeps its other text',
    document: () =>
      knownTwice(
        (scene) => {
          const { content, resources } = DRAWINGS['a pattern'](scene);
          // Registered, as resources of a drawing have to be references.
          const Font = { F: scene.context.register(scene.context.obj(HELVETICA)) };
          return {
            content: `${content} BT /F 12 Tf 50 50 Td (This line has to stay.) Tj ET`,
            resources: { ...resources, Font },
          };
        },
        () => undefined,
      ),
    judge: (files, source) => {
      isGone(files, source);
      // The page becomes a picture, yet its remaining text must still be readable as text.
      assert.match(text(files[0]?.bytes ?? Buffer.alloc(0)), /This line has to stay\./);
    },
  },
  {
    name: 'an attached file goes',
    method: 'redact',
    params: { redactions: spelled(SECRET) },
    document: attachedMail,
    judge: ([file], source) => {
      const [before, after] = [source, file?.bytes ?? Buffer.alloc(0)].map(unpacked);
      // Shows that the mail can be found in the source by this phrase, so its absence afterwards
      // means something.
      assert(before?.includes('Subject: Rent'));
      assert(!/Subject: Rent|rent\.eml|EmbeddedFile/.test(after ?? ''));
      assert.equal(faults(file?.bytes ?? Buffer.alloc(0)), '');
    },
  },
  ...(['redact', 'to-png'] as const).map((method): MethodCase => ({
    name: 'a stamp without a look of its own is drawn',
    method,
    params: method === 'redact' ? redacted.params : { pageRange: '1' },
    document: plainStamp,
    judge: async ([file]) => {
      const bytes = file?.bytes ?? Buffer.alloc(0);
      // Redacting gives a PDF whose first picture is the page, while to-png gives the picture
      // itself. An alpha channel is added there so that both have four bytes a pixel.
      const data = method === 'redact' ? pictures(bytes)[0]?.data : await sharp(bytes).ensureAlpha().raw().toBuffer();
      // Looks at the first of four bytes and the one after it, red and green. A pixel with red 200
      // and green 50 counts, as 150 is above 99; black, white and greys have a difference of 0.
      const isRed = (value: number, index: number): boolean => index % 4 === 0 && value - (data?.[index + 1] ?? 0) > 99;
      assert(Array.from(data ?? []).some(isRed));
    },
  })),
  {
    name: 'a page keeps nothing of what it said before',
    method: 'redact',
    params: { redactions: spelled(SECRET) },
    document: oldContent,
    judge: ([file], source) => {
      const [before, after] = [source, file?.bytes ?? Buffer.alloc(0)].map(unpacked);
      assert(before?.includes('(S) -3 (E) -3 (C)'));
      // The search is for the first letters with their shifts, since the secret as one word was
      // never in the old content.
      assert(!after?.includes('(S) -3 (E) -3 (C)'));
    },
  },
  { ...redacted, name: 'a page of forms that name each other stays small', document: manyForms },
  {
    name: 'a picture that all pages show stays one',
    method: 'redact',
    params: { redactions: Array.from({ length: PAGES }, (_, pageIndex) => ({ pageIndex, boundingBox: BOX })) },
    document: letterheads,
    // The photo takes up most of the source, so a copy for each of the twelve pages would go
    // beyond three times its size. A missing file counts as endless and fails.
    judge: ([file], source) => assert((file?.bytes.length ?? Infinity) < 3 * source.length),
  },
];
