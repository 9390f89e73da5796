/*
 * Builds PDF documents in memory and states what must hold after to-pdfa, optimize or
 * set-properties has worked on them. Each case names its method, its document and either a judge
 * or the refusal that is expected. A judge gets the resulting files and the source, and looks at
 * the result from several sides: its faults, its unpacked content, its text and its drawn pages.
 * Where pdf-lib has no call for something, the builders write the objects by hand. Judges put an
 * empty buffer in the place of a missing file, so that the checks fail and not the access to it.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import {
  AFRelationship,
  PDFDocument,
  PDFHexString,
  PDFName,
  PDFNumber,
  PDFString,
  StandardFonts,
  degrees,
} from '@cantoo/pdf-lib';
import type { PDFRawStream } from '@cantoo/pdf-lib';
import { facts, faults, pictures, text, unpacked } from '../../../paxlin/fixtures/judges';
import type { MethodCase } from './method-cases';
import { rewritten } from './samples';

const name = (text: string): PDFName => PDFName.of(text);

/** Pages that lie somewhere else than at 0, 0, turned in each way, with a gradient and links to places by their names. */
export async function turnedDocument(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const { context, catalog } = document;
  const font = await document.embedFont(StandardFonts.Helvetica);
  const pages = [0, 90, 180, 270].map((turn) => {
    const page = document.addPage();
    // The numbers are x, y, width and height, so the page reaches from 100, -50 to 600, 250. A
    // method that takes 0, 0 for its corner would move everything on it.
    page.setMediaBox(100, -50, 500, 300);
    // The page turned by 180 shows its whole media box; the others show the part from 150, 0 to
    // 550, 200.
    if (turn !== 180) page.setCropBox(150, 0, 400, 200);
    // A unit of this page is 2/72 of an inch, so it is shown twice as large as its boxes say.
    if (turn === 270) page.node.set(name('UserUnit'), PDFNumber.of(2));
    page.setRotation(degrees(turn));
    page.drawText('Margaret Ellison', { x: 200, y: 100, size: 14, font });
    // With an N of 1 the color runs evenly from red to blue, here between x 200 and x 400.
    const colors = { FunctionType: 2, Domain: [0, 1], C0: [1, 0, 0], C1: [0, 0, 1], N: 1 };
    const Shading = { ShadingType: 2, ColorSpace: 'DeviceRGB', Coords: [200, 0, 400, 0], Function: colors };
    const shade = context.register(context.obj({ Type: 'Pattern', PatternType: 2, Shading }));
    // The content stream below finds the gradient by the name Shade in the resources of the page.
    page.node.normalizedEntries().Resources.set(name('Pattern'), context.obj({ Shade: shade }));
    const area = context.register(context.stream('/Pattern cs /Shade scn 200 30 200 40 re f'));
    page.node.addContentStream(area);
    // The link knows only the name of its place. It leads somewhere as long as the catalog keeps
    // an entry of the same name, see the list of places below.
    const link = { Type: 'Annot', Subtype: 'Link', Rect: [200, 95, 330, 115], Dest: PDFString.of(`place ${turn}`) };
    page.node.addAnnot(context.register(context.obj(link)));
    return page;
  });
  // In the order of letters, as readers search them.
  const places = [0, 2, 3, 1].flatMap((turn) => [
    PDFString.of(`place ${turn * 90}`),
    [pages[turn]?.ref, 'XYZ', 200, 110, null],
  ]);
  // Names holds keys and values by turns, and the keys are sorted as text: “place 0”, “place 180”,
  // “place 270”, “place 90”. Hence the order 0, 2, 3, 1 of the pages above; a reader that halves
  // the list to search it would miss places in any other.
  catalog.set(name('Names'), context.obj({ Dests: { Names: places as never } }));

  // The references are reserved before the objects exist, because parent and child name each
  // other.
  const root = context.nextRef();
  const chapter = context.nextRef();
  const section = context.nextRef();
  const titled = (Title: string, more: object) => context.obj({ Title: PDFString.of(Title), ...more });
  // Count takes in the open entries of all depths: the chapter and the section within it.
  context.assign(root, context.obj({ Type: 'Outlines', First: chapter, Last: chapter, Count: 2 }));
  const inner = { First: section, Last: section, Count: 1 };
  context.assign(chapter, titled('Chapter', { Parent: root, Dest: PDFString.of('place 90'), ...inner }));
  // The chapter leads to a place by its name, the section by an action straight to a page, so that
  // both ways are tried.
  const action = { S: 'GoTo', D: [pages[2]?.ref as never, 'Fit'] };
  context.assign(section, titled('Section', { Parent: chapter, A: action }));
  catalog.set(name('Outlines'), root);
  catalog.set(name('OpenAction'), context.obj([pages[1]?.ref, 'Fit']));
  return Buffer.from(await document.save({ useObjectStreams: false }));
}

/**
 * “ö” and “ß” take two bytes each in UTF-8, so the judge notices if the content of the file is
 * encoded anew.
 */
const ATTACHED = 'Größe, 4711';

/** A note with its window and an answer, a highlighted word, and one file attached to the page, another to the document. */
async function commentedDocument(): Promise<Buffer> {
  const document = await PDFDocument.create();
  const { context } = document;
  const page = document.addPage([400, 300]);
  page.drawText('Margaret Ellison', {
    x: 50,
    y: 200,
    size: 14,
    font: await document.embedFont(StandardFonts.Helvetica),
  });
  // Note and window point at each other, and the answer at the note, so their references have to
  // be there first.
  const note = context.nextRef();
  const popup = context.nextRef();
  const answer = context.nextRef();
  const comment = (Subtype: string, Contents: string, Rect: number[], more: object = {}) =>
    context.obj({ Type: 'Annot', Subtype, Contents: PDFString.of(Contents), Rect, ...more });
  context.assign(note, comment('Text', 'Is she still here?', [20, 200, 40, 220], { Popup: popup }));
  context.assign(popup, comment('Popup', '', [200, 100, 300, 150], { Parent: note }));
  // Viewers show answers in the window of what they answer, and nothing of them on the page.
  context.assign(answer, comment('Text', 'Since 1998.', [20, 200, 40, 220], { IRT: note, F: 30 }));
  // The corners of the marked words: the two upper ones from left to right, then the two lower
  // ones.
  const QuadPoints = [50, 212, 150, 212, 50, 198, 150, 198];
  const highlight = comment('Highlight', 'Check this name', [50, 198, 150, 212], { QuadPoints, C: [1, 1, 0] });
  const content = context.register(context.stream(Buffer.from(ATTACHED)));
  // This file hangs on a sign on the page and names neither its type nor its relation to the
  // document. The letter attached below names both.
  const FS = { Type: 'Filespec', F: PDFString.of('values.csv'), EF: { F: content }, Desc: PDFString.of('All values') };
  const file = comment('FileAttachment', 'The values', [300, 200, 320, 220], { FS });
  for (const each of [note, popup, answer, context.register(highlight), context.register(file)])
    page.node.addAnnot(each);
  const letter = { mimeType: 'text/plain', afRelationship: AFRelationship.Source };
  await document.attach(Buffer.from('Dear all'), 'letter.txt', letter);
  return Buffer.from(await document.save());
}

/** Says that it is an archive file, and something that only its maker understands. */
async function archiveFile(conformance: '1B' | '2B' | '3B'): Promise<Buffer> {
  const document = await PDFDocument.create();
  document.addPage([400, 300]);
  document.setTitle('Old title');
  document.setSubject('Rent & fees');
  const extension = 'xmlns:e="http://www.aiim.org/pdfa/ns/extension/" xmlns:s="http://www.aiim.org/pdfa/ns/schema#"';
  const schema = '<rdf:li rdf:parseType="Resource"><s:namespaceURI>urn:own</s:namespaceURI></rdf:li>';
  // The first description uses a property from a namespace of its own; the second names that
  // namespace in an extension schema, which is where PDF/A has such properties declared.
  const extensions = [
    '<rdf:Description rdf:about="" xmlns:own="urn:own" own:Number="4711"/>',
    `<rdf:Description rdf:about="" ${extension}><e:schemas><rdf:Bag>${schema}</rdf:Bag></e:schemas></rdf:Description>`,
  ];
  document.convertToPDFA({ conformance, extensions });
  return Buffer.from(await document.save());
}

async function signedArchive(): Promise<Buffer> {
  // Without this option pdf-lib would write its own producer and a new date of change into the
  // file while loading it.
  const document = await PDFDocument.load(await archiveFile('1B'), { updateMetadata: false });
  const { context } = document;
  const signature = { Type: 'Sig', Filter: 'Adobe.PPKLite', ByteRange: [0, 9, 20, 9], Contents: PDFHexString.of('00') };
  const field = context.register(
    context.obj({ FT: 'Sig', T: PDFString.of('Signature'), V: context.register(context.obj(signature)) }),
  );
  // The flags say that the document has signatures and that changes may only be appended. The
  // judge of set-properties holds the method to that: the source has to remain as the beginning of
  // the result.
  document.catalog.set(name('AcroForm'), context.obj({ Fields: [field], SigFlags: 3 }));
  return Buffer.from(await document.save());
}

/** A stream that ends with the sign for a new line, and whose length stands elsewhere in the file. */
function elsewhereMeasured(): Promise<Buffer> {
  // Length points at object 5, whose 13 counts the twelve signs and the carriage return, but not
  // the line feed after it. A reader that takes both for the end of the line before endstream
  // loses the thirteenth byte.
  const objects = [
    '<</Type/Catalog/Pages 2 0 R/Own 4 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 100]/Resources<<>>>>',
    '<</Length 5 0 R>>stream\ntwelve signs\r\nendstream',
    '13',
  ];
  // The numbers follow the order of the list, so “3 0 R” is its third entry, and Size is one more
  // than the last number.
  const body = objects.map((object, index) => `${index + 1} 0 obj\n${object}\nendobj`).join('\n');
  return Promise.resolve(Buffer.from(`%PDF-1.7\n${body}\ntrailer<</Root 1 0 R/Size 6>>`));
}

/** Between two letters stands the sign of a font for those that it lacks, which is a box. */
async function lackingLetter({ isBarred = false } = {}): Promise<Buffer> {
  const document = await PDFDocument.create();
  const { context } = document;
  const page = document.addPage([100, 50]);
  // The font has to be installed at this path. It is read anew on each call, so what is changed
  // for a barred font doesn't reach other cases. Eight bytes behind the tag “OS/2” in the
  // directory of the font stands where that table begins, and eight bytes into the table the
  // permission, whose value 2 forbids embedding.
  const program = readFileSync('/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf');
  // Where a font says whether it may be handed on.
  if (isBarred) program.writeUInt16BE(2, program.readUInt32BE(program.indexOf('OS/2') + 8) + 8);
  // Length1 is the length of the program before it is packed.
  const FontFile2 = context.register(context.flateStream(program, { Length1: program.length }));
  // Six capitals and a plus sign before the name mark a font as embedded in part.
  const BaseFont = isBarred ? 'ABCDEF+LiberationSans' : 'LiberationSans';
  const shape = {
    ItalicAngle: 0,
    Ascent: 905,
    Descent: -212,
    CapHeight: 729,
    StemV: 80,
    FontBBox: [-544, -303, 1302, 980],
  };
  const FontDescriptor = context.register(
    context.obj({ Type: 'FontDescriptor', FontName: BaseFont, Flags: 4, ...shape, FontFile2 }),
  );
  const CIDSystemInfo = { Registry: PDFString.of('Adobe'), Ordering: PDFString.of('Identity'), Supplement: 0 };
  // No widths are listed, so each sign takes the default of 750 thousandths, which is 15 points at
  // size 20. The places that the judges look at follow from that.
  const letters = { Type: 'Font', Subtype: 'CIDFontType2', BaseFont, CIDSystemInfo, FontDescriptor, DW: 750 };
  const font = { Type: 'Font', Subtype: 'Type0', BaseFont, Encoding: 'Identity-H', DescendantFonts: [letters] };
  // Gives the codes 0024 to 003d the letters from “A” on, so 0024 is “A” and 0025 is “B”. Code
  // 0000, the sign for missing letters, gets no meaning.
  const meanings =
    'begincmap 1 begincodespacerange<0000><ffff>endcodespacerange 1 beginbfrange<0024><003d><0041>endbfrange';
  const ToUnicode = context.register(context.stream(`${meanings} endcmap`));
  page.node.setFontDictionary(name('F'), context.register(context.obj({ ...font, ToUnicode })));
  // “$” is the byte 24 in hexadecimal, so the first string holds the codes 0024 and 0000, and 0025
  // follows. On the page that is “A”, the box and “B”.
  page.node.addContentStream(
    context.register(context.stream('BT /F 20 Tf 10 20 Td [(\\0$\\000\\000) -10 <0025>] TJ ET')),
  );
  return Buffer.from(await document.save());
}

/**
 * Size, turn and boxes of the first four pages, which are all that turnedDocument has. The blank
 * in the filter leaves out the line that counts the pages, as it begins with “Pages:”.
 */
const framesOf = (pdf: Buffer): string[] =>
  execFileSync('pdfinfo', ['-box', '-l', '4', '-'], { input: pdf, encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.startsWith('Page '));

export const ARCHIVE_CASES: MethodCase[] = [
  {
    name: 'each page keeps its place, size and turn, its links and its bookmarks, and the first to be shown',
    method: 'to-pdfa',
    document: turnedDocument,
    judge: ([file], source) => {
      const pdf = file?.bytes ?? Buffer.alloc(0);
      assert.equal(faults(pdf), '');
      assert.deepEqual(framesOf(pdf), framesOf(source));
      // Objects may get new numbers, so references are taken out before the bookmarks are
      // compared.
      const [kept, known] = [pdf, source].map((bytes) => JSON.stringify(facts(bytes).outlines).replace(/\d+ 0 R/g, ''));
      assert.equal(kept, known);
      // Four links and the chapter name a place; the section has an action instead.
      assert.equal(unpacked(pdf).match(/\/Dest \(place \d+\)/g)?.length, 5);
      assert.match(unpacked(pdf), /\/OpenAction \[/);
      const before = pictures(source);
      const after = pictures(pdf);
      before.forEach((page, index) => {
        const other = after[index];
        const places = Array.from(
          { length: page.width * page.height },
          (_, at) => [at % page.width, Math.floor(at / page.width)] as const,
        );
        // Compares only the red part. The limit of 128, half its range, lets smoothed edges pass,
        // and 999 makes every place differ if the page is missing from the result.
        const differing = places.filter(([x, y]) => Math.abs(page.at(x, y)[0] - (other?.at(x, y)[0] ?? 999)) > 128);
        assert(differing.length < 400, `page ${index + 1}: ${differing.length} places differ`);
      });
    },
  },
  {
    name: 'comments and attached files stay, with all that they say',
    method: 'to-pdfa',
    params: { conformance: '3b' },
    document: commentedDocument,
    judge: ([file], source) => {
      const pdf = file?.bytes ?? Buffer.alloc(0);
      assert.equal(faults(pdf), '');
      const content = unpacked(pdf);
      for (const text of [
        'Is she still here?',
        'Since 1998.',
        'Check this name',
        'The values',
        'All values',
        ATTACHED,
      ]) {
        // The unpacked content is compared byte by byte as latin1, so the expected text is brought
        // into the same form: the two bytes of “ö” in UTF-8 become two signs.
        assert(content.includes(Buffer.from(text).toString('latin1')), `“${text}” is missing`);
      }
      // Five annotations: note, window, answer, highlight and file. The answer points at its note
      // and the note at its window, which makes two references. Only letter.txt came with a
      // relation and a type, so the method has to add both for values.csv to reach two of each.
      // Capitals matter: “Text” is a note, “text#2fplain” the type of a file.
      for (const [entry, count] of [
        ['/Subtype /(Text|Popup|Highlight|FileAttachment)', 5],
        ['/(IRT|Popup) \\d+ 0 R', 2],
        ['/AFRelationship /(Source|Unspecified)', 2],
        ['/Subtype /(text#2fplain|application#2foctet-stream)', 2],
      ] as const) {
        assert.equal(content.match(new RegExp(entry, 'g'))?.length, count, entry);
      }
      const [before] = pictures(source);
      const [after] = pictures(pdf);
      // Yellow has almost no blue, the third number. In the picture y counts from the top, so 90
      // is 210 on this page of 300, between the 198 and 212 of the highlight.
      assert(before && after && after.at(100, 90)[2] < 100 && before.at(100, 90)[2] < 100);
    },
  },
  {
    name: 'files are named that the wanted kind of archive file can’t hold',
    method: 'to-pdfa',
    document: commentedDocument,
    refusal: /2 files, such as “letter.txt”, .* PDF\/A-2b can’t hold them. Choose PDF\/A-3b/,
  },
  {
    name: 'a film is no part of an archive file, and doesn’t vanish without a word',
    method: 'to-pdfa',
    params: { conformance: '3b' },
    // An annotation of the kind Screen whose action is a Rendition is the way a PDF plays a film.
    document: async () => {
      const document = await PDFDocument.create();
      const film = { Type: 'Annot', Subtype: 'Screen', Rect: [0, 0, 9, 9], A: { S: 'Rendition', R: { S: 'MR' } } };
      document.addPage().node.addAnnot(document.context.register(document.context.obj(film)));
      return Buffer.from(await document.save());
    },
    refusal: /a film, .* Put “Flatten PDF” before this step/,
  },
  {
    name: 'an archive file keeps what only its maker understands',
    method: 'to-pdfa',
    params: { conformance: '3b' },
    document: () => archiveFile('3B'),
    judge: ([file]) => {
      // With the flag g, match returns all finds in the order of the content. So each mark has to
      // be there once, in this order, and the part has to be 3 as asked for by the params.
      const marks = unpacked(file?.bytes ?? Buffer.alloc(0)).match(/own:Number="4711"|<pdfaid:part>.|Old title/g);
      assert.deepEqual(marks, ['own:Number="4711"', '<pdfaid:part>3', 'Old title']);
    },
  },
  ...(['1B', '2B'] as const).map((conformance): MethodCase => ({
    name: `PDF/A-${conformance} remains what it says`,
    method: 'optimize',
    // The streams come uncompressed, so that optimize has something to save and the result has to
    // be shorter.
    document: async () => rewritten(await archiveFile(conformance), '--stream-data=uncompress'),
    judge: ([file], source) => {
      const pdf = file?.bytes.toString('latin1') ?? '';
      assert(pdf.length < source.length);
      // PDF/A wants an end of line before endstream, also for streams that have been packed anew.
      assert.doesNotMatch(pdf, /[^\n]endstream/);
      // The first kind knows no packed objects.
      assert.equal(pdf.includes('/Type /ObjStm'), conformance === '2B');
    },
  })),
  {
    name: 'an attached archive file may stay',
    method: 'to-pdfa',
    // Without params the target is PDF/A-2b, as the refusal of the commented document shows. That
    // kind takes attached files if they are archive files themselves.
    document: async () => {
      const document = await PDFDocument.create();
      document.addPage([400, 300]);
      await document.attach(await archiveFile('1B'), 'contract.pdf');
      return Buffer.from(await document.save());
    },
    judge: ([file]) => assert.match(unpacked(file?.bytes ?? Buffer.alloc(0)), /\/EmbeddedFiles/),
  },
  ...(
    [
      ['an archive file', () => archiveFile('1B')],
      ['an archive file for the web', async () => rewritten(await archiveFile('2B'), '--linearize')],
      ['a packed archive file', async () => rewritten(await archiveFile('3B'), '--object-streams=generate')],
      ['a signed archive file', signedArchive],
    ] as const
  ).map(([kind, document]): MethodCase => ({
    name: `${kind} remains one, and says the new title everywhere`,
    method: 'set-properties',
    params: { title: 'Miete & <Größe>', author: 'José Ñandú' },
    document,
    judge: async ([file], source) => {
      const pdf = file?.bytes ?? Buffer.alloc(0);
      assert.equal(faults(pdf), '');
      // A signature holds for these bytes.
      if (document === signedArchive) assert(pdf.subarray(0, source.length).equals(source));
      else assert.doesNotMatch(unpacked(pdf), /Old title/);
      // The subject isn't among the params, so it has to be the old one.
      const changed = await PDFDocument.load(pdf, { updateMetadata: false });
      assert.deepEqual([changed.getTitle(), changed.getSubject()], ['Miete & <Größe>', 'Rent & fees']);
      // getContents returns the bytes as they are stored, so the packet can be read only if the
      // metadata lie in the file uncompressed.
      const record = changed.catalog.lookup(name('Metadata')) as PDFRawStream;
      const packet = Buffer.from(record.getContents()).toString('utf8');
      // Within XML “&” and “<” have to be escaped, whereas “>” may stand either way.
      assert.match(packet, /<pdfaid:part>\d.*>Miete &amp; &lt;Größe(>|&gt;)<.*>José Ñandú</s);
      assert.match(packet, /Rent &amp; fees.*own:Number="4711"/s);
      // Holds for the signed file as well: its earlier bytes still contain the old title, but the
      // metadata that the catalog points at now must not.
      assert.doesNotMatch(packet, /Old title/);
      // The first kind knows no packed tables.
      if (packet.includes('<pdfaid:part>1')) assert.doesNotMatch(pdf.toString('latin1'), /\/Type \/XRef/);
    },
  })),
  {
    name: 'a title that is a number and an author that is a list are none',
    method: 'to-pdfa',
    document: async () => {
      const document = await PDFDocument.create();
      const { context } = document;
      document.addPage([300, 100]);
      // The entries are set by hand, because setTitle and setAuthor would write proper text.
      context.trailerInfo.Info = context.obj({ Title: 2026, Author: ['A', 'B'], Subject: PDFString.of('Rent') });
      return Buffer.from(await document.save());
    },
    judge: async ([file]) => {
      const pdf = file?.bytes ?? Buffer.alloc(0);
      assert.equal(faults(pdf), '');
      const changed = await PDFDocument.load(pdf, { updateMetadata: false });
      assert.deepEqual([changed.getTitle(), changed.getSubject()], [undefined, 'Rent']);
    },
  },
  {
    name: 'no stream loses its last byte',
    method: 'set-properties',
    document: elsewhereMeasured,
    judge: ([file]) => assert.match(unpacked(file?.bytes ?? Buffer.alloc(0)), /twelve signs\r/),
  },
  {
    name: 'a letter that the font lacks looks as before, and the others can be found',
    method: 'to-pdfa',
    document: () => lackingLetter(),
    judge: ([file], source) => {
      const pdf = file?.bytes ?? Buffer.alloc(0);
      // At most one blank may take the place of the missing letter in the text.
      assert.match(text(pdf), /^A\s?B/);
      const [before] = pictures(source);
      const [after] = pictures(pdf);
      assert(before && after);
      // These 60 × 20 places, from 10, 12 on, take in the three signs: “A” from x 10 to 25, the
      // box up to 40 and “B” after it.
      const places = Array.from({ length: 60 * 20 }, (_, at) => [10 + (at % 60), 12 + Math.floor(at / 60)] as const);
      const differing = places.filter(([x, y]) => Math.abs(before.at(x, y)[1] - after.at(x, y)[1]) > 100);
      // Two pictures that both lack the box would be alike, so some dark places have to be found
      // where it belongs.
      const box = places.filter(([x, y]) => x > 25 && x < 35 && after.at(x, y)[1] < 200);
      assert(differing.length < 5 && box.length > 10, `${differing.length} places differ, ${box.length} are dark`);
    },
  },
  {
    name: 'letters that are drawings stay as large as they were',
    method: 'to-pdfa',
    params: { conformance: '1b' },
    document: async () => {
      const document = await PDFDocument.create();
      const { context } = document;
      const page = document.addPage([100, 50]);
      // The numbers before d1 are the width to move on by and the corners of the box. The drawing
      // itself is a filled rectangle, 500 wide and 700 high; with the matrix of 0.001 and size 20
      // that is 10 by 14 points.
      const drawing = context.register(context.stream('600 0 50 0 550 700 d1 50 0 500 700 re f'));
      const size = { FontMatrix: [0.001, 0, 0, 0.001, 0, 0], FontBBox: [0, 0, 600, 700] };
      const Encoding = { Type: 'Encoding', Differences: [65, 'A'] };
      const letters = {
        CharProcs: { A: drawing },
        Encoding,
        FirstChar: 65,
        LastChar: 65,
        Widths: [600],
        Resources: {},
      };
      const font = context.register(context.obj({ Type: 'Font', Subtype: 'Type3', ...size, ...letters }));
      page.node.setFontDictionary(name('F'), font);
      page.node.addContentStream(context.register(context.stream('BT /F 20 Tf 10 10 Td (AA) Tj ET')));
      return Buffer.from(await document.save());
    },
    judge: ([file], source) => {
      const pdf = file?.bytes ?? Buffer.alloc(0);
      assert.match(text(pdf), /AA/);
      const [before] = pictures(source);
      const [after] = pictures(pdf);
      // The first rectangle reaches from x 11 to 21 and, counted from the top of the 50 points,
      // from 26 to 40. So 15, 30 lies within it.
      assert(before && after && before.at(15, 30)[0] < 50 && after.at(15, 30)[0] < 50);
      // This place lies 6 points above the letter and would turn dark if the letter grew.
      assert(before.at(15, 20)[0] > 200 && after.at(15, 20)[0] > 200);
    },
  },
  {
    name: 'what a font writes that may not be handed on can still be read and found',
    method: 'to-pdfa',
    document: () => lackingLetter({ isBarred: true }),
    judge: ([file], source) => {
      const pdf = file?.bytes ?? Buffer.alloc(0);
      assert.match(text(pdf), /^A.?B/);
      // Neither a font program nor the name of a font may be left. A font made of drawings needs
      // neither and can still say which letters it means.
      assert.doesNotMatch(unpacked(pdf), /\/FontFile|\/BaseFont/);
      const [before] = pictures(source);
      const [after] = pictures(pdf);
      assert(before && after && Math.abs(before.at(16, 27)[1] - after.at(16, 27)[1]) < 100);
    },
  },
  {
    name: 'invisible words stay where they were recognised, also beside others',
    method: 'to-pdfa',
    document: async () => {
      const document = await PDFDocument.create();
      const page = document.addPage([400, 300]);
      page.node.setFontDictionary(name('F'), (await document.embedFont(StandardFonts.Helvetica)).ref);
      // 3 Tr makes the second text invisible, as text recognition lays it over a scan. Its font
      // has size 1 and gets its 16 points from the matrix.
      const words = document.context.stream(
        'BT /F 20 Tf 50 90 Td (Seen) Tj /F 1 Tf 3 Tr -0.1 Tc 16 0 0 16 50 50 Tm (ESCROW INSTRUCTIONS) Tj ET',
      );
      page.node.addContentStream(document.context.register(words));
      return Buffer.from(await document.save());
    },
    // If the size moves from the matrix into the font, the spacing has to grow with it: -0.1 × 16
    // = -1.6. Otherwise the words would become wider than what they lie on.
    judge: ([file]) => assert.match(unpacked(file?.bytes ?? Buffer.alloc(0)), /-1\.6 Tc/),
  },
];
