import { heightOf } from './area';
import type { Word } from './lines';
import type { Rule } from './shapes';
import { UNDERLINES } from './tolerances';

interface Underlined {
  words: Word[];
  /** All other lines. */
  across: Rule[];
  /** The page's objects that draw the lines along words. */
  objects: number[];
}

/** Gives the words the lines that run below or through them, and no further than they do. */
export function withUnderlines(words: readonly Word[], across: readonly Rule[]): Underlined {
  if (across.length > UNDERLINES.mostRules) return { words: [...words], across: [...across], objects: [] };
  const lines = new Map<Word, 'under' | 'through'>();
  const rest: Rule[] = [];
  const objects: number[] = [];
  for (const rule of across) {
    const along = words.flatMap((word) => {
      const place = placeOf(word, rule);
      return place && word.x0 > rule.from - word.size / 2 && word.x1 < rule.to + word.size / 2 ? [{ word, place }] : [];
    });
    const [first, last] = [
      Math.min(...along.map(({ word }) => word.x0)),
      Math.max(...along.map(({ word }) => word.x1)),
    ];
    const size = along[0]?.word.size ?? 0;
    // A line that goes on beside its text is drawn for something else.
    if (along.length === 0 || first - rule.from > size / 2 || rule.to - last > size / 2) rest.push(rule);
    else {
      objects.push(...rule.objects);
      for (const { word, place } of along) lines.set(word, place);
    }
  }
  return {
    words: words.map((word) => (lines.has(word) ? { ...word, line: lines.get(word) } : word)),
    across: rest,
    objects,
  };
}

function placeOf(word: Word, { at }: Rule): 'under' | 'through' | undefined {
  const below = (at - (word.base ?? word.y1 - 0.2 * heightOf(word))) / word.size;
  if (below > UNDERLINES.highest && below < UNDERLINES.lowest) return 'under';
  return below > UNDERLINES.through[0] && below < UNDERLINES.through[1] ? 'through' : undefined;
}
