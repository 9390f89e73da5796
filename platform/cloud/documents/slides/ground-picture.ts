import { createHash } from 'node:crypto';
import type { Picture } from '../pdfium';
import { imageOf } from '../pictures/drawing';

/** What lies behind everything else on a slide. */
export type Ground = { color: string } | PackedPicture;

export interface PackedPicture {
  name: string;
  data: Uint8Array;
}

/** In bytes: a larger picture is a photograph, which packs better as JPEG. */
const MAX_LOSSLESS = 300_000;

/** Packs pictures as small as they can be, each one once: slides of one design share theirs. */
export class GroundPictures {
  readonly #packed = new Map<string, Promise<PackedPicture>>();

  async pack(picture: Picture): Promise<Ground> {
    const color = onlyColor(picture);
    return color === undefined ? this.packPicture(picture) : { color };
  }

  packPicture(picture: Picture): Promise<PackedPicture> {
    const hash = createHash('sha1').update(picture.data).digest('hex');
    const packed = this.#packed.get(hash) ?? pack(picture, hash);
    this.#packed.set(hash, packed);
    return packed;
  }
}

function onlyColor({ data }: Picture): string | undefined {
  const pixels = new Uint32Array(data.buffer, data.byteOffset, data.length / 4);
  return pixels.every((pixel) => pixel === pixels[0]) ? data.toString('hex', 0, 3) : undefined;
}

async function pack(picture: Picture, hash: string): Promise<PackedPicture> {
  const image = imageOf(picture);
  const png = await image.clone().png({ compressionLevel: 6 }).toBuffer();
  if (png.length < MAX_LOSSLESS) return { name: `${hash}.png`, data: png };
  return { name: `${hash}.jpeg`, data: await image.jpeg({ quality: 90, chromaSubsampling: '4:4:4' }).toBuffer() };
}
