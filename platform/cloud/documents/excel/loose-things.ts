import { around, groupsOf, heightOf, holds, overlapAcross, overlapDown, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { Figure } from '../reading/blocks';
import type { PageTree } from '../reading/document-tree';
import { levelArea, uprightArea } from '../reading/shapes';
import type { Drawn, Rule } from '../reading/shapes';
import { lightOf } from './cells';
import type { Box } from './sheet-content';

/** In points: smaller grounds and lines are ornaments, smaller pictures dots, and larger things lie behind the whole page. */
const [SMALLEST, DOT, LARGEST] = [12, 6, 150];
/** A page with more parts is a map. */
const MOST = 2000;
/** Of 255: letters that can only be read on their picture. */
const LIGHT = 215;

/** What lies on the ground of a page, which a sheet lacks. Of a scan it is what nobody could read. */
export function looseThings({ content, parts, ground, running }: PageTree): (Figure | Box)[] {
  // Nobody could read a word of it: it is one picture.
  if (ground && content.words.length === 0) return [ground];
  const { paper, objects = [] } = ground ?? {};
  if (ground && paper) {
    const blocks = parts.flat().flatMap((column) => column.blocks.filter(({ kind }) => kind !== 'figure'));
    return [{ ...ground, paper: { ...paper, blocks } }];
  }
  const own = new Set(objects);
  const isLoose = (drawn: Drawn): boolean => drawn.objects.every((object) => own.has(object));
  const lengthOf = (area: Area): number => Math.max(widthOf(area), heightOf(area));
  const shapes = [...content.pictures, ...content.drawings, ...content.grounds].filter(isLoose);
  // Logos and codes consist of many parts that touch.
  const touches = (a: Area, b: Area): boolean => overlapAcross(a, b) >= -1 && overlapDown(a, b) >= -1;
  const logos = groupsOf(shapes.filter((shape) => lengthOf(shape) < LARGEST).slice(0, MOST), touches);
  const figures = [
    ...logos.map(around),
    ...content.pictures.filter((each) => isLoose(each) && lengthOf(each) >= LARGEST),
  ]
    .map(({ x0, y0, x1, y1 }): Figure => {
      const words = content.words.filter((word) => holds({ x0, y0, x1, y1 }, word));
      return { kind: 'figure', x0, y0, x1, y1, words };
    })
    // What lies behind usual texts would hide them.
    .filter(({ words }) => words.length === 0 || words.some(({ font }) => font.color && lightOf(font.color) > LIGHT))
    .filter((figure) => Math.min(widthOf(figure), heightOf(figure)) > DOT);
  const isDrawn = (rule: Rule): boolean =>
    (isLoose(rule) || running.rules.includes(rule)) && rule.to - rule.from > SMALLEST;
  return [
    ...figures,
    ...content.grounds
      .filter((each) => isLoose(each) && lengthOf(each) >= SMALLEST && !figures.some((figure) => holds(figure, each)))
      .map(({ color, ...area }): Box => ({ ...area, ground: color, strokes: {} })),
    ...content.across.filter(isDrawn).map((rule): Box => ({ ...levelArea(rule), strokes: { bottom: rule } })),
    ...content.down.filter(isDrawn).map((rule): Box => ({ ...uprightArea(rule), strokes: { left: rule } })),
  ];
}
