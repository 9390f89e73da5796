import { around, heightOf, holds, near, overlapAcross } from '../../area';
import type { Area } from '../../area';
import type { Word } from '../lines';
import { isMet, levelArea } from './shapes';
import type { Drawn, Shape, Shapes } from './shapes';
import { MARKS, UNDERLINES } from '../tolerances';

/** Words with what is drawn for them. */
export interface Written {
  words: Word[];
  /** What is no drawing of its own therefore. */
  taken: ReadonlySet<Drawn>;
}

/** Gives words the lines below or through them, and the grounds that keep close to them, as a marker draws. */
export function withMarks(
  words: readonly Word[],
  { across, down, grounds }: Pick<Shapes, 'across' | 'down' | 'grounds'>,
): Written {
  const looks = new Map<Word, Partial<Word>>();
  const taken = new Set<Drawn>();
  /** What goes on beside its words, or between them, is drawn for something else; `room` is in sizes of them. */
  const take = (shape: Drawn, area: Area, room: number, lookOf: (word: Word) => Partial<Word> | undefined): void => {
    const own = words.flatMap((word) => {
      const isAlong = word.x0 > area.x0 - room * word.size && word.x1 < area.x1 + room * word.size;
      const look = isAlong && lookOf(word);
      return look ? [{ word, look }] : [];
    });
    const text = around(own.map(({ word }) => word));
    const reach = room * (own[0]?.word.size ?? 0);
    if (!near(text.x0, area.x0, reach) || !near(text.x1, area.x1, reach)) return;
    taken.add(shape);
    for (const { word, look } of own) looks.set(word, { ...looks.get(word), ...look });
  };
  // Others are boxes and their sides.
  const isFree = (area: Area): boolean => !isMet(area, down);
  // More are a picture made of them.
  if (grounds.length <= MARKS.most) {
    // The ground of a cell may be painted in pieces: beside its text, and behind it.
    const empty = grounds.filter((ground) => !words.some((word) => holds(ground, word)));
    const isPiece = (ground: Shape): boolean =>
      empty.some((other) => other.color === ground.color && areBeside(other, ground));
    for (const ground of grounds.filter((each) => isFree(each) && !isPiece(each))) {
      take(ground, ground, MARKS.room, (word) => {
        const middle = (word.y0 + word.y1) / 2;
        const isOn = word.ground === ground.color && middle > ground.y0 - 1 && middle < ground.y1 + 1;
        return isOn && heightOf(ground) <= word.size * MARKS.highest ? { isMarked: true } : undefined;
      });
    }
  }
  if (across.length <= UNDERLINES.mostRules) {
    for (const rule of across.filter((each) => isFree(levelArea(each))))
      take(rule, levelArea(rule), UNDERLINES.room, (word) => lineOf(word, rule.at));
  }
  return { words: words.map((word) => (looks.has(word) ? { ...word, ...looks.get(word) } : word)), taken };
}

/** Whether one goes on where the other ends. */
const areBeside = (a: Area, b: Area): boolean =>
  near(a.y0, b.y0, 1) && near(a.y1, b.y1, 1) && Math.abs(overlapAcross(a, b)) < 2;

function lineOf(word: Word, at: number): Pick<Word, 'line'> | undefined {
  const below = (at - (word.base ?? word.y1 - 0.2 * heightOf(word))) / word.size;
  if (below > UNDERLINES.highest && below < UNDERLINES.lowest) return { line: 'under' };
  return below > UNDERLINES.through[0] && below < UNDERLINES.through[1] ? { line: 'through' } : undefined;
}
