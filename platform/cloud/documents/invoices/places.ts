import { overlapAcross } from '../reading/area';
import type { Area } from '../reading/area';
import { joinWords } from '../reading/lines';
import type { Line } from '../reading/lines';
import { plainWords } from './labels';

/** A piece of a line, with what stands around it. */
export interface Place extends Area {
  text: string;
  /** The text as `plainWords` gives it, in which labels are searched. */
  plain: string;
  line: Line;
  page: number;
}

interface LabelledText {
  /** From the label on, or from beside or below it. */
  text: string;
  /** How telling the label is; 0 is best. */
  rank: number;
  distance: number;
}

export function placesOf(pages: readonly (readonly Line[])[]): Place[] {
  return pages.flatMap((lines, page) =>
    lines.flatMap((line) =>
      line.parts.map((part) => {
        const text = joinWords(part.words);
        return { x0: part.x0, x1: part.x1, y0: part.y0, y1: part.y1, text, plain: plainWords(text), line, page };
      }),
    ),
  );
}

const MAX_GAP = 2.5;

/** The texts that these labels belong to: behind them, to their right or right below, the most telling first. */
export function labelled(places: readonly Place[], labels: readonly RegExp[]): LabelledText[] {
  return labels
    .flatMap((label, rank) =>
      places.flatMap((place) => {
        const match = label.exec(place.plain);
        if (!match) return [];
        const behind = place.text.slice(match.index + match[0].length);
        const beside = places.filter((other) => other.line === place.line && other.x0 >= place.x1);
        const height = place.y1 - place.y0;
        const below = places.filter(
          (other) =>
            other.page === place.page &&
            other.y0 > place.y0 + height / 2 &&
            other.y0 - place.y1 < MAX_GAP * height &&
            overlapAcross(other, place) > 0,
        );
        return [behind, ...beside.map(({ text }) => text), ...below.slice(0, 1).map(({ text }) => text)]
          .map((text, distance) => ({ text, rank, distance }))
          .filter(({ text }) => text.trim() !== '');
      }),
    )
    .sort((a, b) => a.rank - b.rank);
}
