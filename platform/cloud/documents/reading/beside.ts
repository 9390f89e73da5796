/*
 * Gathers blocks whose heights overlap into groups, gives each group the text lines at its side,
 * and cuts the result into parts wherever enough white runs down between them. Groups take their
 * words one after another from what the earlier ones left, so no word lands in two, and what
 * remains is handed back. Words are told apart by identity, so the lines must hold the same
 * objects that came in.
 */
import { around, heightOf, overlapAcross, overlapDown } from './area';
import type { Area } from './area';
import type { Block } from './blocks';
import { linesOf } from './lines';
import type { Line, Word } from './lines';
import type { Things } from './parts';
import { BESIDE } from './tolerances';

/** Blocks at one height with the texts that stand there as well, from left to right. */
export interface Group extends Area {
  parts: (Things & Area)[];
}

/** From top to bottom; the other words stand between these groups. */
export function groupsOf({ words, blocks }: Things): { groups: Group[]; rest: readonly Word[] } {
  let rest = words;
  const groups: Block[][] = [];
  for (const block of blocks.toSorted((a, b) => a.y0 - b.y0)) {
    const last = groups.at(-1);
    if (last && overlapDown(around(last), block) > BESIDE.overlap) last.push(block);
    else groups.push([block]);
  }
  const found = groups.map((own): Group => {
    const beside = new Set(wordsBeside(own, rest));
    rest = rest.filter((word) => !beside.has(word));
    const parts = partsOf({ words: [...beside], blocks: own });
    return { ...around(parts), parts };
  });
  return { groups: found, rest };
}

/** A text beside a picture may begin above it, or end below. */
function wordsBeside(blocks: readonly Block[], words: readonly Word[]): Word[] {
  const area = around(blocks);
  const lines = linesOf(words);
  // The middle of a line decides: for blocks from 100 to 200, a line from 195 to 207 has its
  // middle at 201 and can join only through addNext.
  const isBeside = ({ y0, y1 }: Area): boolean => (y0 + y1) / 2 > area.y0 && (y0 + y1) / 2 < area.y1;
  const beside = lines.filter(isBeside);
  const addNext = (others: readonly Line[]): void => {
    for (const line of others) {
      const isFree = blocks.every((block) => overlapAcross(block, line) < 0);
      const isNext = beside.some(
        (other) => overlapAcross(other, line) > 0 && -overlapDown(other, line) < BESIDE.lineGap * heightOf(line),
      );
      // Ends the walk at the first line that fails, so the lines must come nearest first; the ones
      // above are reversed for that.
      if (!isFree || !isNext) return;
      beside.push(line);
    }
  };
  if (beside.length > 0) {
    addNext(lines.filter((line) => !isBeside(line) && line.y0 >= area.y0));
    addNext(lines.filter((line) => !isBeside(line) && line.y0 < area.y0).reverse());
  }
  return beside.flatMap((line) => line.words);
}

/** What white parts from top to bottom. */
function partsOf({ words, blocks }: Things): Group['parts'] {
  const parts: { words: Word[]; blocks: Block[]; area: Area; last: Word | Block }[] = [];
  const isWord = (thing: Word | Block): thing is Word => 'text' in thing;
  const gap = BESIDE.gap * Math.max(BESIDE.smallest, ...words.map((word) => word.size));
  for (const thing of [...words, ...blocks].sort((a, b) => a.x0 - b.x0)) {
    let part = parts.at(-1);
    const last = part?.last;
    if (!part || thing.x0 - part.area.x1 > (isWord(thing) && last && isWord(last) ? gap : BESIDE.blockGap)) {
      part = { words: [], blocks: [], area: thing, last: thing };
      parts.push(part);
    }
    if (isWord(thing)) part.words.push(thing);
    else part.blocks.push(thing);
    // Keeps the thing that reaches farthest right: after a block from 0 to 300 and a word from 10
    // to 50, the white before the next thing is still judged as white beside a block.
    if (thing.x1 >= part.area.x1) part.last = thing;
    part.area = around([part.area, thing]);
  }
  return parts.map(({ area, words: own, blocks: solid }) => ({ words: own, blocks: solid, ...around([area]) }));
}
