/*
 * Gathers the pictures, drawings, grounds and rules that still have an object nobody has written,
 * and joins them into one figure without words of its own. The result depends on `drawn` being
 * complete when it is called.
 */
import { around } from '../../area';
import type { Figure } from '../texts/blocks';
import { isPicture } from '../pages/page-content';
import type { PageContent } from '../pages/page-content';
import { levelArea, uprightArea } from '../pages/shapes';
import type { Rule, Shape } from '../pages/shapes';

/** All that no block writes down lies behind the text. */
export function groundOf(page: PageContent, drawn: Iterable<Rule | Shape>): Figure | undefined {
  const { upright, across, down, pictures, drawings, grounds } = page;
  const written = new Set([...page.written, ...[...drawn].flatMap(({ objects }) => objects)]);
  const rules = [
    ...across.map((rule) => ({ ...levelArea(rule), objects: rule.objects })),
    ...down.map((rule) => ({ ...uprightArea(rule), objects: rule.objects })),
  ];
  // One unwritten object is enough to keep a shape; a shape without objects drops out.
  const rest = [...pictures, ...drawings, ...grounds, ...rules].filter(({ objects }) =>
    objects.some((object) => !written.has(object)),
  );
  if (rest.length === 0) return undefined;
  const area = around(rest);
  // The margin of 1 added below must not leave the page: at a width of 600, an edge at 599.5
  // becomes 600, not 600.5.
  const x = (at: number): number => Math.max(0, Math.min(upright.width, at));
  const y = (at: number): number => Math.max(0, Math.min(upright.height, at));
  const read = page.words.filter((word) => word.isRead);
  return {
    kind: 'figure',
    ...{ x0: x(area.x0 - 1), y0: y(area.y0 - 1), x1: x(area.x1 + 1), y1: y(area.y1 + 1) },
    words: [],
    objects: [...new Set(rest.flatMap((shape) => shape.objects))],
    ...(read.length > 0 && { paper: { words: isPicture(page) ? [] : read } }),
  };
}
