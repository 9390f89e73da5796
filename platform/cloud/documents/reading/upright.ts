import type { Box, Character, PdfPage } from '../pdfium';
import { around } from './area';
import type { Area } from './area';

/** `[x, y, width, height]` in points from the upper left corner of the unturned page: how boxes go over the wire. */
export type BoundingBox = [x: number, y: number, width: number, height: number];

/** Leads from a page's own space to the page as it is read, and back. */
export interface Upright {
  width: number;
  height: number;
  /** Quarter turns. */
  turns: number;
  toArea(box: Box): Area;
  /** By how much a letter is turned clockwise, in radians. */
  turnOf(letter: Pick<Character, 'angle'>): number;
  /** A letter's place as its own line runs: the letters of a line can be compared, also where it stands on its side. */
  placeInLine(letter: Pick<Character, 'angle' | 'box'>): Area;
  toBoundingBox(area: Area): BoundingBox;
}

/** Upright is the way in which most of the text is read, however the page is turned. */
export function uprightOf(page: PdfPage, characters: readonly Character[]): Upright {
  const turns = mostTurns(characters) ?? page.rotation;
  const [left, bottom, right, top] = page.box;
  const [across, up] = [right - left, top - bottom];
  const [width, height] = turns % 2 ? [up, across] : [across, up];
  const toPoint = (x: number, y: number): Area => {
    const places = [
      [x - left, top - y],
      [y - bottom, x - left],
      [right - x, y - bottom],
      [top - y, right - x],
    ] as const;
    const [px, py] = places[turns] ?? places[0];
    return { x0: px, y0: py, x1: px, y1: py };
  };
  const toArea = ([x0, y0, x1, y1]: Box): Area => around([toPoint(x0, y0), toPoint(x1, y1)]);
  return {
    width,
    height,
    turns,
    toArea,
    turnOf: ({ angle }) => {
      const turn = angle + (turns * Math.PI) / 2;
      return Math.atan2(Math.sin(turn), Math.cos(turn));
    },
    placeInLine: ({ angle, box }) => {
      const area = toArea(box);
      const { x0, y0, x1, y1 } = area;
      const places = [
        area,
        { x0: -y1, y0: x0, x1: -y0, y1: x1 },
        { x0: -x1, y0: -y1, x1: -x0, y1: -y0 },
        { x0: y0, y0: -x1, x1: y1, y1: -x0 },
      ];
      return places[(quarterTurns(angle) - turns + 4) % 4] ?? area;
    },
    toBoundingBox: ({ x0, y0, x1, y1 }) => {
      const boxes: BoundingBox[] = [
        [x0, y0, x1 - x0, y1 - y0],
        [y0, up - x1, y1 - y0, x1 - x0],
        [across - x1, up - y1, x1 - x0, y1 - y0],
        [across - y1, x0, y1 - y0, x1 - x0],
      ];
      return rounded(boxes[turns] ?? [x0, y0, x1 - x0, y1 - y0]);
    },
  };
}

/** Undefined where there are no letters. */
export function mostTurns(letters: readonly Pick<Character, 'angle' | 'text'>[]): number | undefined {
  const counts = [0, 0, 0, 0];
  for (const { angle, text } of letters) {
    if (text.trim()) counts[quarterTurns(angle)] = (counts[quarterTurns(angle)] ?? 0) + 1;
  }
  const most = Math.max(...counts);
  return most > 0 ? counts.indexOf(most) : undefined;
}

const quarterTurns = (angle: number): number => ((-Math.round((2 * angle) / Math.PI) % 4) + 4) % 4;

const rounded = (box: BoundingBox): BoundingBox => box.map((value) => Math.round(value * 100) / 100) as BoundingBox;
