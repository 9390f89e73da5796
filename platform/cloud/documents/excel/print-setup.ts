import type { Feature, Image } from 'write-excel-file/universal';

/** In points. */
interface Paper {
  width: number;
  height: number;
}

/** By the numbers that Excel has for them. */
const PAPERS: readonly (Paper & { number: number })[] = [
  { number: 1, width: 612, height: 792 },
  { number: 5, width: 612, height: 1008 },
  { number: 8, width: 842, height: 1191 },
  { number: 9, width: 595, height: 842 },
  { number: 11, width: 420, height: 595 },
];

/** Prints each sheet on the paper of its page, as wide as that and however many pages long. */
export const printSetup = (pages: readonly Paper[]): Feature<Image['content']> => ({
  files: {
    transform: {
      'xl/worksheets/sheet{id}.xml': {
        transform: (sheet, _options, { sheetIndex }) => {
          const { width, height } = pages[sheetIndex] ?? { width: 595, height: 842 };
          const distance = (paper: Paper): number =>
            Math.abs(paper.width - Math.min(width, height)) + Math.abs(paper.height - Math.max(width, height));
          const [paper] = PAPERS.toSorted((a, b) => distance(a) - distance(b));
          const orientation = width > height ? 'landscape' : 'portrait';
          const setup = `<pageSetup paperSize="${paper?.number}" orientation="${orientation}" fitToWidth="1" fitToHeight="0"/>`;
          return sheet
            .replace(/<worksheet[^>]*>/, '$&<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>')
            .replace(/<drawing|<\/worksheet>/, `${setup}$&`);
        },
      },
    },
  },
});
