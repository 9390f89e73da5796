import type { Metadata } from 'sharp';
import { decode } from 'tiff';

type Size = [width: number, height: number];

/** In points. */
const A4 = [595.28, 841.89] as const;
/** No PDF program shows a side that is longer or shorter. */
const SHORTEST = 3;
const LONGEST = 14_400;
/** A picture with a resolution in between counts as a scan; it tells the size of the paper. */
const COARSEST = 150;
const FINEST = 2400;
const SCREEN_DPI = 96;

/**
 * As large as the paper that was scanned; everything else as large as fits on a usual page. `resolution`, across and
 * down, counts before the picture's own.
 */
export function paperSize(about: Metadata, resolution?: Size): Size {
  const { width, height, orientation = 1, density = SCREEN_DPI } = about;
  const [x, y] = resolution ?? [density, density];
  const finest = Math.max(x, y);
  const isScan = finest >= COARSEST && finest <= FINEST && !isPhoto(about);
  const isOnScreen = finest < COARSEST && x > SCREEN_DPI;
  const dpi = isScan || isOnScreen ? x : SCREEN_DPI;
  const sides: Size = [(width * 72) / dpi, ((height * 72) / dpi) * (x / y)];
  if (orientation > 4) sides.reverse();

  const long = Math.max(...sides);
  const short = Math.min(...sides);
  const [most, other] = isScan ? [LONGEST, LONGEST] : [A4[1], A4[0]];
  const scale = Math.max(Math.min(1, most / long, other / short), SHORTEST / short);
  return [sides[0] * scale, sides[1] * scale];
}

const EXIF = 'Exif\0\0';

/** Cameras write any resolution into their pictures. */
function isPhoto({ exif }: Metadata): boolean {
  try {
    const [picture] = exif ? decode(exif.subarray(EXIF.length), { ignoreImageData: true, pages: [0] }) : [];
    return picture?.exif?.get('ExposureTime') !== undefined;
  } catch {
    return false;
  }
}
