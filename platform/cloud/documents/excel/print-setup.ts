import type { Feature, Image } from 'write-excel-file/universal';
import { near } from '../reading/area';
import type { Area } from '../reading/area';
import type { RichCell } from './cells';

/** In points, and the numbers that Excel has for the usual papers. */
const [LETTER_WIDTH, LETTER, A4] = [612, 1, 9];
/** In points: printers need that. */
const MIN_MARGIN = 18;

interface PrintedSheet {
  /** The size of its page, and where that has anything. */
  paper: Readonly<{ width: number; height: number }>;
  area: Area;
  /** Whether it shows a single page. */
  isSingle: boolean;
  /** Of its rows. */
  heights: readonly number[];
  data: readonly (readonly (RichCell | undefined)[])[];
}

/** Gives all rows their heights, and texts the look of each part; prints each sheet on a paper like that of its page, with the same margins. */
export const printSetup = (sheets: readonly PrintedSheet[]): Feature<Image['content']> => ({
  files: {
    transform: {
      'xl/worksheets/sheet{id}.xml': {
        transformElementAttributes: (name, attributes, index = 0, _options, { sheetIndex }) =>
          name === 'row' ? { ...attributes, ht: sheets[sheetIndex]?.heights[index] ?? 0, customHeight: 1 } : attributes,
        transform: (sheet, _options, { sheetIndex }) => {
          const { paper, area, isSingle, data } = sheets[sheetIndex] as PrintedSheet;
          const { width, height } = paper;
          const size = near(Math.min(width, height), LETTER_WIDTH, 1) ? LETTER : A4;
          const orientation = width > height ? 'landscape' : 'portrait';
          const bottom = isSingle ? height - area.y1 : area.y0;
          const sides = { left: area.x0, right: width - area.x1, top: area.y0, bottom, header: 0, footer: 0 };
          const margins = Object.entries(sides).map(
            ([side, margin]) => `${side}="${(Math.max(MIN_MARGIN, margin) / 72).toFixed(2)}"`,
          );
          const setup = `<pageMargins ${margins.join(' ')}/><pageSetup paperSize="${size}" orientation="${orientation}" fitToWidth="1" fitToHeight="${Number(isSingle)}"/>`;
          const texts = data.flat().filter((cell) => typeof cell?.value === 'string');
          return sheet
            .replace(/ t="s"><v>\d+<\/v>/g, (whole) => {
              const pieces = texts.shift()?.pieces;
              return pieces ? ` t="inlineStr"><is>${pieces}</is>` : whole;
            })
            .replace(/<worksheet[^>]*>/, '$&<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>')
            .replace(/<drawing|<\/worksheet>/, `${setup}$&`);
        },
      },
    },
  },
});
