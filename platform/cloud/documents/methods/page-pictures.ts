import { readFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import type { Sharp } from 'sharp';
import * as z from 'zod';
import { mapAtOnce } from '../at-once';
import { withDrawnFields } from '../forms/drawn-fields';
import { PAGE_RANGE, pagesIn } from '../page-range';
import { PdfDocument } from '../pdfium';
import { imageOf, possibleDpi } from '../pictures/drawing';
import { defineMethod } from '../method';

const DPI = 150;
/** One is drawn while the others are packed. */
const AT_ONCE = 3;

const ENCODE = {
  png: (image: Sharp) => image.png({ compressionLevel: 6 }),
  // Colored letters fray when colors are kept more coarsely than brightness.
  jpeg: (image: Sharp) => image.jpeg({ quality: 90, chromaSubsampling: '4:4:4' }),
};

/** Pages as pictures, in page order. */
export const pagePictures = (type: keyof typeof ENCODE) =>
  defineMethod({
    params: z.strictObject({ pageRange: PAGE_RANGE }),
    async run({ files: [file], params, folder, progress }) {
      if (!file) throw new Error('There is no document.');
      const document = PdfDocument.open(await withDrawnFields(await readFile(file.path)));
      try {
        const pages = pagesIn(params.pageRange, document.pageCount);
        const { name } = parse(file.name);
        // With as many digits each, folders list them in page order.
        const numberOf = (index: number): string => String(index + 1).padStart(String(document.pageCount).length, '0');
        let done = 0;
        const files = await mapAtOnce(pages, AT_ONCE, async (index) => {
          const { dpi, picture } = document.page(index, (page) => {
            const dpi = possibleDpi(page, DPI);
            return { dpi, picture: page.render(dpi) };
          });
          const path = join(folder, `page-${index + 1}`);
          await ENCODE[type](imageOf(picture).withMetadata({ density: Math.max(1, dpi) })).toFile(path);
          progress((done += 1) / pages.length);
          return {
            path,
            name: document.pageCount === 1 ? `${name}.${type}` : `${name}_page${numberOf(index)}.${type}`,
          };
        });
        return { files, several: files.length > 1 };
      } finally {
        document.close();
      }
    },
  });
