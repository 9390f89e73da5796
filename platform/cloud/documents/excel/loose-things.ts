import { around, groupsOf, heightOf, holds, overlapAcross, overlapDown, sizeOf, widthOf } from '../reading/area';
import type { Area } from '../reading/area';
import type { Figure } from '../reading/blocks';
import type { PageTree } from '../reading/document-tree';
import type { Word } from '../reading/lines';
import { levelArea, uprightArea } from '../reading/shapes';
import type { Drawn } from '../reading/shapes';
import { lightOf } from './cells';
import type { Box } from './sheet-content';

/** In points: smaller things are ornaments, and larger ones lie behind the whole page. */
const [SMALLEST, LARGEST] = [12, 150];
/** A page with more parts is a map. */
const MOST = 2000;
/** The share of a picture that no text takes: the rest lies behind texts. */
const LEAST = 0.6;

/** Of 255. */
const LIGHT = 215;

/** What lies on the ground of a page, which a sheet lacks. Of a scan it is what nobody could read. */
export function looseThings({ content, parts, ground, running }: PageTree): (Figure | Box)[] {
  const { paper, objects = [] } = ground ?? {};
  if (ground && paper) {
    const blocks = parts.flat().flatMap((column) => column.blocks.filter(({ kind }) => kind !== 'figure'));
    return [{ ...ground, paper: { ...paper, blocks } }];
  }
  const own = new Set(objects);
  const isLoose = (drawn: Drawn): boolean => drawn.objects.every((object) => own.has(object));
  const isSmall = (area: Area): boolean => Math.max(widthOf(area), heightOf(area)) < LARGEST;
  const isTiny = (area: Area): boolean => Math.max(widthOf(area), heightOf(area)) < SMALLEST;
  const wordsOn = (area: Area): Word[] => content.words.filter((word) => holds(area, word));
  const shapes = [...content.pictures, ...content.drawings, ...content.grounds].filter(isLoose);
  // Logos and codes consist of many parts that touch.
  const touches = (a: Area, b: Area): boolean => overlapAcross(a, b) >= -1 && overlapDown(a, b) >= -1;
  const logos = groupsOf(shapes.filter(isSmall).slice(0, MOST), touches).map((parts) => ({
    ...around(parts),
    words: [],
  }));
  const pictures = content.pictures
    .filter((picture) => isLoose(picture) && !isSmall(picture))
    .flatMap((picture): (Area & { words: Word[] })[] => {
      const words = wordsOn(picture);
      // Light letters can only be read on their picture.
      if (words.some(({ font: { color } }) => color && lightOf(color) > LIGHT)) return [{ ...picture, words }];
      const rest = words.reduce(besideWord, picture);
      return sizeOf(rest) > LEAST * sizeOf(picture) ? [{ ...rest, words: [] }] : [];
    });
  const figures = [...logos.filter((logo) => wordsOn(logo).length === 0), ...pictures].filter(
    (area) => Math.min(widthOf(area), heightOf(area)) > SMALLEST,
  );
  return [
    ...figures.map(({ x0, y0, x1, y1, words }) => ({ kind: 'figure' as const, x0, y0, x1, y1, words })),
    ...content.grounds
      .filter((shape) => isLoose(shape) && !isTiny(shape) && !figures.some((figure) => holds(figure, shape)))
      .map(({ color, ...area }): Box => ({ ...area, ground: color, strokes: {} })),
    ...content.across
      .filter((rule) => (isLoose(rule) || running.rules.includes(rule)) && rule.to - rule.from > SMALLEST)
      .map((rule): Box => ({ ...levelArea(rule), strokes: { bottom: rule } })),
    ...content.down
      .filter((rule) => isLoose(rule) && rule.to - rule.from > SMALLEST)
      .map((rule): Box => ({ ...uprightArea(rule), strokes: { left: rule } })),
  ];
}

/** What is left of a picture that reaches below a text, which it would hide. */
const besideWord = (area: Area, { x0, y0, x1, y1 }: Area): Area =>
  [
    { ...area, y1: y0 },
    { ...area, y0: y1 },
    { ...area, x1: x0 },
    { ...area, x0: x1 },
  ].reduce((most, part) => (sizeOf(part) > sizeOf(most) ? part : most));
