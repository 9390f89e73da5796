import { partsOf } from '../reading/parts';
import type { Part } from '../reading/parts';
import { wordsIn } from '../reading/words';
import { strongest } from './net';
import type { Net } from './net';
import type { Standing } from './standing';

/** Longer texts say nothing new, and take the net too long. */
export const MOST_WORDS = 200;

/** What the net makes of a part of a text. */
interface SeenPart extends Part {
  readonly sight: Float32Array;
  /** Its share in what speaks for a label. */
  readonly shareIn: (label: string) => number;
}

export function partsIn(text: string, standing: Standing, net: Net): SeenPart[] {
  const words = wordsIn(text).slice(0, MOST_WORDS);
  const { labels, shares, sights } = net.read(words, standing);
  const names = [...labels.keys()];
  return partsOf(text).flatMap((part) => {
    const own = [...words.keys()].filter(
      (index) => (words[index]?.end ?? 0) > part.start && (words[index]?.start ?? 0) < part.end,
    );
    if (own.length === 0) return [];
    return {
      ...part,
      sight: strongest(own.flatMap((index) => sights[index] ?? [])),
      shareIn: (label) => own.reduce((sum, index) => sum + (shares[index]?.[names.indexOf(label)] ?? 0), 0),
    };
  });
}
