import { createHash } from 'node:crypto';
import { mapAtOnce } from '../at-once';
import type { Picture } from '../pdfium';
import { imageOf } from '../pictures/drawing';
import { packed } from './figure-pictures';
import type { PackedPicture } from './figure-pictures';
import type { Area } from '../area';
import type { PageContent } from '../reading/pages/page-content';
import type { UsePage } from '../reading/pages/read-document';
import type { PackedPage } from './packed-page';
import { readPlaced } from './placed-page';
import type { PlacedPage } from './placed-page';
import { scannedPage } from './scanned-page';
import type { Writer } from './text-boxes';

interface Wanted {
  content: PageContent;
  index: number;
  faults?: readonly Area[];
}

/** One page is read while the pictures of the others are packed. */
const AT_ONCE = 4;

export function packedPages(pages: readonly Wanted[], usePage: UsePage, writer: Writer): Promise<PackedPage[]> {
  const packer = new Packer();
  return mapAtOnce(pages, AT_ONCE, ({ content, index, faults = [] }) => {
    const read = content.words.filter((word) => word.isRead);
    // A photograph may show some words as well.
    return read.length > content.words.length / 2
      ? scannedPage(content, (use) => usePage(index, use), { ...writer, faults })
      : packer.pack(usePage(index, (page) => readPlaced(page, content, { ...writer, faults })));
  });
}

/** Packs each picture once: pages of one design share theirs. */
class Packer {
  readonly #packed = new Map<string, Promise<PackedPicture>>();

  async pack({ ground, pictures, ...page }: PlacedPage): Promise<PackedPage> {
    const color = onlyColor(ground);
    return {
      ...page,
      ground: color === undefined ? await this.#picture(ground) : { color },
      pictures: await Promise.all(
        pictures.map(async ({ image, ...area }) => ({ ...area, ...(await this.#picture(image)) })),
      ),
    };
  }

  #picture(picture: Picture): Promise<PackedPicture> {
    const hash = createHash('sha1').update(picture.data).digest('hex');
    const own = this.#packed.get(hash) ?? packed(imageOf(picture));
    this.#packed.set(hash, own);
    return own;
  }
}

function onlyColor({ data }: Picture): string | undefined {
  const pixels = new Uint32Array(data.buffer, data.byteOffset, data.length / 4);
  return pixels.every((pixel) => pixel === pixels[0]) ? data.toString('hex', 0, 3) : undefined;
}
