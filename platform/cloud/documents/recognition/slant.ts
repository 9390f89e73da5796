import type { Picture } from '../pdfium';

const DARK = 110;
const MAX_DEGREES = 6;
/** Below this Tesseract manages by itself, and turning would only blur the letters. */
const MIN_DEGREES = 0.25;

/** By how many degrees, clockwise, a gray picture has to be turned for its lines to lie flat, or to run straight down. */
export function slantOf({ data, width, height, stride }: Picture, dpi: number): number {
  const step = Math.max(1, Math.round(dpi / 75));
  const isDark = (at: number): boolean => (data[at] ?? 255) < DARK;
  // No letter is that long: the edge of the paper, or a streak that dust leaves, lies straight on any scan.
  const long = Math.round(dpi / 4);
  const isLetter = (at: number, next: number): boolean => !isDark(at - long * next) || !isDark(at + long * next);
  /** What may belong to flat lines, and to those that run down the page: how far along it lies, and in which line. */
  const ink: Record<'flat' | 'down', number[]> = { flat: [], down: [] };
  for (let y = 0; y < height; y += step) {
    for (let x = 0; x < width; x += step) {
      const at = y * stride + x;
      if (!isDark(at)) continue;
      if (isLetter(at, 1)) ink.flat.push(x / step, y / step);
      if (isLetter(at, stride)) ink.down.push(-y / step, x / step);
    }
  }
  if (Math.max(ink.flat.length, ink.down.length) < 400) return 0;

  // Flat lines leave full rows and empty ones, and those that run down the page such columns.
  const rows = new Uint32Array(Math.ceil((width + height) / step) * 3);
  const contrastOf = (points: readonly number[], degrees: number): number => {
    const slope = Math.tan((degrees * Math.PI) / 180);
    rows.fill(0);
    for (let index = 0; index < points.length; index += 2) {
      const row = Math.round((points[index + 1] ?? 0) + (points[index] ?? 0) * slope + rows.length / 3);
      rows[row] = (rows[row] ?? 0) + 1;
    }
    return rows.reduce((sum, count) => sum + count * count, 0);
  };
  const contrast = (degrees: number): number => Math.max(contrastOf(ink.flat, degrees), contrastOf(ink.down, degrees));
  // Only a clear gain beats the first angle.
  const best = (angles: number[]): number => {
    const rated = angles.map((angle) => ({ angle, contrast: contrast(angle) }));
    return rated.reduce((a, b) => (b.contrast > a.contrast * 1.02 ? b : a)).angle;
  };
  const rough = best([0, ...steps(-MAX_DEGREES, MAX_DEGREES, 0.5)]);
  const fine = best([rough, ...steps(rough - 0.4, rough + 0.4, 0.1)]);
  return Math.abs(fine) < MIN_DEGREES ? 0 : fine;
}

const steps = (from: number, to: number, by: number): number[] =>
  Array.from({ length: Math.round((to - from) / by) + 1 }, (_, index) => from + index * by);
