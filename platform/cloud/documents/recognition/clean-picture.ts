import type { Picture } from '../pdfium';
import { around, heightOf, overlapAcross, overlapDown, sizeOf, widthOf } from '../area';
import type { Area } from '../area';
import { median } from '../usual-values';
import { spotsIn } from './spots';

/** Of 255: what is part of a dark bar and, on white paper, of a line, also of a faint one, and what is anything at all. */
const DARK = 140;
const LINES = 250;
const SEEN = 215;
/** In dots of 300 an inch: the sides of the pieces in which a paper's shade is measured. */
const PIECE = 48;
/** How much lighter than its paper a dot may be … */
const NOISE = 0.85;
/** Below that it is no paper, but a picture or a dark ground. */
const DARKEST_PAPER = 128;
/** A drawn line is at least as long, and at most as thick; a bad copy breaks it in pieces. */
const SHORTEST = 100;
const THICKEST = 12;
const GAP = 3;
/** The same of one that a bad copy has broken in pieces, of which so much is left. */
const SHORTEST_BROKEN = 300;
const BROKEN_GAP = 12;
const LEAST_LEFT = 0.6;
/** How far apart two pieces of a line may be. */
const LONGEST_GAP = 40;
/** The share of its length where it is that thin. */
const LEAST_THIN = 0.8;
/** The heights of a black bar with white letters, and how much of it is black: first above and below them, then of all. */
const LOWEST_BAR = 25;
const HIGHEST_BAR = 300;
const LEAST_EDGE = 0.9;
const LEAST_FULL = 0.55;
/** Smaller things are dust, with no letter beside them, or where two lines crossed. */
const DUST = 12;
const BESIDE = 14;

/**
 * A gray picture as white paper with nothing but letters: without shades, drawn lines and dust, which are read as signs. The
 * lines are told apart, where they lay.
 */
export function cleanPicture({ data, width, height }: Picture): { picture: Picture; lines: Area[] } {
  const clean = onWhite(withoutBars(data, width, height), width, height);
  const picture: Picture = { data: clean, width, height, stride: width, channels: 1 };
  const marked = [
    markedLines(clean, { length: width, places: height, along: 1, aside: width }),
    markedLines(clean, { length: height, places: width, along: width, aside: 1 }),
  ];
  const lines = marked.flatMap((marks) => wholeLines(spotsIn({ ...picture, data: marks }, LINE + 1)));
  for (const marks of marked) marks.forEach((mark, dot) => mark === LINE && (clean[dot] = 255));
  wipeDust(picture, marked);
  return { picture, lines };
}

/** The shade of each piece of a paper, row by row: this share of its dots is lighter. */
export function shadesOf(data: Buffer, width: number, height: number, lighter: number): number[][] {
  return Array.from({ length: Math.ceil(height / PIECE) }, (_, down) =>
    Array.from({ length: Math.ceil(width / PIECE) }, (_, across) => {
      const counts = new Uint32Array(256);
      let rest = 0;
      for (let y = down * PIECE; y < Math.min(height, (down + 1) * PIECE); y += 2) {
        for (let x = across * PIECE; x < Math.min(width, (across + 1) * PIECE); x += 2) {
          const value = data[y * width + x] ?? 0;
          counts[value] = (counts[value] ?? 0) + 1;
          rest += lighter;
        }
      }
      let shade = 256;
      while (rest > 0 && shade > 0) rest -= counts[(shade -= 1)] ?? 0;
      return shade;
    }),
  );
}

function onWhite(data: Buffer, width: number, height: number): Buffer {
  const shares = shadesOf(data, width, height, 0.5).map((row) =>
    row.map((shade) => 255 / (NOISE * (shade < DARKEST_PAPER ? 255 : shade))),
  );
  const clean = Buffer.alloc(width * height);
  for (let y = 0; y < height; y += 1) {
    const row = shares[Math.floor(y / PIECE)] ?? [];
    for (let x = 0; x < width; x += 1) {
      const dot = y * width + x;
      clean[dot] = Math.min(255, (data[dot] ?? 0) * (row[Math.floor(x / PIECE)] ?? 1));
    }
  }
  return clean;
}

/** White letters on dark bars, such as the heads of tables, as black ones on white. */
function withoutBars(scan: Buffer, width: number, height: number): Buffer {
  const data = Buffer.from(scan);
  for (const bar of spotsIn({ data: scan, width, height, stride: width, channels: 1 }, DARK)) {
    const isBar = heightOf(bar) > LOWEST_BAR && heightOf(bar) < HIGHEST_BAR && widthOf(bar) > 2 * heightOf(bar);
    if (!isBar || bar.dots < LEAST_FULL * sizeOf(bar)) continue;
    const rows = Array.from({ length: heightOf(bar) }, (_, row) =>
      data.subarray((bar.y0 + row) * width + bar.x0, (bar.y0 + row) * width + bar.x1),
    );
    // Fat letters that touch each other have white between them there.
    const edges = [...rows.slice(2, 3), ...rows.slice(-3, -2)];
    if (!edges.every((row) => row.filter((dot) => dot < DARK).length > LEAST_EDGE * row.length)) continue;
    const ground = median(edges.flatMap((row) => [...row]));
    for (const row of rows)
      row.forEach((dot, x) => (row[x] = 255 - (255 * Math.max(0, dot - ground)) / (255 - ground)));
  }
  return data;
}

interface Direction {
  length: number;
  places: number;
  /** Steps to the next dot of a line, and to the next line. */
  along: number;
  aside: number;
}

/** White, with these dots where a line runs. */
const LINE = 0;

function markedLines(data: Buffer, { length, places, along, aside }: Direction): Buffer {
  const lines = Buffer.alloc(data.length, 255);
  const isDark = (x: number, place: number): boolean => (data[place * aside + x * along] ?? 255) < LINES;
  /** How far the dark reaches to both sides; undefined where it is too thick for a line. */
  const sidesAt = (x: number, place: number, thickest: number): [number, number] | undefined => {
    let first = place;
    let last = place;
    while (first > 0 && last - first < thickest && isDark(x, first - 1)) first -= 1;
    while (last < places - 1 && last - first < thickest && isDark(x, last + 1)) last += 1;
    return last - first < thickest ? [Math.max(0, first - 2), Math.min(places - 1, last + 2)] : undefined;
  };
  const markRun = (start: number, end: number, place: number, thickest: number): void => {
    const sides = Array.from({ length: end - start + 1 }, (_, index) => sidesAt(start + index, place, thickest));
    // Else it is the edge of something dark, maybe with white letters.
    if (sides.filter((each) => each).length < LEAST_THIN * sides.length) return;
    sides.forEach((each, index) => {
      if (!each) return;
      for (let side = each[0]; side <= each[1]; side += 1) lines[side * aside + (start + index) * along] = LINE;
    });
  };
  const markRuns = (place: number, shortest: number, gap: number, least: number, thickest: number): void => {
    let start = -1;
    let end = -1;
    let dark = 0;
    for (let x = 0; x <= length; x += 1) {
      if (x < length && isDark(x, place)) {
        if (start < 0) [start, dark] = [x, 0];
        [end, dark] = [x, dark + 1];
      } else if (start >= 0 && (x - end > gap || x === length)) {
        if (end - start >= shortest && dark >= least * (end - start)) markRun(start, end, place, thickest);
        start = -1;
      }
    }
  };
  for (let place = 0; place < places; place += 1) {
    markRuns(place, SHORTEST, GAP, 0, THICKEST);
    markRuns(place, SHORTEST_BROKEN, BROKEN_GAP, LEAST_LEFT, THICKEST / 2);
  }
  return lines;
}

/** Letters that touch a line, or a bad copy, part it in pieces. */
function wholeLines(pieces: readonly Area[]): Area[] {
  const lines: Area[] = [];
  for (const piece of pieces.toSorted((a, b) => a.x0 + a.y0 - b.x0 - b.y0)) {
    const isNext = (line: Area): boolean => {
      const across = -overlapAcross(line, piece);
      const down = -overlapDown(line, piece);
      return Math.max(across, down) < LONGEST_GAP && Math.min(across, down) < 0;
    };
    const line = lines.find(isNext);
    if (line) Object.assign(line, around([line, piece]));
    else lines.push({ ...piece });
  }
  return lines;
}

/** Dust, and what is left where two lines crossed. */
function wipeDust(picture: Picture, lines: readonly Buffer[]): void {
  const { data, width, height } = picture;
  for (const { x0, y0, x1, y1, dots } of spotsIn(picture, SEEN)) {
    if (Math.max(x1 - x0, y1 - y0) > THICKEST) continue;
    /** The rows of its place, and so much around it. */
    const rows = (of: Buffer, more = 0): Buffer[] => {
      const top = Math.max(0, y0 - more);
      const bottom = Math.min(height, y1 + more);
      const left = Math.max(0, x0 - more);
      const right = Math.min(width, x1 + more);
      return Array.from({ length: bottom - top }, (_, row) =>
        of.subarray((top + row) * width + left, (top + row) * width + right),
      );
    };
    const isAtLine = (): boolean => lines.some((marks) => rows(marks, 1).some((row) => row.includes(LINE)));
    // A point belongs to the letters beside it.
    const isAlone = (): boolean =>
      rows(data, BESIDE).reduce((ink, row) => ink + row.filter((dot) => dot < SEEN).length, 0) < 2 * DUST;
    if ((dots <= DUST && isAlone()) || isAtLine()) for (const row of rows(data)) row.fill(255);
  }
}
