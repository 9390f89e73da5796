import type { Feature, Image } from 'write-excel-file/node';

/** In letters: what fits on an upright page in a size that one can read. */
const UPRIGHT_WIDTH = 100;

/** Prints each sheet as wide as the page, however many pages long. */
export const printSetup: Feature<Image['content']> = {
  files: {
    transform: {
      'xl/worksheets/sheet{id}.xml': {
        transform: (sheet) => sheet.replace(/<worksheet[^>]*>/, '$&<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>'),
        insert: ({ columns = [] }) => {
          const width = columns.reduce((sum, column) => sum + (column.width ?? 0), 0);
          const orientation = width > UPRIGHT_WIDTH ? 'landscape' : 'portrait';
          return `<pageSetup orientation="${orientation}" fitToWidth="1" fitToHeight="0"/>`;
        },
      },
    },
  },
};
