import type { Feature, Image } from 'write-excel-file/universal';
import { near } from '../area';
import { sum } from '../usual-values';

/** In points, and the numbers that Excel has for the usual papers. */
const LETTER_WIDTH = 612;
const LETTER = 1;
const A4 = 9;
/** In inches, and how many points these have. */
const MARGIN = 0.4;
const INCH = 72;

interface PrintedSheet {
  /** The size of its page. */
  paper: Readonly<{ width: number; height: number }>;
  /** In points. */
  widths: readonly number[];
  heights: readonly number[];
}

/** Gives all rows their heights, and prints each sheet on a paper like that of its page. */
export const printSetup = (sheets: readonly PrintedSheet[]): Feature<Image['content']> => ({
  files: {
    transform: {
      'xl/worksheets/sheet{id}.xml': {
        transformElementAttributes: (name, attributes, _index, _options, { sheetIndex }) =>
          name === 'row'
            ? { ...attributes, ht: sheets[sheetIndex]?.heights[Number(attributes.r) - 1] ?? 0, customHeight: 1 }
            : attributes,
        transform: (sheet, _options, { sheetIndex }) => {
          const { paper, widths, heights } = sheets[sheetIndex] as PrintedSheet;
          const { width, height } = paper;
          const [across, down] = [width, height].map((side) => side - 2 * MARGIN * INCH) as [number, number];
          // A few rows don't get a page of their own: all are a little smaller instead.
          const pages = Math.max(1, Math.round((sum(heights) * Math.min(1, across / sum(widths))) / down));
          const size = near(Math.min(width, height), LETTER_WIDTH, 1) ? LETTER : A4;
          const orientation = width > height ? 'landscape' : 'portrait';
          const sides = ['left', 'right', 'top', 'bottom'].map((side) => `${side}="${MARGIN}"`);
          const setup = `<pageMargins ${sides.join(' ')} header="0" footer="0"/><pageSetup paperSize="${size}" orientation="${orientation}" fitToWidth="1" fitToHeight="${pages}"/>`;
          return sheet
            .replace(/<worksheet[^>]*>/, '$&<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>')
            .replace(/<drawing|<\/worksheet>/, `${setup}$&`);
        },
      },
    },
  },
});
