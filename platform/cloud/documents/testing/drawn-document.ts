/*
 * Builds small PDF files in memory from plain descriptions of pages. Coordinates are given from
 * the top of the page, and `drawnDocument` turns them over for the PDF, whose y axis starts at the
 * bottom. `textRows` and `grid` compute the texts and lines of a table; with the same pitch their
 * rows stay in step. `longTable` joins these into a three-page report.
 */
import { PDFDocument, StandardFonts, degrees, grayscale } from '@cantoo/pdf-lib';
import sharp from 'sharp';

type Text = readonly [x: number, y: number, text: string, size?: number];

export interface DrawnPage {
  /** At their places from the upper left corner, in points. */
  texts: readonly Text[];
  /** They run up. */
  turned?: readonly Text[];
  /**
   * Drawn at 45 degrees, turning about its own start point.
   */
  aslant?: readonly Text[];
  /** Grey rectangles behind the text. */
  grounds?: readonly (readonly [x0: number, y0: number, x1: number, y1: number])[];
  /**
   * Start and end points, so unlike the rectangles they need no corner order.
   */
  lines?: readonly (readonly [x0: number, y0: number, x1: number, y1: number])[];
  logos?: readonly (readonly [x0: number, y0: number, x1: number, y1: number])[];
}

/**
 * Page height in points, from which each y is subtracted: a text at y 80 is drawn at 762.
 */
const HEIGHT = 842;

export async function drawnDocument(pages: readonly DrawnPage[]): Promise<Buffer> {
  const document = await PDFDocument.create();
  const font = await document.embedFont(StandardFonts.Helvetica);
  for (const { texts, turned = [], aslant = [], grounds = [], lines = [], logos = [] } of pages) {
    const page = document.addPage([595, HEIGHT]);
    for (const [x0, y0, x1, y1] of grounds) {
      // A rectangle is anchored at its lower left corner, hence `y1` and not `y0`. Drawn first,
      // since later drawing covers earlier.
      page.drawRectangle({ x: x0, y: HEIGHT - y1, width: x1 - x0, height: y1 - y0, color: grayscale(0.8) });
    }
    for (const [x, y, text, size = 10] of texts) page.drawText(text, { x, y: HEIGHT - y, size, font });
    const rotated = [...turned.map((text) => [90, text] as const), ...aslant.map((text) => [45, text] as const)];
    for (const [angle, [x, y, text, size = 10]] of rotated) {
      page.drawText(text, { x, y: HEIGHT - y, size, font, rotate: degrees(angle) });
    }
    for (const [x0, y0, x1, y1] of lines) {
      page.drawLine({ start: { x: x0, y: HEIGHT - y0 }, end: { x: x1, y: HEIGHT - y1 } });
    }
    for (const [x0, y0, x1, y1] of logos) {
      // A plain 60 by 25 pixel image, stretched to the given box whatever its proportions.
      const logo = sharp({ create: { width: 60, height: 25, channels: 3, background: '#238' } }).png();
      const picture = await document.embedPng(await logo.toBuffer());
      page.drawImage(picture, { x: x0, y: HEIGHT - y1, width: x1 - x0, height: y1 - y0 });
    }
  }
  return Buffer.from(await document.save());
}

/** Rows at these columns, the first line at `y`. */
export const textRows = (
  columns: readonly number[],
  y: number,
  rows: readonly (readonly string[])[],
  pitch = 16,
): Text[] =>
  rows.flatMap((row, index) => row.map((text, column): Text => [columns[column] ?? 0, y + index * pitch, text]));

/** The lines around the cells of such rows. */
export function grid(
  sides: readonly number[],
  top: number,
  rows: number,
  pitch = 16,
): [number, number, number, number][] {
  const left = sides[0] ?? 0;
  const right = sides.at(-1) ?? 0;
  const bottom = top + rows * pitch;
  // One more horizontal line than rows, to close the last one: 33 rows from 250 end at 778.
  return [
    ...sides.map((x): [number, number, number, number] => [x, top, x, bottom]),
    ...Array.from({ length: rows + 1 }, (_, index): [number, number, number, number] => {
      const y = top + index * pitch;
      return [left, y, right, y];
    }),
  ];
}

export const PROSE = 'The survey of the harbour was finished in October, and all the dues of the year are paid by now.';

/** Running text, and a table that goes on over three pages, each of which repeats its head. */
export function longTable(): Promise<Buffer> {
  const sides = [50, 120, 330, 430, 530];
  const row = (number: number): string[] => [
    String(1000 + number),
    `Branch ${number}`,
    `${number},${String(100 + number)}.50`,
    `${number}.5%`,
  ];
  // `count` leaves out the head, so the grid takes `rows.length`. The text baseline lies 12 below
  // the top of its 16 point row.
  const table = (y: number, from: number, count: number): DrawnPage => {
    const rows = [
      ['No.', 'Branch', 'Revenue', 'Change'],
      ...Array.from({ length: count }, (_, index) => row(from + index)),
    ];
    const columns = sides.map((side) => side + 5);
    return { texts: textRows(columns, y + 12, rows), lines: grid(sides, y, rows.length) };
  };
  // The numbers run on without a gap: 1 to 32, 33 to 76, 77 to 90. The second table ends at 60 +
  // 45 * 16 = 780, above the foot at 810.
  const first = table(250, 1, 32);
  const second = table(60, 33, 44);
  const third = table(60, 77, 14);
  const text = [0, 1, 2, 3].map((line): Text => [50, 120 + line * 14, PROSE]);
  const end: Text = [50, 400, 'This sentence ends the report.'];
  const pages = [
    { ...first, texts: [[50, 80, 'Yearly report', 20] as Text, ...text, ...first.texts] },
    second,
    { ...third, texts: [...third.texts, end] },
  ];
  const foot = (index: number): Text => [270, 810, `Page ${index + 1} of 3`, 8];
  return drawnDocument(pages.map((page, index) => ({ ...page, texts: [...page.texts, foot(index)] })));
}
