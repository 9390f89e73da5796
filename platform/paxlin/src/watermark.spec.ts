/*
 * Tests watermarks from the outside: a document is stamped and saved, `pictures` turns the result
 * into pages, and single points are compared by colour. Points count from the top-left corner of
 * the shown page, like the placement's centre. Most tests go through `stamp`, and some build a
 * tiny PDF as text to control how its pages share or leave behind drawing state.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { faults, fixture, pictures, startEngine } from '../fixtures/judges';
import { Document } from './document';
import { ContentDepth, FileTypeHint, FlipMode } from './surface';
import type { SdkWatermarkOptions, SdkWatermarkPlacement } from './surface';
import { CustomContent } from './watermark';

const NOWHERE: SdkWatermarkOptions = {
  centerOnPage: false,
  fitToPageWidth: false,
  fitToPageHeight: false,
  rotateWithPage: false,
};
/** The logo is a red disc beside a blue square with a green triangle. */
const LOGO = ['png', 'jpg', 'gif', 'tiff', 'bmp', 'svg'] as const;

beforeAll(startEngine);

/**
 * Stamps all pages of a PDF with one image and answers the saved bytes; the extension of the
 * image's name selects its `FileTypeHint`.
 */
function stamp(
  pdf: Buffer,
  image: string,
  placement: SdkWatermarkPlacement,
  options = NOWHERE,
  opacity = 1,
  isBelow = false,
): Uint8Array {
  const document = new Document(pdf);
  const type = image.split('.').pop() as keyof typeof FileTypeHint;
  const content = new CustomContent(fixture(image), FileTypeHint[type], image);
  // Page numbers count from 1, so three pages give 1, 2 and 3.
  const pages = Array.from({ length: document.getPageCount() }, (_, index) => index + 1);
  const depth = isBelow ? ContentDepth.BelowExisting : ContentDepth.AboveExisting;
  document.addWatermark(content, pages, placement, { opacity, flip: FlipMode.None, depth }, options);
  return document.save();
}

describe('stamping', () => {
  it('puts the image upright where a reader of turned and cropped pages expects it', () => {
    const saved = stamp(fixture('rot.pdf'), 'logo.png', {
      center: { x: 80, y: 60 },
      width: 100,
      height: 50,
      rotation: 0,
    });
    expect(faults(saved)).toBe('');
    for (const page of pictures(saved)) {
      const [red, green, blue] = page.at(55, 60);
      expect([red > 200, green < 60, blue < 60]).toEqual([true, true, true]);
      // The triangle's tip points upwards.
      expect(page.at(105, 80)[1]).toBeGreaterThan(150);
      // This is the square's top-left corner, beside the triangle's tip; the next point, at x =
      // 180, lies outside the image and must stay white.
      expect(page.at(85, 40)[2]).toBeGreaterThan(200);
      expect(page.at(180, 60)).toEqual([255, 255, 255]);
    }
  });

  it.each(LOGO)('reads %s images', (type) => {
    const saved = stamp(fixture('rot.pdf'), `logo.${type}`, {
      center: { x: 80, y: 60 },
      width: 100,
      height: 50,
      rotation: 0,
    });
    expect(faults(saved)).toBe('');
    const [page] = pictures(saved);
    // This point shows the green triangle, or the blue square behind it.
    expect(page?.at(105, 75)[0]).toBeLessThan(200);
  });

  it('centres, fits, turns and keeps proportions', () => {
    // The centre and the square size are there to be overruled: the image must land in the middle
    // of the page with its own proportions.
    const place = { center: { x: 10, y: 10 }, width: 40, height: 40, rotation: 180 };
    const saved = stamp(fixture('rot.pdf'), 'logo.png', place, {
      ...NOWHERE,
      centerOnPage: true,
      fitToPageWidth: true,
    });
    for (const page of pictures(saved)) {
      // Turned by 180 degrees, the disc on the left appears on the right, three quarters across
      // the page.
      const [red, green] = page.at(page.width * 0.75, page.height / 2);
      expect([red > 200, green < 60]).toEqual([true, true]);
      // Above the image there is at most the page's own black text.
      const [r, g, b] = page.at(page.width / 2, page.height / 2 - page.width * 0.27);
      expect([g, b]).toEqual([r, r]);
    }
  });

  it('lets the page shine through, and lies below it when asked to', () => {
    const place = { center: { x: 80, y: 60 }, width: 100, height: 50, rotation: 0 };
    const [page] = pictures(stamp(fixture('rot.pdf'), 'logo.png', place, NOWHERE, 0.5));
    // Half-opaque red over white leaves green near 127, whereas an opaque disc would leave it
    // below 60.
    expect(page?.at(55, 60)[1]).toBeGreaterThan(110);
    const filled = stamp(fixture('no-appearances.pdf'), 'logo.png', place, NOWHERE, 1, true);
    expect(faults(filled)).toBe('');
  });

  // Each content would scale the stamp by 3 and shift it by 9 if its state leaked: x = 80 would
  // become 249. The `q` and `Q` inside strings are text and must not be counted as operators.
  it.each([
    ['leaves open', 'q 3 0 0 3 9 9 cm (q) q (\\)Q)'],
    ['leaves open behind a name that looks like an image', '/Note <</ID 7>> DP q 3 0 0 3 9 9 cm q'],
    ['changes after closing more than it opened', 'Q 3 0 0 3 9 9 cm'],
  ])('is not moved by what the page %s', (_, content) => {
    // The content is plain ASCII, so `content.length` is also its length in bytes, as `/Length`
    // requires.
    const open = Buffer.from(
      `%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj\n3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Contents 4 0 R>>endobj\n4 0 obj<</Length ${content.length}>>stream\n${content}\nendstream endobj\ntrailer<</Root 1 0 R>>`,
    );
    const [page] = pictures(stamp(open, 'logo.png', { center: { x: 80, y: 60 }, width: 100, height: 50, rotation: 0 }));
    expect(page?.at(55, 60)[0]).toBeGreaterThan(200);
    expect(page?.at(55, 60)[1]).toBeLessThan(60);
    expect(page?.at(200, 200)).toEqual([255, 255, 255]);
  });

  it('reaches every page, however pages share what they draw with', () => {
    // Pages 3 and 4 name the same resources object, page 5 inherits it from the page tree, and
    // page 6 has an empty dictionary of its own.
    const page = (more: string): string => `<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]${more}>>`;
    const sharing = Buffer.from(
      `%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Count 4/Kids[3 0 R 4 0 R 5 0 R 6 0 R]/Resources 7 0 R>>endobj\n3 0 obj${page('/Resources 7 0 R')}endobj\n4 0 obj${page('/Resources 7 0 R')}endobj\n5 0 obj${page('')}endobj\n6 0 obj${page('/Resources<<>>')}endobj\n7 0 obj<</ProcSet[/PDF]>>endobj\ntrailer<</Root 1 0 R>>`,
    );
    const place = { center: { x: 80, y: 60 }, width: 100, height: 50, rotation: 0 };
    // A page the stamp missed would be white there, with green at 255; the half-opaque disc brings
    // it to about 127.
    const reds = pictures(stamp(sharing, 'logo.png', place, NOWHERE, 0.5)).map((each) => each.at(55, 60)[1] < 200);
    expect(reds).toEqual([true, true, true, true]);
  });

  it('corrects content only once that many pages share', () => {
    // The first `Q` in this content restores nothing and must not end the state that encloses the stamp.
    const lines = Array.from({ length: 5000 }, (_, i) => `${(i * 7919) % 997} ${(i * 104729) % 991} m`).join('\n');
    // Objects 10 to 39 are the pages, which leaves 1 to 3 for the catalog, the page tree and the
    // shared content.
    const pages = Array.from({ length: 30 }, (_, index) => 10 + index);
    const sharing = [
      '%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj',
      `2 0 obj<</Type/Pages/Count 30/Kids[${pages.map((num) => `${num} 0 R`).join(' ')}]>>endobj`,
      ...pages.map((num) => `${num} 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Contents 3 0 R>>endobj`),
      `3 0 obj<</Length ${lines.length + 2}>>stream\nQ ${lines}\nendstream endobj trailer<</Root 1 0 R>>`,
    ].join('\n');
    const place = { center: { x: 80, y: 60 }, width: 100, height: 50, rotation: 0 };
    // The scattered numbers compress poorly, so the result is smaller than the source only if the
    // corrected content is stored once rather than for each of the 30 pages.
    expect(stamp(Buffer.from(sharing), 'logo.png', place).length).toBeLessThan(sharing.length);
  });

  it('turns photographs upright as the camera noted', () => {
    const photo = fixture('logo.jpg');
    const note = Buffer.from(
      'ffe1002245786966' + '00004d4d002a00000008' + '0001011200030000000100060000' + '00000000',
      'hex',
    );
    // The note goes directly behind the two bytes that start every JPEG file, ahead of the other
    // segments.
    const turned = Buffer.concat([photo.subarray(0, 2), note, photo.subarray(2)]);
    const content = new CustomContent(turned, FileTypeHint.jpg, 'photo.jpg');
    expect(content.getSize()).toEqual({ width: 200, height: 400 });
    const document = new Document(fixture('rot.pdf'));
    const placement = { center: { x: 60, y: 110 }, width: 100, height: 200, rotation: 0 };
    document.addWatermark(
      content,
      [1],
      placement,
      { opacity: 1, flip: FlipMode.None, depth: ContentDepth.AboveExisting },
      NOWHERE,
    );
    const [page] = pictures(document.save());
    // The image covers y from 10 to 210. A quarter turn clockwise brings the disc from the left to
    // the top half, around y = 60, and the square to the bottom half, around y = 160.
    expect(page?.at(60, 60)[0]).toBeGreaterThan(200);
    expect(page?.at(60, 160)[0]).toBeLessThan(100);
  });

  it('refuses damaged and oversized images', () => {
    const huge = fixture('logo.png');
    // Bytes 16 to 23 of a PNG hold its width and height. Only the declared size grows, to ten
    // billion pixels, while the file stays as short as before.
    huge.writeUInt32BE(100_000, 16);
    huge.writeUInt32BE(100_000, 20);
    expect(() => new CustomContent(huge, FileTypeHint.png, 'huge.png')).toThrow('too large');
    for (const type of LOGO) {
      // Forty bytes are too few for a whole image in these formats, so the constructor itself must
      // fail, not a later stamping.
      const cut = fixture(`logo.${type}`).subarray(0, 40);
      expect(() => new CustomContent(cut, FileTypeHint[type], `cut.${type}`)).toThrow(/image|drawing/);
    }
  });
});
