import { around, heightOf, holds, levelOf, near, overlapDown, runsOf } from '../../area';
import type { Area } from '../../area';
import type { Block, Cell, Figure, Table } from '../texts/blocks';
import { drawnCells } from '../tables/drawn-tables';
import { chartsIn, figuresOn } from './figures';
import { areaOf, gridsOn } from '../tables/grids';
import type { Grid } from '../tables/grids';
import type { Word } from '../lines';
import { openTable } from '../tables/open-tables';
import type { PageContent } from '../pages/page-content';
import { groundOf } from './page-ground';
import { paragraphsOf, signOf } from '../texts/paragraphs';
import type { Frame } from '../texts/paragraphs';
import { columnsIn, partsOf } from '../tables/parts';
import type { Part, Piece, Things } from '../tables/parts';
import type { RunningLines } from '../texts/running-lines';
import { isMet, levelArea, uprightArea } from '../pages/shapes';
import type { Rule, Shape, Shapes } from '../pages/shapes';
import { tableOf } from '../tables/tables';
import { CELLS, LINES, SHAPES } from '../tolerances';

/** An area of running text, with all that stands in it. */
export interface Column extends Area {
  blocks: Block[];
}

/** Makes the tree of a page: first its figures and the tables with drawn lines, then all that stands around them. */
export class PageReader {
  #things: Things;
  /** The lines and shapes that a block writes down. */
  readonly #drawn = new Set<Rule | Shape>();
  /** Lines along words within their text, or around a table or the page, which part nothing in there. */
  readonly #marks = new Set<Rule>();

  constructor(
    private readonly page: PageContent,
    /** What may be a bullet. */
    private readonly signs: readonly Shape[] = page.drawings,
  ) {
    const charts = chartsIn(page);
    const grids = gridsOn(page, charts);
    const figures = figuresOn(page, charts, grids);
    const isOn = (thing: Area): boolean => figures.some((figure) => holds(figure, thing));
    for (const shape of [...page.pictures, ...page.drawings, ...page.grounds]) if (isOn(shape)) this.#drawn.add(shape);
    for (const rule of page.across) if (isOn(levelArea(rule))) this.#drawn.add(rule);
    for (const rule of page.down) if (isOn(uprightArea(rule))) this.#drawn.add(rule);
    const labels = [...page.words, ...page.turned].filter(isOn);
    this.#things = {
      words: page.words.filter((word) => !isOn(word)),
      blocks: [
        ...figures.map((area): Block => ({
          kind: 'figure',
          ...area,
          // Drawings may overlap.
          words: labels.filter((word) => figures.find((figure) => holds(figure, word)) === area),
        })),
        ...page.turned
          .filter((word) => !isOn(word))
          .map((word): Block => ({ kind: 'turned', ...around([word]), word })),
      ],
    };
    // A table in a cell of another is part of it, so the smallest come first.
    for (const grid of grids) this.#takeTable(grid);
    // What is left of them is a frame around the page.
    const sides = page.down.filter((rule) => !this.#drawn.has(rule));
    const isFrame = ({ from, to, at: y }: Rule): boolean =>
      [from, to].every((x) => isMet({ x0: x, x1: x, y0: y, y1: y }, sides));
    for (const rule of page.across.filter(isFrame)) this.#marks.add(rule);
  }

  /** All that the page has, for the place of its text. */
  get area(): Area | undefined {
    const all = [...this.#things.words, ...this.#things.blocks];
    return all.length > 0 ? around(all) : undefined;
  }

  /** What belongs to no table and no figure. */
  get rest(): PageContent {
    return { ...this.page, words: [...this.#things.words], across: this.#shapes.across };
  }

  leaveOut({ head, foot, rules }: RunningLines): void {
    for (const rule of rules) this.#drawn.add(rule);
    const returning = new Set([...head, ...foot].flatMap((line) => line.words));
    this.#things = { ...this.#things, words: this.#things.words.filter((word) => !returning.has(word)) };
  }

  /** From top to bottom; columns that stand beside each other are one part. `sides` are those of a single column. */
  parts(sides?: Pick<Area, 'x0' | 'x1'>): Column[][] {
    const parts = columnsIn(this.#things);
    const tops = [-Infinity, ...parts.slice(1).map((pieces) => around(pieces).y0), Infinity];
    return parts.map((pieces, index) =>
      pieces.map(({ parts: inside, ...own }) => {
        const area = pieces.length > 1 ? own : { ...own, ...sides };
        const [y0 = 0, y1 = 0] = tops.slice(index);
        return { ...area, blocks: this.#blocks(inside, { ...area, y0, y1 }) };
      }),
    );
  }

  get ground(): Figure | undefined {
    return groundOf(this.page, this.#drawn);
  }

  /** With the lines that no block has yet. */
  get #shapes(): Shapes {
    const { across, down } = this.page;
    return {
      ...this.page,
      across: across.filter((rule) => !this.#drawn.has(rule) && !this.#marks.has(rule)),
      down: down.filter((rule) => !this.#marks.has(rule)),
    };
  }

  #takeTable(grid: Grid): void {
    const area = areaOf(grid);
    const isInside = (thing: Area): boolean => holds(area, thing);
    const { words, blocks } = this.#things;
    const inside = { words: words.filter(isInside), blocks: blocks.filter(isInside) };
    const isBeside = (other: Word): boolean => !isInside(other) && overlapDown(other, area) > heightOf(other) / 2;
    const [word] = words.some(isBeside) ? inside.words : [];
    if (word && grid.xs.length + grid.ys.length === 4 && heightOf(area) < word.size * CELLS.tight) {
      for (const rule of grid.across) this.#marks.add(rule);
      return;
    }
    const shapes = { ...this.#shapes, grounds: this.page.grounds.filter(isInside) };
    for (const shape of [...grid.across, ...grid.down, ...shapes.grounds]) this.#drawn.add(shape);
    for (const rule of grid.down) this.#marks.add(rule);
    const { table, drawn } = tableOf(drawnCells(grid, inside), shapes, (things, cell) => this.#read(things, cell));
    for (const shape of drawn) this.#drawn.add(shape);
    const isFree = (thing: Area): boolean => !isInside(thing);
    this.#things = { words: words.filter(isFree), blocks: [...blocks.filter(isFree), table] };
  }

  /** What stands in an area, from top to bottom. */
  #read(things: Things, area: Area & Frame): Block[] {
    return this.#blocks(partsOf(things), area);
  }

  #blocks(parts: readonly Part[], area: Area & Frame): Block[] {
    const solid = parts.flatMap((part): Block[] => {
      if (part.kind === 'whole') return [...part.blocks];
      return [part.kind === 'table' ? this.#openTable(part) : this.#layout(part.pieces)];
    });
    const words = parts.flatMap((part) => (part.kind === 'whole' ? part.lines.flatMap((line) => line.words) : []));
    return this.#withTexts(words, solid, area);
  }

  /** Things beside each other as the cells of one row. */
  #layout(pieces: readonly Piece[]): Table {
    const area = around(pieces);
    const cells = pieces.map((piece, index): Placed => {
      const own = { ...area, x0: piece.x0, x1: pieces[index + 1]?.x0 ?? area.x1 };
      const [only, ...more] = piece.blocks;
      // A box beside a text needs no table of its own.
      const [box, ...rest] = only?.kind === 'table' && only.rows.length === 1 ? (only.rows[0]?.cells ?? []) : [];
      if (box && rest.length + more.length + piece.words.length === 0) return { ...box, x0: piece.x0, x1: piece.x1 };
      return { blocks: this.#read(piece, { ...own, isOpen: true }), strokes: {}, x0: own.x0, x1: own.x1 };
    });
    return layoutOf(cells, area);
  }

  #openTable(part: Extract<Part, { kind: 'table' }>): Table {
    const { table, drawn } = openTable(part, this.#shapes, ({ words }, { x0, x1 }) =>
      this.#withTexts(words, [], { ...around(words), x0, x1, isOpen: true }),
    );
    for (const shape of drawn) this.#drawn.add(shape);
    return table;
  }

  /** With the paragraphs between these blocks, and the lines that are drawn there. */
  #withTexts(words: readonly Word[], solid: readonly Block[], area: Area & Frame): Block[] {
    const level = solid.filter(({ kind }) => kind !== 'turned');
    const isLine = (rule: Rule): boolean =>
      rule.at > area.y0 &&
      rule.at < area.y1 &&
      rule.from < area.x1 &&
      rule.to > area.x0 &&
      rule.to - rule.from > LINES.shortest &&
      !level.some((block) => holds(block, levelArea(rule))) &&
      !words.some((word) => word.y0 < rule.at && word.y1 > rule.at);
    const rules = this.#shapes.across.filter(isLine).sort((a, b) => a.at - b.at);
    for (const rule of rules) this.#drawn.add(rule);
    // Neither a line nor a block stands within a paragraph.
    const edges = [...rules.map(({ at }) => at), ...level.map(levelOf)].sort((a, b) => a - b);
    const paragraphs = [-Infinity, ...edges].flatMap((top, index) => {
      const isHere = (word: Word): boolean => levelOf(word) >= top && levelOf(word) < (edges[index] ?? Infinity);
      return paragraphsOf(words.filter(isHere), { drawings: this.signs, frame: area });
    });
    for (const { lines } of paragraphs) {
      const sign = lines[0] && signOf(lines[0], this.signs);
      if (sign) this.#drawn.add(sign);
    }
    // Lines to write on may stand beside each other.
    const lines = runsOf(
      rules.map((rule): Block => ({ kind: 'line', ...levelArea(rule), stroke: rule })),
      (line, last) => near(line.y0, last.y0, SHAPES.sameLine),
    ).flatMap((row) => {
      const cells = row.map((line): Placed => ({ blocks: [line], strokes: {}, x0: line.x0, x1: line.x1 }));
      return row.length === 1 ? row : [layoutOf(cells, around(row))];
    });
    const blocks = [...solid, ...paragraphs, ...lines].sort((a, b) => a.y0 - b.y0);
    // What stands beside something else may have less room than its ground.
    return area.isOpen ? blocks : this.#onGrounds(blocks);
  }

  /** Texts on a ground are the blocks of a cell, which takes it along, unless it lies across the whole page. */
  #onGrounds(blocks: readonly Block[]): Block[] {
    const right = this.page.upright.width - CELLS.padding;
    const grounds = this.page.grounds.filter(
      (ground) => !this.#drawn.has(ground) && ground.x0 > CELLS.padding && ground.x1 < right,
    );
    const groundOf = (block: Block): Shape | undefined => {
      const [word] = block.kind === 'paragraph' ? (block.lines[0]?.words ?? []) : [];
      return word?.ground && !word.isMarked ? grounds.findLast((ground) => holds(ground, word)) : undefined;
    };
    return runsOf(blocks, (block, last) => groundOf(block) === groundOf(last)).flatMap((run) => {
      const ground = run[0] && groundOf(run[0]);
      if (!ground || !run.every((block) => holds(ground, block))) return run;
      this.#drawn.add(ground);
      return layoutOf([{ blocks: run, strokes: {}, ground: ground.color, x0: ground.x0, x1: ground.x1 }], ground);
    });
  }
}

/** What these words of a page are by themselves. */
export const blocksOf = (words: readonly Word[], { upright }: Pick<PageContent, 'upright'>): Block[] => {
  const nothing = { across: [], down: [], pictures: [], drawings: [], grounds: [], turned: [], written: [] };
  return new PageReader({ ...nothing, upright, words: [...words] })
    .parts({ x0: 0, x1: upright.width })
    .flatMap((parts) => parts.flatMap(({ blocks }) => blocks));
};

type Placed = Pick<Cell, 'blocks' | 'strokes' | 'ground'> & Pick<Area, 'x0' | 'x1'>;

/** Things beside each other as a table of one row; what is framed has white around it. */
function layoutOf(parts: readonly Placed[], area: Area): Table {
  const placed = parts
    .toSorted((a, b) => a.x0 - b.x0)
    .flatMap((part, index, all): Placed[] => {
      const next = all[index + 1]?.x0 ?? part.x1;
      return next > part.x1 ? [part, { blocks: [], strokes: {}, x0: part.x1, x1: next }] : [part];
    });
  const cells = placed.map(({ blocks, strokes, ground }, column) => ({
    blocks,
    strokes,
    ground,
    column,
    columns: 1,
    rows: 1,
  }));
  const columns = placed.map(({ x0 }) => x0);
  return { kind: 'table', ...around([area]), columns, rows: [{ cells, y0: area.y0, y1: area.y1 }], isLayout: true };
}
