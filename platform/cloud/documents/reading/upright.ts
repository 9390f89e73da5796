import type { Box, Character, PdfPage } from '../pdfium';
import { heightOf, widthOf } from '../area';
import type { Area } from '../area';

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
  const paper = turned({ x0: 0, y0: 0, x1: right - left, y1: top - bottom }, turns);
  const toArea = ([x0, y0, x1, y1]: Box): Area => {
    const unturned = {
      x0: Math.min(x0, x1) - left,
      y0: top - Math.max(y0, y1),
      x1: Math.max(x0, x1) - left,
      y1: top - Math.min(y0, y1),
    };
    return moved(turned(unturned, turns), -paper.x0, -paper.y0);
  };
  return {
    width: widthOf(paper),
    height: heightOf(paper),
    turns,
    toArea,
    turnOf: ({ angle }) => {
      const turn = angle + (turns * Math.PI) / 2;
      return Math.atan2(Math.sin(turn), Math.cos(turn));
    },
    placeInLine: ({ angle, box }) => turned(toArea(box), quarterTurns(angle) - turns),
    toBoundingBox: (area) => {
      const place = turned(moved(area, paper.x0, paper.y0), -turns);
      return rounded([place.x0, place.y0, widthOf(place), heightOf(place)]);
    },
  };
}

const moved = ({ x0, y0, x1, y1 }: Area, x: number, y: number): Area => ({
  x0: x0 + x,
  y0: y0 + y,
  x1: x1 + x,
  y1: y1 + y,
});

/** Turned clockwise around the upper left corner, by quarters. */
function turned(area: Area, quarters: number): Area {
  const { x0, y0, x1, y1 } = area;
  const left = (quarters + 8) % 4;
  return left === 0 ? area : turned({ x0: -y1, y0: x0, x1: -y0, y1: x1 }, left - 1);
}

/** The large letters of a notice count more than the small ones that people tear off; undefined where there are none. */
export function mostTurns(letters: readonly Pick<Character, 'angle' | 'text' | 'box'>[]): number | undefined {
  const sums = [0, 0, 0, 0];
  for (const { angle, text, box } of letters) {
    const turns = quarterTurns(angle);
    // A watermark runs aslant.
    if (text.trim() && !isSlanted({ angle })) sums[turns] = (sums[turns] ?? 0) + (box[2] - box[0]) * (box[3] - box[1]);
  }
  const most = Math.max(...sums);
  return most > 0 ? sums.indexOf(most) : undefined;
}

/** Runs neither along the page nor up or down, by more than a scan that lay askew. */
export const isSlanted = ({ angle }: Pick<Character, 'angle'>): boolean => Math.abs(Math.sin(2 * angle)) >= 0.2;

const quarterTurns = (angle: number): number => ((-Math.round((2 * angle) / Math.PI) % 4) + 4) % 4;

const rounded = (box: BoundingBox): BoundingBox => box.map((value) => Math.round(value * 100) / 100) as BoundingBox;
