/*
 * Gives `plainJpeg` a noisy picture that carries metadata, and compares the decoded pixels from
 * before and after.
 */
import sharp from 'sharp';
import { expect, it } from 'vitest';
import { plainJpeg } from './plain-jpeg';

it.each([false, true])(
  'keeps the pixels of a photograph, and nothing else (in several scans: %s)',
  async (progressive) => {
    const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const;
    const photo = await sharp({ create: { width: 90, height: 60, channels: 3, background: '#fff', noise } })
      .jpeg({ progressive })
      .withExif({ IFD0: { Artist: 'Mary Ellison' } })
      .toBuffer();
    // The second photograph has an end mark too, so the copy must stop at the first.
    const plain = plainJpeg(Buffer.concat([photo, Buffer.from('and then '), photo]));
    expect(plain?.includes('Ellison')).toBe(false);
    expect(plain?.length).toBeLessThan(photo.length);
    expect(await sharp(plain).raw().toBuffer()).toEqual(await sharp(photo).raw().toBuffer());
    // Without the two bytes of its end mark, it answers undefined.
    expect(plainJpeg(photo.subarray(0, -2))).toBeUndefined();
  },
);
