/*
 * Checks how `readPage` turns the drawing commands of a page into words and lines. Each test
 * writes a small content stream, which `readContent` puts on a page of a new PDF, saves, and opens
 * again with the reader's own library. `wordsIn` joins the words found with blanks, so one string
 * shows their order, what was left out and where words were parted. Positions in the streams are
 * points from the lower left corner, and many are chosen to the tenth from the widths of
 * Helvetica's letters.
 */
import { PDFDocument, PDFName, StandardFonts } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { PdfDocument } from '../../pdfium';
import type { Word } from '../lines';
import { readPage } from './page-content';
import type { PageContent } from './page-content';

/**
 * `words` goes into a PDF string as it is: a backslash begins an octal code there, and a lone
 * parenthesis would break the string.
 */
const text = (x: number, y: number, words: string): string => `BT /F 10 Tf ${x} ${y} Td (${words}) Tj ET `;

const wordsIn = async (content: string, drawings?: Record<string, string>): Promise<string> =>
  (await readWords(content, drawings)).map((word) => word.text).join(' ');

const readWords = async (content: string, drawings?: Record<string, string>): Promise<Word[]> =>
  (await readContent(content, drawings)).words;

/** A page of 600 by 600 points; a font may consist of drawings. */
async function readContent(content: string, drawings: Record<string, string> = {}): Promise<PageContent> {
  const drawing = await PDFDocument.create();
  const { node } = drawing.addPage([600, 600]);
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: StandardFonts.Helvetica };
  const { context } = drawing;
  // The matrix turns the y axis over, so these letters are drawn upward with negative heights. A
  // width of 600 is 6 points at size 10. The 14 widths belong to the codes 44 to 57; the comma, as
  // the first, has 250.
  const drawn = {
    ...{ Type: 'Font', Subtype: 'Type3', FontBBox: [0, 0, 1, 0], FontMatrix: [0.001, 0, 0, -0.001, 0, 0] },
    FontDescriptor: { Type: 'FontDescriptor', FontName: 'T', Flags: 4 },
    CharProcs: Object.fromEntries(
      Object.entries(drawings).map(([name, drawn]) => [name, context.register(context.stream(drawn))]),
    ),
    Encoding: { Type: 'Encoding', Differences: [44, 'comma', 49, 'one', 57, 'nine'] },
    ...{ FirstChar: 44, LastChar: 57, Widths: Array.from({ length: 14 }, (_, at) => (at === 0 ? 250 : 600)) },
  };
  // With `G`, new paint is multiplied with what lies below, so white changes nothing.
  node.set(PDFName.of('Resources'), context.obj({ Font: { F: font, T: drawn }, ExtGState: { G: { BM: 'Multiply' } } }));
  node.set(PDFName.of('Contents'), drawing.context.register(drawing.context.flateStream(content)));
  const document = PdfDocument.open(await drawing.save());
  // The result is used after the document is closed, so it must not depend on the open page.
  const page = document.page(0, readPage);
  document.close();
  return page;
}

it('leaves out words that are cut off on any side, and keeps those whole of which half is seen', async () => {
  const around = [text(210, 100, 'below'), text(210, 500, 'above'), text(100, 250, 'left'), text(450, 250, 'right')];
  // The number is about 78 points wide and starts at 350, so the clip's edge at 400 leaves some 50
  // of them in sight, more than half.
  const inside = [text(210, 250, 'seen'), text(350, 250, '1,063,134,773.52')];
  expect(await wordsIn(`200 200 200 200 re W n ${[...around, ...inside].join('')}`)).toBe('seen 1,063,134,773.52');
});

it('parts texts of which one is cut off where the next begins', async () => {
  // At size 10 the word ends near 142.8, but the clip stops at 140. The next text starts at 143, a
  // gap far too narrow for a blank, so it is the cut that parts them.
  const cut = `q 90 90 50 30 re W n ${text(100, 100, 'Parenting')}Q `;
  expect(await wordsIn(`${cut}${text(143, 100, 'self-employed')}`)).toBe('Parenting self-employed');
});

it('lets a text begin where no blank is written, unless the page justifies its lines so', async () => {
  // Each `|` becomes a jump of 300 thousandths of the size, 3 points, which is about as wide as a
  // blank; no blank is written there.
  const written = (...lines: string[]) =>
    lines
      .map((line, at) => `BT /F 10 Tf 100 ${400 - 14 * at} Td [(${line.replaceAll('|', ')-300(')})] TJ ET `)
      .join('');
  const beginsIn = async (content: string): Promise<string[]> =>
    (await readWords(content)).filter(({ isFirst }) => isFirst).map((word) => word.text);
  expect(await beginsIn(written('3|Paper towels', '4|Pencils and pens', 'Total of all'))).toEqual([
    '3',
    'Paper',
    '4',
    'Pencils',
    'Total',
  ]);
  // All four lines have such a jump here, so it counts as the page's spacing, and not even the
  // words that open the lines are marked as first.
  const justified = [
    'The owners|of the harbour',
    'have met|today, and all',
    'of them|want to keep',
    'it open|to the public',
  ];
  expect(await beginsIn(written(...justified))).toEqual([]);
});

it('leaves out what is painted over, and keeps what is written above that or shines through it', async () => {
  // A white box from 95 to 195 that covers the text; the color then goes back to black for what
  // follows.
  const box = '1 g 95 95 100 20 re f 0 g ';
  expect(await wordsIn(`${text(100, 100, 'old value')}${box}${text(100, 100, 'new')}`)).toBe('new');
  expect(await wordsIn(`${text(100, 100, 'marked')} /G gs ${box}`)).toBe('marked');
});

it('parts words where a line leaves white that is narrower than its blanks', async () => {
  // The jump is 180 thousandths of 12, about 2.2 points, while a blank in this font takes 3.3.
  expect(await wordsIn('BT /F 12 Tf 100 100 Td [(all schools, colleges,)-180(and)] TJ ET')).toBe(
    'all schools, colleges, and',
  );
});

it('puts an accent on the letter below it, not on one in the line above', async () => {
  // Code 301 is the grave accent in Helvetica's own encoding. At 101.1 it is centred on the `e`,
  // whose baseline it shares, while the `o` stands just 8 points higher.
  expect(await wordsIn([text(100, 108, 'o'), text(100, 100, 'e'), text(101.1, 100, '\\301')].join(''))).toBe('o è');
});

it('keeps initials apart that are typed with blanks', async () => {
  expect(await wordsIn(text(100, 100, 'for A J B S Land'))).toBe('for A J B S Land');
});

it('shows numbers of a font that has no letters for them as they are drawn, not as text', async () => {
  // The two octal codes have no letter in the font's encoding. The plain `<` in the same text is
  // left out with them.
  expect(await wordsIn(`${text(100, 100, 'Term')}${text(140, 100, '\\027\\023<')}`)).toBe('Term');
});

it('sees no blank where letters stand on it', async () => {
  // The `R` reaches from 100 to 107.2, so the blank at 102 lies wholly within it, and the rest of
  // the word follows without a gap.
  const letters = [text(100, 100, 'R'), text(102, 100, ' '), text(107.2, 100, 'egistered')];
  expect(await wordsIn(letters.join(''))).toBe('Registered');
});

it('keeps a word in its line whose low quote is a lowered high one', async () => {
  // Code 272 is the closing quote. Lowered by 5 points it reads as the opening low one, though it
  // then hangs between this line and the next, 12 points below.
  const quote = 'BT /F 10 Tf 100 100 Td (Ob ) Tj -5 Ts (\\272) Tj 0 Ts (Dies ist) Tj ET ';
  expect(await wordsIn(`${quote}${text(100, 88, 'ein Text')}`)).toBe('Ob „Dies ist ein Text');
});

it('keeps a closing quote that stands before the raised number of a note', async () => {
  // The same code as a lowered quote would have, but on the baseline, so it stays a closing one.
  // The 5 is smaller and raised.
  const quote = 'BT /F 12 Tf 118 100 Td (\\272) Tj /F 7 Tf 5 Ts (5) Tj 0 Ts ET ';
  expect(await wordsIn(`${text(100, 100, 'said')}${quote}`)).toBe('said ” 5');
});

it('keeps figures together in fonts whose letters have no room beside them', async () => {
  // Two nines stand 0.4 points apart, but after a `1` the white grows to 2.2, nearly a blank. The
  // written jump leaves 4.7, and that alone may part the figures.
  const drawn = (x0: number, width: number) => `600 0 ${x0} -700 ${x0 + width} 0 d1 ${x0} -700 ${width} 700 re f`;
  const letters = { nine: drawn(20, 560), one: drawn(150, 250), comma: drawn(20, 210) };
  expect(await wordsIn('BT /T 10 Tf 100 100 Td [(99,919,999)-300(19)] TJ ET', letters)).toBe('99,919,999 19');
});

it('puts an answer into the line that it was written on', async () => {
  // The blanks to fill in start near 129.5 and are 5.56 wide each: about 5.5 of them stand before
  // `Ada` at 160, and some 26 after `Byron`. The pattern leaves room for those at the edges.
  const line = text(100, 100, `Name:${'_'.repeat(40)}`);
  expect(await wordsIn(`${line}${text(160, 102, 'Ada')}${text(181, 102, 'Byron')}`)).toMatch(
    /^Name: _{5,7} Ada Byron _{24,28}$/,
  );
});

it('reads thousands of texts within an outline of as many points in seconds', async () => {
  // A zigzag across the page used as a clip. To compare each of the 4000 texts with each of its
  // points takes 16 million steps, so costlier work per pair would show in the time.
  const outline = Array.from({ length: 4000 }, (_, at) => `${at / 7} ${at % 2 ? 0 : 600} ${at ? 'l' : 'm'}`);
  const texts = Array.from({ length: 4000 }, (_, at) => text(10 + (at % 20) * 28, 10 + Math.floor(at / 20) * 2.9, 'a'));
  const before = process.cpuUsage();
  expect(await wordsIn(`${outline.join(' ')} W n ${texts.join('')}`)).toContain('a a a');
  // The processor's time, since a busy machine is no fault.
  expect(process.cpuUsage(before).user / 1e6).toBeLessThan(15);
});

it('sees the lines of a table in its head as well, whose ground has their color, but none on white', async () => {
  const lines = [100, 200, 300].map((x) => `${x} 400 m ${x} 460 l S `).join('');
  const levels = [400, 440, 460].map((y) => `100 ${y} m 300 ${y} l S `).join('');
  // The head is filled from 440 to 460 in the color of the lines. Measured from the top of the
  // page, 140 is its upper edge; lines lost in the head would start at 160.
  const { across, down } = await readContent(`0 0 1 rg 0 0 1 RG 100 440 200 20 re f ${lines}${levels}`);
  expect([across.length, ...down.map(({ from }) => Math.round(from))]).toEqual([3, 140, 140, 140]);
  expect((await readContent(`1 1 1 RG ${lines}`)).down).toEqual([]);
});

it('reads letters once that are drawn one by one, with a shadow', async () => {
  // The grey copy lies 2 points to the right and 2 below, and is painted first.
  const letters = (by: number): string =>
    [100, 107.5, 113.5, 119].map((x, at) => text(x + by, 400 - by, 'Rosa'.charAt(at))).join('');
  expect(await wordsIn(`0.7 g ${letters(2)} 0 g ${letters(0)}`)).toBe('Rosa');
});
