/*
 * Lists cases about letters that are hard to find, draw or keep: names without their font, scripts
 * read from the right, joined letters and second fonts. Some documents are written by hand as PDF
 * source in `nameWithoutFont`, others come from Word files by way of `converted` or are drawn with
 * pdf-lib. Each case then judges the result by its text, its drawn pixels or its unpacked content,
 * or expects a refusal. The cases share no state, as each makes its document anew when called.
 */
import assert from 'node:assert/strict';
import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib';
import { strFromU8, unzipSync } from 'fflate';
import sharp from 'sharp';
import { pictures, text, unpacked } from '../../../paxlin/fixtures/judges';
import { converted } from './conversion-cases';
import type { MethodCase, ResultFile } from './method-cases';
import { paragraph, wordFile } from './office-files';
import { closeLines } from './samples';

/**
 * `nameWithoutFont` compares its argument with these constants to choose font and encoding, so
 * another name would be treated like the Arabic one.
 */
const JAPANESE = '田中太郎';
const ARABIC = 'محمد';
const CZECH = 'Uvolnění';

/** A name whose font the document doesn't bring; for the Arabic one, no font of another program will do. */
function nameWithoutFont(name: string): Buffer {
  const isJapanese = name === JAPANESE;
  const [font, collection, encoding] = isJapanese
    ? ['HeiseiMin-W3', 'Japan1', 'UniJIS-UCS2-H']
    : ['ArialMT', 'Identity', 'Identity-H'];
  // The length is counted in characters, which equals bytes only because the contents passed in
  // are plain ASCII.
  const stream = (content: string): string => `<</Length ${content.length}>>stream\n${content}\nendstream`;
  // The place in this list gives the object number, counted from 1, and the references rely on it:
  // the page is 3, its content 4, the font 5. The name is written as big-endian UTF-16, two bytes
  // a letter, so م becomes 0645. With a width of 1000 each letter takes 30 points at size 30, so
  // four letters reach from x 40 to 160.
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 100]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>',
    stream(`BT/F 30 Tf 40 40 Td<${Buffer.from(name, 'utf16le').swap16().toString('hex')}>Tj ET`),
    `<</Type/Font/Subtype/Type0/BaseFont/${font}/Encoding/${encoding}/DescendantFonts[6 0 R]/ToUnicode ${name === CZECH ? '/Identity-H' : '8 0 R'}>>`,
    `<</Type/Font/Subtype/CIDFontType2/BaseFont/${font}/DW 1000/CIDSystemInfo<</Registry(Adobe)/Ordering(${collection})/Supplement 0>>/FontDescriptor 7 0 R>>`,
    `<</Type/FontDescriptor/FontName/${font}/Flags 4/FontBBox[0 -200 1000 900]/ItalicAngle 0/Ascent 900/Descent -200/StemV 80>>`,
    stream(
      'begincmap 1 begincodespacerange<0000><ffff>endcodespacerange 1 beginbfrange<0600><06ff><0600>endbfrange endcmap',
    ),
  ];
  const body = objects.map((object, index) => `${index + 1} 0 obj\n${object}\nendobj`).join('\n');
  // No table of offsets is written, so a reader finds the objects by their “n 0 obj” marks. The
  // size is 9 because number 0 counts beside the eight objects.
  return Buffer.from(`%PDF-1.7\n${body}\ntrailer<</Root 1 0 R/Size 9>>`);
}

/**
 * Without a file this gives an empty buffer, so the failure comes from the check that reads it.
 */
const only = ([file]: ResultFile[]): Buffer => file?.bytes ?? Buffer.alloc(0);

export const LETTER_CASES: MethodCase[] = [
  ...[
    [JAPANESE, JAPANESE],
    // It stands in the document from right to left.
    [ARABIC, 'دمحم'],
  ].map(([name = '', read]): MethodCase => ({
    name: `“${name}” is found as high as it is, without its font`,
    method: 'text-bounding-boxes',
    params: { queries: [{ text: read }] },
    document: () => Promise.resolve(nameWithoutFont(name)),
    judgeData: ({ textBoxes }) => {
      // This takes the first box, however deep it lies in the data. Without one all sides become
      // 0, and the check below fails.
      const [, box = '[]'] = /"boundingBox":(\[[^\]]+\])/.exec(JSON.stringify(textBoxes)) ?? [];
      const [x = 0, y = 0, width = 0, height = 0] = JSON.parse(box) as number[];
      // The four letters stand from x 40 to 160, and their baseline, 40 above the foot of a page
      // of 100, is 60 from the top. The box has to cover nearly all of that width, and the height
      // from 45 to 58.
      assert(x < 45 && x + width > 155 && y < 45 && y + height > 58, box);
    },
  })),
  {
    name: 'a page shows names whose font it lacks',
    method: 'to-png',
    document: () => Promise.resolve(nameWithoutFont(JAPANESE)),
    judge: async (result) => {
      const { channels } = await sharp(only(result)).stats();
      // An empty white page has no value below 255; one dark place in one channel is enough to
      // show that something was drawn.
      assert(channels.some(({ min }) => min < 50));
    },
  },
  {
    name: 'PDF/A shows the right name where the font is missing',
    method: 'to-pdfa',
    document: () => Promise.resolve(nameWithoutFont(JAPANESE)),
    judge: (result, source) => {
      // Text and look are checked apart, since a file can hold the right characters and draw wrong
      // shapes, or the other way round.
      assert.match(text(only(result)), new RegExp(JAPANESE));
      const [before] = pictures(source);
      const [after] = pictures(only(result));
      assert(before && after);
      // These are the 3600 places around the four letters, row by row: number 125 is x 45, y 36.
      // Fewer than 180 of them may differ by more than half the range of brightness.
      const places = Array.from({ length: 120 * 30 }, (_, at) => [40 + (at % 120), 35 + Math.floor(at / 120)] as const);
      const differing = places.filter(([x, y]) => Math.abs(before.at(x, y)[1] - after.at(x, y)[1]) > 128);
      assert(differing.length < places.length / 20, `${differing.length} places differ`);
    },
  },
  {
    name: 'PDF/A shows the letters of a font that everybody has',
    method: 'to-pdfa',
    document: () => Promise.resolve(nameWithoutFont(CZECH)),
    judge: async (result) => {
      // The letters are set 30 points apart, wider than most are, so a reader may put spaces
      // between them; these are dropped before comparing.
      assert.match(text(only(result)).replace(/\s/g, ''), new RegExp(CZECH));
      // The source can't serve as the model here, so the wanted look is drawn anew, with the same
      // start, size and step of 30 points.
      const wanted = await PDFDocument.create();
      const page = wanted.addPage([300, 100]);
      const font = await wanted.embedFont(StandardFonts.Helvetica);
      // The last letters aren't among those of the standard font.
      Array.from('Uvoln').forEach((letter, index) =>
        page.drawText(letter, { x: 40 + 30 * index, y: 40, size: 30, font }),
      );
      const [before] = pictures(Buffer.from(await wanted.save()));
      const [after] = pictures(only(result));
      assert(before && after);
      // Only the first five letters are compared, 5 times 30 points wide; of these 4500 places
      // fewer than 150 may differ.
      const places = Array.from({ length: 150 * 30 }, (_, at) => [40 + (at % 150), 35 + Math.floor(at / 150)] as const);
      const differing = places.filter(([x, y]) => Math.abs(before.at(x, y)[1] - after.at(x, y)[1]) > 128);
      assert(differing.length < places.length / 30, `${differing.length} places differ`);
    },
  },
  {
    name: 'a wrong letter is never archived',
    method: 'to-pdfa',
    document: () => Promise.resolve(nameWithoutFont(ARABIC)),
    refusal: /lacks the font/,
  },
  {
    name: 'PDF/A can be searched for letters that are drawn as one',
    method: 'to-pdfa',
    document: () => {
      // Word takes `ascii` for the basic letters and `hAnsi` for others such as Ł, so both are set
      // to keep one font.
      const font = '<w:rPr><w:rFonts w:ascii="Carlito" w:hAnsi="Carlito"/></w:rPr>';
      return converted(wordFile(paragraph(`${font}<w:t>Parties (Łukasz)</w:t>`)), 'docx', 'pdf');
    },
    judge: (result) => assert.match(text(only(result)), /Parties \(Łukasz\)/),
  },
  {
    name: 'a name that is read from the right lies in one box',
    method: 'text-bounding-boxes',
    params: { queries: [{ text: 'משה כהן' }] },
    document: () => converted(wordFile(paragraph('<w:t>הדייר משה כהן חתם</w:t>')), 'docx', 'pdf'),
    // One box means that the two words weren't reported apart. Empty boxes and those with a minus
    // sign aren't matched, and no match at all fails too.
    judgeData: ({ textBoxes }) => assert.equal(JSON.stringify(textBoxes).match(/boundingBox":\[[^\]-]+\]/g)?.length, 1),
  },
  {
    name: 'words beside a box can still be found in scripts that join their letters',
    method: 'redact',
    params: { redactions: [{ pageIndex: 0, boundingBox: [300, 300, 50, 20] }] },
    document: () => converted(wordFile(paragraph('<w:t>किरायेदार है</w:t>')), 'docx', 'pdf'),
    judge: (result) => assert.match(text(only(result)), /किरायेदार है/),
  },
  {
    name: 'a font that was made for a name doesn’t spell it any longer',
    method: 'redact',
    params: { redactions: [{ pageIndex: 0, boundingBox: [60, 70, 200, 15] }] },
    document: () => {
      // Only the name is bold, so the bold font has no other use in the document once the name is
      // gone.
      const name = paragraph('<w:rPr><w:b/></w:rPr><w:t>Ellison</w:t>');
      return converted(wordFile(`${name}${paragraph('<w:t>stays</w:t>')}`), 'docx', 'pdf');
    },
    judge: (result, source) => {
      // Without this check of the source, the next one would also pass if the font had never been
      // there.
      assert.match(unpacked(source), /BaseFont.*Bold/);
      assert.doesNotMatch(unpacked(only(result)), /BaseFont.*Bold/);
      assert.match(text(only(result)), /^\s*stays\s*$/);
    },
  },
  {
    name: 'text stays text where a page draws it from somewhere else',
    method: 'redact',
    params: { redactions: [{ pageIndex: 0, boundingBox: [50, 51, 68, 15] }] },
    document: async () => {
      const inner = await closeLines('Paying a gypsy', 'Mary Ellison lives here');
      const document = await PDFDocument.create();
      const [source] = (await PDFDocument.load(inner)).getPages();
      assert(source);
      // The matrix moves the page 30 points to the right, so the box over the name begins at x 50
      // instead of 20.
      const moved = await document.embedPage(source, undefined, [1, 0, 0, 1, 30, 0]);
      document.addPage([400, 200]).drawPage(moved);
      return Buffer.from(await document.save());
    },
    judge: (result) => assert.match(text(only(result)), /Paying a gypsy\s+lives here/),
  },
  ...[
    ['names that are read from the right stay whole', 'Tenant محمد المصري signed'],
    [
      'a line that is read from the right keeps its order',
      'ביום 12 במאי תתקיים אסיפה בנושא CleanTech Israel, בשעה 18:00.',
    ],
    ['signs stay that part the letters of a word', 'اعضا می‌توانند کتاب بگیرند'],
    // Caladea lacks some of these, and draws accents by themselves.
    [
      'words stay whole with the letters of a second font',
      'Văn phòng sẽ chuyển đến số 27 đường Nguyễn Huệ, thắc mắc xin gửi về đây',
    ],
  ].map(([name = '', line = '']): MethodCase => ({
    name,
    method: 'to-docx',
    document: () => {
      const font = '<w:rPr><w:rFonts w:ascii="Caladea" w:hAnsi="Caladea" w:cs="DejaVu Sans"/></w:rPr>';
      const text = paragraph(`${font}<w:t>${line}</w:t>`);
      // The first letter alone decides: a line that begins with “Tenant” stays a paragraph from
      // left to right, though Arabic follows.
      const isLeftward = /^[\p{sc=Hebrew}\p{sc=Arabic}]/u.test(line);
      // The `$&` puts the matched tag back, so that the paragraph's properties come right after
      // it, where Word expects them before the text.
      const written = isLeftward ? text.replace('<w:p>', '$&<w:pPr><w:bidi/></w:pPr>') : text;
      return converted(wordFile(written), 'docx', 'pdf');
    },
    judge: (result) => {
      // If the entry is missing, the content is empty and the comparison fails.
      const { 'word/document.xml': content = new Uint8Array() } = unzipSync(only(result));
      // With the tags taken out, the pieces of a line that was split into several runs join again,
      // so only letters and their order count.
      assert.equal(
        strFromU8(content)
          .replace(/<[^>]+>/g, '')
          .trim(),
        line,
      );
    },
  })),
];
