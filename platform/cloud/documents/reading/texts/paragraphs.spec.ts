/*
 * Checks where `paragraphsOf` parts lines into paragraphs, how `runningText` joins two lines, and
 * when a text counts as justified. The words are placed by reckoning, so each case depends on
 * exact widths and distances: a changed letter can move the end of a line and turn the case into
 * another.
 */
import { expect, it } from 'vitest';
import { joinWords } from '../lines';
import type { Word } from '../lines';
import { paragraphsOf, runningText } from './paragraphs';
import { textOf } from './blocks';

const font = { bold: false, italic: false, family: 'Arial' };

/** Lines from this place on, with letters half as wide as they are high. */
const lines = (texts: readonly string[], [x, y]: readonly [number, number], size = 10): Word[] =>
  texts.flatMap((line, row) => {
    // One blank before the start, so that the first word stands at `x` itself. At size 10, “Quay
    // Road” from 50 on gives 50 to 70 and 73.3 to 93.3.
    let x1 = x - size / 3;
    return line.split(' ').map((text): Word => {
      const x0 = x1 + size / 3;
      x1 = x0 + (text.length * size) / 2;
      const base = y + row * 1.2 * size;
      return { text, x0, x1, y0: base - size, y1: base + size * 0.25, base, size, font };
    });
  });

/**
 * The small line begins at 64, above the foot of the heading at 66.25: their boxes overlap, and
 * only the size tells them apart.
 */
const HEADING = [...lines(['Price list'], [100, 60], 25), ...lines(['October 2031'], [140, 74])];
const ADDRESS = ['Harbour Office', 'c/o The Survey', '12, Quay Road', '4321 Eastport', 'Norland', '+32 2 123 45 67'];
const TEXT = ['The survey of the', 'harbour was nearly', 'finished when all', 'that is due for the', 'year was paid.'];
const DASH = ['The survey of the harbour', '– nearly finished and was', 'when everything had a due', 'date next year.'];
const INTRO = TEXT.slice(0, 4);
/**
 * The second text stands 16 below the last line of the first, where lines of one text are 12
 * apart.
 */
const TWO = [...lines(TEXT.slice(0, 3), [50, 100]), ...lines(['Quay Road was next,', 'to be done in May.'], [50, 140])];
/**
 * The second line keeps the usual distance of 12, but begins 20 further right.
 */
const QUESTION = [...lines(['So how were you involved'], [50, 100]), ...lines(['with the harbour?'], [70, 112])];
/** Lines of one width, but for that before the last two: no room was left there for the next word. */
const JUSTIFIED = [
  'The survey of the quay',
  'was finished by May or',
  'had then to end, after',
  'a few weeks after it.',
  'Quay Road was then the',
  'only road that was not',
  'yet done in the autumn',
  'or by June.',
];

it.each([
  [
    'two justified texts, the first of which nearly fills its last line',
    lines(JUSTIFIED, [50, 100]),
    [JUSTIFIED.slice(0, 4).join('\n'), JUSTIFIED.slice(4).join('\n')],
  ],
  ['a small line right below a heading', HEADING, ['Price list', 'October 2031']],
  ['the lines of an address', lines(ADDRESS, [50, 100]), ADDRESS],
  ['a narrow text', lines(TEXT, [50, 100]), [TEXT.join('\n')]],
  ['a text with a dash at the head of a line', lines(DASH, [50, 100]), [DASH.join('\n')]],
  [
    'an entry below a full line without a stop',
    lines([...INTRO, '◦ Quay Road'], [50, 100]),
    [INTRO.join('\n'), '◦ Quay Road'],
  ],
  ['two texts with white between them', TWO, [TEXT.slice(0, 3).join('\n'), 'Quay Road was next,\nto be done in May.']],
  ['a question that hangs', QUESTION, ['So how were you involved\nwith the harbour?']],
])('parts %s where it was parted', (_, words, texts) => {
  const paragraphs = paragraphsOf(words, { frame: { x0: 50, x1: 500 } });
  // Lines of one paragraph are joined by a line break, so each expected string is one paragraph,
  // and a wrong parting changes their number.
  expect(paragraphs.map((paragraph) => textOf([paragraph]))).toEqual(texts);
});

// A slash at the end is not enough to join: “devel/installer/” goes on with the address, as it has
// a slash before a letter, while “and” starts a new word. Hyphens within an address or between
// digits stay.
it.each([
  [
    ['see https://www.debian.org/', 'devel/installer/ for more'],
    'see https://www.debian.org/devel/installer/ for more',
  ],
  [['http:', '//hostname:631'], 'http://hostname:631'],
  [['of https://www.debian.org/', 'and others'], 'of https://www.debian.org/ and others'],
  [['at ada@quay-', 'office.org'], 'at ada@quay-office.org'],
  [['parts C15-', '16 and'], 'parts C15-16 and'],
])('joins the lines %j', (texts, text) => {
  const [first, second] = texts.map((line, row) => ({ words: lines([line], [50, 100 + 12 * row]) }));
  expect(joinWords(runningText([first, second].flatMap((line) => line ?? [])))).toBe(text);
});

it('takes a text for justified whose slanting letters reach out over its side', () => {
  // The first three lines have 14 letters and two blanks each, so all end at 126.7; the last one
  // is short.
  const words = lines(['The survey ended', 'and harbour fees', 'are fully repaid', 'to all.'], [50, 100]);
  // Only “fees” reaches 2 further, to 128.7.
  const slanting = words.map((word) => (word.text === 'fees' ? { ...word, x1: word.x1 + 2 } : word));
  expect(paragraphsOf(slanting)).toMatchObject([{ align: 'justified' }]);
});

it('takes a clause for justified whose number reaches into its text', () => {
  // The number ends at 75, just where the lower lines begin, and pushes the first line to 85. Both
  // full lines still end at 198.3.
  const words = [
    ...lines(['10.10'], [50, 100]),
    ...lines(['All fees for the harbour'], [85, 100]),
    ...lines(['are always paid in advance', 'by all.'], [75, 112]),
  ];
  expect(paragraphsOf(words)).toMatchObject([{ align: 'justified' }]);
});

it('keeps the lines of an address apart that end at one side and are nearly as wide', () => {
  const address = ['Ada Eastwood', 'Harbour Lane 2', '54321 Eastports'];
  const words = address.flatMap((line, row) => {
    const own = lines([line], [0, 100 + 12 * row]);
    // Set from 0 on, a line ends at its own width, so this shift brings each end to 500, the side
    // of the frame. The widths are 58.3, 66.7 and 73.3.
    const right = 500 - (own.at(-1)?.x1 ?? 0);
    return own.map((word) => ({ ...word, x0: word.x0 + right, x1: word.x1 + right }));
  });
  const paragraphs = paragraphsOf(words, { frame: { x0: 50, x1: 500 } });
  expect(paragraphs.map((paragraph) => textOf([paragraph]))).toEqual(address);
});
