import type { PageSize } from '@orvend/bridge-contract';
import { extensionOf, getBlockById } from '@orvend/core-utils';
import { parseBoundingBox } from '../../local-engine/parse-values';

/** In the order of the 3 by 3 picker. */
export const WATERMARK_POSITIONS = [
  { value: 'top-left', label: 'Top left' },
  { value: 'top-center', label: 'Top center' },
  { value: 'top-right', label: 'Top right' },
  { value: 'middle-left', label: 'Middle left' },
  { value: 'center', label: 'Center' },
  { value: 'middle-right', label: 'Middle right' },
  { value: 'bottom-left', label: 'Bottom left' },
  { value: 'bottom-center', label: 'Bottom center' },
  { value: 'bottom-right', label: 'Bottom right' },
] as const;
export type WatermarkPosition = (typeof WATERMARK_POSITIONS)[number]['value'];

export const WATERMARK_SIZES = [
  { value: 'small', label: 'Small' },
  { value: 'medium', label: 'Medium' },
  { value: 'large', label: 'Large' },
] as const;
export type WatermarkSize = (typeof WATERMARK_SIZES)[number]['value'];

/** As the service takes them, from 0 to 1. */
export const WATERMARK_OPACITIES = [
  { value: '1.0', label: '100%' },
  { value: '0.75', label: '75%' },
  { value: '0.5', label: '50%' },
  { value: '0.25', label: '25%' },
] as const;

export interface WatermarkPlacement {
  readonly position: WatermarkPosition;
  readonly size: WatermarkSize;
}

/** In points. */
interface StampSize {
  readonly width: number;
  readonly height: number;
}

const SIZES: Readonly<Record<WatermarkSize, StampSize>> = {
  small: { width: 80, height: 24 },
  medium: { width: 120, height: 36 },
  large: { width: 180, height: 54 },
};

/** The page of the stored boxes: as wide as A4 and as tall as Letter, so that a box on it fits both. */
export const REFERENCE_PAGE: PageSize = { width: 595, height: 792 };
const MARGIN = 24;

/** x0, y0, x1, y1; y counts down from the top of the page. */
export type StampBox = readonly [x0: number, y0: number, x1: number, y1: number];

/** The stored box "x0,y0,x1,y1". */
export function watermarkBoundingBox(position: WatermarkPosition, size: WatermarkSize): string {
  return stampBox(position, SIZES[size], REFERENCE_PAGE).join(',');
}

/** Where the stamp stands on a page of this size. It takes a third of it at most, or positions would look alike. */
export function stampBox(position: WatermarkPosition, stamp: StampSize, page: PageSize): StampBox {
  const across = Math.floor(page.width);
  const down = Math.floor(page.height);
  const scale = Math.min(1, across / 3 / stamp.width, down / 3 / stamp.height);
  const width = Math.ceil(stamp.width * scale);
  const height = Math.ceil(stamp.height * scale);
  const x = place(position.endsWith('left'), position.endsWith('right'), across, width);
  const y = place(position.startsWith('top'), position.startsWith('bottom'), down, height);
  return [x, y, x + width, y + height];
}

function place(atStart: boolean, atEnd: boolean, page: number, stamp: number): number {
  const margin = Math.min(MARGIN, Math.floor(page / 6));
  if (atStart) return margin;
  return atEnd ? page - stamp - margin : Math.round((page - stamp) / 2);
}

/** What a box that can't be read stands for. */
const USUAL_PLACEMENT: WatermarkPlacement = { position: 'bottom-right', size: 'medium' };

const BOXES = WATERMARK_POSITIONS.flatMap(({ value: position }) =>
  WATERMARK_SIZES.map(({ value: size }) => {
    const placement: WatermarkPlacement = { position, size };
    return { placement, box: stampBox(position, SIZES[size], REFERENCE_PAGE) };
  }),
);

/** The box of a new step, whose position the window shows as chosen although nobody has touched it. */
const FIRST_BOX = getBlockById('watermark-pdf').parameters.find(({ name }) => name === 'boundingBox')?.defaultValue;

/** The position that the window shows as chosen; undefined for a box that came from elsewhere. */
export function chosenPosition(box: StampBox): WatermarkPosition | undefined {
  const stored = box.join(',');
  const isChosen = stored === FIRST_BOX || BOXES.some((chosen) => chosen.box.join(',') === stored);
  return isChosen ? readWatermarkPlacement(stored).position : undefined;
}

/** The placement whose box comes nearest to a stored one. */
export function readWatermarkPlacement(stored: string): WatermarkPlacement {
  const target = parseBoundingBox(stored);
  if (!target) return USUAL_PLACEMENT;
  const distanceTo = (box: readonly number[]) =>
    target.reduce((sum, edge, i) => sum + Math.abs(edge - (box[i] ?? 0)), 0);
  const [nearest] = BOXES.toSorted((a, b) => distanceTo(a.box) - distanceTo(b.box));
  return nearest?.placement ?? USUAL_PLACEMENT;
}

/** Images that the window can draw in its preview. */
const PREVIEWABLE_IMAGES: ReadonlyMap<string, string> = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.svg', 'image/svg+xml'],
]);

/** A larger image is taken for a mistake rather than a stamp. */
export const MAX_WATERMARK_PREVIEW_BYTES = 8 * 1024 * 1024;

export function watermarkPreviewMimeType(imagePath: string): string | undefined {
  return PREVIEWABLE_IMAGES.get(extensionOf(imagePath));
}
