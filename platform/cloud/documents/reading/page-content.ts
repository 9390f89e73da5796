import type { Character, PdfPage } from '../pdfium';
import { median } from '../usual-values';
import { withAccents } from './accents';
import { near } from './area';
import type { Area } from './area';
import { figuresOf } from './figures';
import { onGrounds } from './grounds';
import type { Word } from './lines';
import { ruledTables } from './ruled-tables';
import { shapesOf } from './shapes';
import type { Shapes } from './shapes';
import { turnedTexts } from './turned-texts';
import { uprightOf } from './upright';
import type { Upright } from './upright';
import { wordsOf } from './words';

/** What a page shows, with its text upright. */
export interface PageContent extends Shapes {
  upright: Upright;
  words: Word[];
  /** Texts that stand in no line. */
  turned: Word[];
  /** Pictures and charts, each with the words that belong to it. */
  figures: Area[];
  drawnTables: Area[];
}

export function readPage(page: PdfPage): PageContent {
  const characters = withAccents(page.characters());
  const upright = uprightOf(page, characters);
  const slope = slopeOf(characters, upright);
  const shapes = shapesOf(page, upright);
  const drawn = withoutDoubles(wordsOf(page, characters, upright));
  const found = drawn.map((word) => (slope === 0 ? word : levelled(word, slope)));
  const words = onGrounds(found, shapes.grounds, upright);
  const shown = { upright, words, turned: turnedTexts(page, characters, upright), ...shapes };
  const drawnTables = ruledTables(shown);
  return { ...shown, drawnTables, figures: figuresOf(shown, drawnTables) };
}

/** Some programs draw a text twice, for a shadow or a bolder look. */
function withoutDoubles(words: readonly Word[]): Word[] {
  const above = new Map<string, Word[]>();
  return words
    .toReversed()
    .filter((word) => {
      const others = above.get(word.text) ?? [];
      above.set(word.text, [...others, word]);
      return !others.some(
        ({ x0, y0 }) => near(x0, word.x0, word.size * SHADOW) && near(y0, word.y0, word.size * SHADOW),
      );
    })
    .reverse();
}

/** How far a shadow lies from its text, in sizes of a letter. */
const SHADOW = 0.2;
/** Below that lines don't run into each other. */
const MIN_SLOPE = 0.002;

/** By how much the lines of a scan that lay askew go down. */
function slopeOf(characters: readonly Character[], { turns }: Upright): number {
  const letters = characters.filter(({ text }) => text.trim());
  const slope = median(letters.map(({ angle }) => Math.tan(angle + (turns * Math.PI) / 2)));
  return Math.abs(slope) > MIN_SLOPE ? slope : 0;
}

function levelled(word: Word, slope: number): Word {
  const by = -word.x0 * slope;
  const base = word.base === undefined ? {} : { base: word.base + by };
  return { ...word, ...base, y0: word.y0 + by, y1: word.y1 + by };
}
