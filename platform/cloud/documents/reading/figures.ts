import { around, heightOf, holds, widthOf } from './area';
import type { Area } from './area';
import { areaOf, gridsOf } from './grids';
import { linesOf } from './lines';
import type { Line, Word } from './lines';
import type { Shapes } from './shapes';

/** In points: smaller things are signs of a list, and parts that stand closer belong to one figure. */
const MIN_SIZE = 12;
const GAP = 15;
const EDGE = 2;
/** Fewer filled rectangles or curves are a frame or a ground. */
const MIN_PARTS = 3;
/** More make one drawing, such as a map. */
const MAX_PARTS = 2000;
/** A picture behind running text is a ground too, or the scan that the text was read from. */
const RUNNING_WORDS = 7;
const LABEL_WORDS = 3;
/** In points. */
const MIN_CHART = 50;
/** How much of a chart its curves take at least, and how many words stand among them. */
const [MIN_CURVES, MAX_LEGEND] = [0.2, 12];
/** Numbers at a chart's axes. */
const MIN_TICKS = 3;

/** Pictures and charts, each with the words that belong to it. */
export function figuresOf(
  { pictures, drawings, bars, across, down, words }: Shapes & { words: readonly Word[] },
  tables: readonly Area[],
): Area[] {
  const isFree = (area: Area): boolean => !tables.some((table) => holds(table, area));
  // With words on it, a filled rectangle is the ground of a row.
  const isEmpty = (bar: Area): boolean => !words.some((word) => holds(bar, word));
  const charts = chartsOf({ across, down, drawings, words }).filter(isFree);
  const parts = [
    ...charts.map((area) => ({ ...area, weight: MIN_PARTS })),
    ...pictures.map((area) => ({ ...area, weight: MIN_PARTS })),
    ...[...drawings, ...bars.filter(isEmpty)].map((area) => ({ ...area, weight: 1 })),
  ].filter(isFree);
  const rules = [
    ...across.map(({ from, to, at }) => ({ x0: from, x1: to, y0: at, y1: at })),
    ...down.map(({ from, to, at }) => ({ x0: at, x1: at, y0: from, y1: to })),
  ];
  // The labels of a chart's axes stand beside it, but what stands beside a logo is text.
  const labels = linesOf(words).flatMap((line) => line.parts.filter((part) => part.words.length <= LABEL_WORDS));
  return clustersOf(parts)
    .filter((figure) => widthOf(figure) > MIN_SIZE && heightOf(figure) > MIN_SIZE && figure.weight >= MIN_PARTS)
    .map((figure) => around([figure, ...rules.filter((rule) => crosses(rule, figure))]))
    .filter((figure) => {
      const isChart = charts.some((chart) => holds(figure, chart));
      return isChart || !linesOf(words.filter((word) => holds(figure, word))).some(isRunning);
    })
    .map((figure) => {
      const beside = labels.filter((label) => isNear(figure, label));
      const isChart = beside.filter(({ words: [word] }) => /^[\d.,%−-]+$/.test(word?.text ?? '')).length >= MIN_TICKS;
      return around(isChart ? [figure, ...beside] : [figure]);
    });
}

/** Frames with curves in them that leave the words around them free. */
function chartsOf({
  across,
  down,
  drawings,
  words,
}: Pick<Shapes, 'across' | 'down' | 'drawings'> & { words: readonly Word[] }): Area[] {
  if (across.length + down.length > MAX_PARTS) return [];
  return gridsOf(across, down, GAP)
    .map(areaOf)
    .filter((frame) => {
      if (widthOf(frame) < MIN_CHART || heightOf(frame) < MIN_CHART) return false;
      const curves = drawings.filter((drawing) => holds(frame, drawing));
      if (curves.length === 0) return false;
      const middle = around(curves);
      const isLarge = widthOf(middle) * heightOf(middle) > widthOf(frame) * heightOf(frame) * MIN_CURVES;
      const large = curves.filter((curve) => widthOf(curve) > MIN_CHART || heightOf(curve) > MIN_CHART);
      // The points of a chart may be letters of a font.
      const isCovered = (word: Word): boolean =>
        /[\p{L}\p{N}]{2}/u.test(word.text) && large.some((curve) => holds(curve, word));
      return isLarge && curves.length < MAX_PARTS && words.filter(isCovered).length <= MAX_LEGEND;
    });
}

/** The lines of a chart's grid run through its bars; one along its side may belong to the text. */
const crosses = (rule: Area, figure: Area): boolean =>
  rule.x0 < figure.x1 - EDGE && rule.x1 > figure.x0 + EDGE && rule.y0 < figure.y1 - EDGE && rule.y1 > figure.y0 + EDGE;

const isRunning = ({ parts }: Line): boolean => parts.some((part) => part.words.length >= RUNNING_WORDS);

type Part = Area & { weight: number };

function clustersOf(parts: readonly Part[]): Part[] {
  if (parts.length > MAX_PARTS) return [{ ...around(parts), weight: MIN_PARTS }];
  let clusters: Part[] = [];
  for (const part of parts) {
    const joined = clusters.filter((cluster) => isNear(cluster, part));
    const weight = [...joined, part].reduce((sum, each) => sum + each.weight, 0);
    clusters = [...clusters.filter((cluster) => !joined.includes(cluster)), { ...around([...joined, part]), weight }];
  }
  return clusters;
}

const isNear = (a: Area, b: Area): boolean =>
  a.x0 - b.x1 < GAP && b.x0 - a.x1 < GAP && a.y0 - b.y1 < GAP && b.y0 - a.y1 < GAP;
