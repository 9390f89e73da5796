/*
 * Sorts what stands on a page into a tree of columns and blocks. The constructor gathers the
 * figures first, then lets each grid and each ruled table take the words and blocks inside it;
 * `parts` lays out what remains, and cells go through the same `#read` as columns. Two stores
 * change on the way: `#across` loses the lines that blocks take, and `#written` gains the objects
 * that blocks write down. Since `parts` changes both, call it once, and ask for `ground` after it,
 * or lines of the text would be painted behind it as well.
 */
import { around, heightOf, holds, near, sizeOf, widthOf } from './area';
import type { Area } from './area';
import type { Block, Cell, Figure, Table } from './blocks';
import { drawnTable } from './drawn-tables';
import { figuresIn } from './figures';
import { cellAreas } from './grid-cells';
import { areaOf } from './grids';
import type { Grid } from './grids';
import type { Word } from './lines';
import { openTable } from './open-tables';
import type { PageContent } from './page-content';
import { paragraphsOf } from './paragraphs';
import type { Frame } from './paragraphs';
import { columnsIn, partsOf } from './parts';
import type { Part, Piece, Things } from './parts';
import { ruledTables } from './ruled-tables';
import { isScanned, scannedAreas } from './scanned-rules';
import { levelArea, uprightArea } from './shapes';
import type { Rule, Shape } from './shapes';
import { CELLS, LINES, SHAPES } from './tolerances';

/** An area of running text, with all that stands in it. */
export interface Column extends Area {
  blocks: Block[];
}

/** Makes the tree of a page: first its figures and the tables with drawn lines, then all that stands around them. */
export class PageReader {
  /**
   * Words and blocks that no table has taken so far. A finished table stands among the blocks, so
   * that a larger one can take it in.
   */
  #things: Things;
  /**
   * Level lines that are still free. Whoever uses one takes it out, so that a table's border does
   * not come back as a line between paragraphs.
   */
  #across: Rule[];
  /** The page's objects that a block writes down. */
  readonly #written: Set<number>;

  constructor(private readonly page: PageContent) {
    // Both are copies, since they change here while `page` stays as it was read. They must exist
    // before `#withFigures` runs, which adds to `#written`.
    this.#written = new Set(page.written);
    this.#across = [...page.across];
    this.#things = this.#withFigures();
    // A table in a cell of another is part of it, so the smallest come first.
    for (const grid of page.grids) this.#takeTable(grid);
    // Made after the grids, so that the search for ruled tables starts without the lines that they
    // have used.
    const shapes = { ...page, across: this.#across };
    for (const { table, drawn } of ruledTables(this.#things, shapes, (things, cell) => this.#read(things, cell))) {
      // Tested against `#things` as it is now, not as it was when the search began: tables found
      // earlier in this loop have already taken their share.
      const isFree = (thing: Area): boolean => !holds(table, thing);
      const { words, blocks } = this.#things;
      this.#things = { words: words.filter(isFree), blocks: [...blocks.filter(isFree), table] };
      this.#write(drawn);
      this.#across = this.#across.filter((rule) => !drawn.has(rule));
    }
  }

  /** All that the page has, for the place of its text. */
  get area(): Area | undefined {
    // Figures and tables count as well as words; a page without any of them has no area.
    const all = [...this.#things.words, ...this.#things.blocks];
    return all.length > 0 ? around(all) : undefined;
  }

  /** From top to bottom; columns that stand beside each other are one part. `sides` are those of a single column. */
  parts(sides?: Pick<Area, 'x0' | 'x1'>): Column[][] {
    const parts = columnsIn(this.#things);
    // Each part reaches down to where the next begins, so a line between two parts belongs to the
    // upper one. Parts that begin at 50, 200 and 400 give -Infinity, 200, 400, Infinity: the first
    // also gets a line at 10, the second those between 200 and 400.
    const tops = [-Infinity, ...parts.slice(1).map((pieces) => around(pieces).y0), Infinity];
    return parts.map((pieces, index) =>
      pieces.map(({ words, blocks, ...own }) => {
        const area = pieces.length > 1 ? own : { ...own, ...sides };
        // There is one bound more than there are parts, so both values exist and the zeros merely
        // satisfy the types.
        const [y0 = 0, y1 = 0] = tops.slice(index);
        return { ...area, blocks: this.#read({ words, blocks }, { ...area, y0, y1 }) };
      }),
    );
  }

  /** All that no block writes down lies behind the text. */
  get ground(): Figure | undefined {
    const { upright, across, down, pictures, drawings, grounds } = this.page;
    const rules = [
      ...across.map((rule) => ({ ...levelArea(rule), objects: rule.objects })),
      ...down.map((rule) => ({ ...uprightArea(rule), objects: rule.objects })),
    ];
    // One object that no block writes down is enough to keep a shape. Indices below 0 do not count
    // for this.
    const rest = [...pictures, ...drawings, ...grounds, ...rules].filter(({ objects }) =>
      objects.some((object) => object >= 0 && !this.#written.has(object)),
    );
    if (rest.length === 0) return undefined;
    const area = around(rest);
    // The figure gets a margin of 1 on each side, which must not leave the page: a left edge at
    // 0.4 becomes 0, not -0.6.
    const x = (at: number): number => Math.max(0, Math.min(upright.width, at));
    const y = (at: number): number => Math.max(0, Math.min(upright.height, at));
    // Scanned lines that a block has written down in full; they join the words that were read as
    // `texts` of the paper.
    const isWiped = (rule: Rule): boolean =>
      isScanned(rule) && rule.objects.every((object) => this.#written.has(object));
    const wiped = { across: across.filter(isWiped), down: down.filter(isWiped) };
    const texts = [
      ...this.page.words.filter((word) => word.isRead),
      ...scannedAreas(wiped, this.page.slope, upright.height),
    ];
    // Several shapes may share an object, which is listed once.
    const objects = [...new Set(rest.flatMap((shape) => shape.objects))];
    return {
      kind: 'figure',
      x0: x(area.x0 - 1),
      y0: y(area.y0 - 1),
      x1: x(area.x1 + 1),
      y1: y(area.y1 + 1),
      words: [],
      objects,
      ...(texts.length > 0 && { paper: { texts, slope: this.page.slope } }),
    };
  }

  #write(things: Iterable<Pick<Shape, 'objects'>>): void {
    for (const { objects } of things) for (const object of objects) this.#written.add(object);
  }

  /** The figures of each cell, and those around the tables. */
  #withFigures(): Things {
    const { page } = this;
    // The smallest come first, so that `find` gives a shape the innermost of nested cells.
    const cells = page.grids.flatMap(cellAreas).sort((a, b) => sizeOf(a) - sizeOf(b));
    const cellOf = (shape: Area): Area | undefined =>
      cells.find(
        (cell) =>
          holds(cell, shape) &&
          widthOf(shape) < widthOf(cell) + CELLS.padding &&
          heightOf(shape) < heightOf(cell) + CELLS.padding,
      );
    // Shapes that fit in no cell gather under the key `undefined`.
    const byCell = new Map<Area | undefined, { pictures: Shape[]; drawings: Shape[]; grounds: Shape[] }>();
    for (const kind of ['pictures', 'drawings', 'grounds'] as const) {
      for (const shape of page[kind]) {
        const cell = cellOf(shape);
        const group = byCell.get(cell) ?? { pictures: [], drawings: [], grounds: [] };
        byCell.set(cell, group);
        // The ground of a cell is no drawing in it.
        if (kind !== 'grounds' || !cell || sizeOf(shape) < CELLS.leastGround * sizeOf(cell)) group[kind].push(shape);
      }
    }
    // Each cell makes its figures from its own shapes, so that drawings in neighbouring cells do
    // not grow together. The charts go with the shapes outside of cells.
    const figures = [...byCell].flatMap(([cell, shapes]) =>
      figuresIn({ ...shapes, words: page.words }, cell ? [] : page.charts),
    );
    const isOn = (thing: Area): boolean => figures.some((figure) => holds(figure, thing));
    const { pictures, drawings, grounds, across, down } = page;
    // A figure shows all that lies on it, so `ground` must not paint these objects once more.
    this.#write([...pictures, ...drawings, ...grounds].filter(isOn));
    this.#write([...across.filter((rule) => isOn(levelArea(rule))), ...down.filter((rule) => isOn(uprightArea(rule)))]);
    // Words on a figure leave the running text and become its labels; one that lies on two figures
    // is listed in both.
    const labels = [...page.words, ...page.turned].filter(isOn);
    return {
      words: page.words.filter((word) => !isOn(word)),
      blocks: [
        ...figures.map((area) => ({
          kind: 'figure' as const,
          ...area,
          words: labels.filter((label) => holds(area, label)),
        })),
        ...page.turned
          .filter((word) => !isOn(word))
          .map((word) => ({ kind: 'turned' as const, ...around([word]), word })),
      ],
    };
  }

  #takeTable(grid: Grid): void {
    const area = areaOf(grid);
    const isInside = (thing: Area): boolean => holds(area, thing);
    const { words, blocks } = this.#things;
    // Tables taken from smaller grids are among these blocks, and so end up in a cell of this one.
    const inside = { words: words.filter(isInside), blocks: blocks.filter(isInside) };
    // A frame around a whole list says nothing about its columns.
    if (grid.xs.length === 2 && partsOf(inside).some(({ kind }) => kind === 'table')) return;
    const [word] = inside.words;
    // Two edges each way make a single cell. If it is hardly higher than its first word, the text
    // stays in its paragraph, and the frame's level lines are withdrawn so that they do not part
    // it. They are not marked as written, which leaves them to `ground`.
    if (word && grid.xs.length + grid.ys.length === 4 && heightOf(area) < word.size * CELLS.tight) {
      this.#across = this.#across.filter((rule) => !grid.across.includes(rule));
      return;
    }
    const grounds = this.page.grounds.filter((ground) => holds(area, ground));
    const across = this.#across;
    // A scan shows a line in several pieces, of which some meet no other.
    const isPiece = (rule: Rule): boolean =>
      holds(area, levelArea(rule)) && grid.ys.some(({ from, to }) => rule.at > from - 3 && rule.at < to + 3);
    // Must come before the cells are read, since `#read` would take the grid's own lines for lines
    // between the paragraphs of a cell. With a tolerance of 3, a grid line from 100 to 101 claims
    // pieces between 97 and 104.
    this.#across = across.filter((rule) => !grid.across.includes(rule) && !isPiece(rule));
    const table = drawnTable(grid, inside, grounds, (things, cell) => this.#read(things, cell));
    // Without a table, its lines are free again for those who come later.
    if (!table) this.#across = across;
    if (!table) return;
    this.#things = {
      words: words.filter((word) => !isInside(word)),
      blocks: [...blocks.filter((block) => !isInside(block)), table],
    };
    this.#write([...grid.across, ...grid.down, ...grounds]);
  }

  /** What stands in an area, from top to bottom. */
  #read(things: Things, area: Area & Frame): Block[] {
    // Tables and rows of pieces read their own words, and take their lines, before `#withTexts`
    // looks for lines in the rest. The words of `whole` parts are left for paragraphs.
    const parts = partsOf(things);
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
    const cells = pieces.map((piece, index): Cell & Pick<Area, 'x0' | 'x1'> => {
      // A cell reaches to where the next begins: pieces at 50 to 120 and 200 to 300 give cells
      // from 50 to 200 and 200 to 300.
      const own = { ...area, x0: piece.x0, x1: pieces[index + 1]?.x0 ?? area.x1, isOpen: true };
      const [only, ...more] = piece.blocks;
      // A box beside a text needs no table of its own.
      const [box, ...rest] = only?.kind === 'table' && only.rows.length === 1 ? (only.rows[0]?.cells ?? []) : [];
      // True for a piece that is nothing but a table of one cell. That cell is used directly, with
      // its strokes, and ends at its own edge, so that `layoutOf` leaves white beside it.
      const isBox = box && rest.length + more.length + piece.words.length === 0;
      const content = isBox ? box : { blocks: this.#read(piece, own), strokes: {} };
      return { ...content, column: 0, columns: 1, rows: 1, x0: piece.x0, x1: isBox ? piece.x1 : own.x1 };
    });
    return layoutOf(cells, area);
  }

  #openTable(part: Extract<Part, { kind: 'table' }>): Table {
    const { page } = this;
    const shapes = { across: this.#across, down: page.down, grounds: page.grounds };
    // The height of a cell's text bounds the search for lines in it, while its width is that of
    // the column.
    const { table, drawn } = openTable(part, shapes, ({ words }, { x0, x1 }) =>
      this.#withTexts(words, [], { ...around(words), x0, x1, isOpen: true }),
    );
    this.#write(drawn);
    this.#across = this.#across.filter((rule) => !drawn.has(rule));
    return table;
  }

  /** With the paragraphs between these blocks, and the lines that are drawn there. */
  #withTexts(words: readonly Word[], solid: readonly Block[], area: Area & Frame): Block[] {
    const { page } = this;
    // Turned words stand beside the text, so they neither part paragraphs nor hide lines.
    const level = solid.filter(({ kind }) => kind !== 'turned');
    const isInBlock = (thing: Area): boolean => level.some((block) => holds(block, thing));
    const isLine = ({ from, to, at }: Rule): boolean =>
      at > area.y0 &&
      at < area.y1 &&
      from < area.x1 &&
      to > area.x0 &&
      to - from > LINES.shortest &&
      !isInBlock({ x0: from, x1: to, y0: at, y1: at }) &&
      !words.some((word) => word.y0 < at && word.y1 > at);
    // `linesBeside` compares a line with the latest row alone and relies on this order.
    const lines = this.#across.filter(isLine).sort((a, b) => a.at - b.at);
    this.#write(lines);
    this.#across = this.#across.filter((rule) => !lines.includes(rule));
    // Neither a line nor a block stands within a paragraph.
    const edges = [...lines.map(({ at }) => at), ...level.map(middleOf)].sort((a, b) => a - b);
    // Edges at 100 and 250 give three bands: up to 100, 100 to 250, and from 250 on. A word whose
    // middle is exactly 100 falls into the second, so each word is used once.
    const paragraphs = [-Infinity, ...edges].flatMap((top, index) => {
      const isHere = (word: Word): boolean => middleOf(word) >= top && middleOf(word) < (edges[index] ?? Infinity);
      return paragraphsOf(words.filter(isHere), { drawings: page.drawings, frame: area });
    });
    return [...solid, ...paragraphs, ...linesBeside(lines)].sort((a, b) => a.y0 - b.y0);
  }
}

/** Things beside each other as a table of one row; what is framed has white around it. */
function layoutOf(parts: readonly (Cell & Pick<Area, 'x0' | 'x1'>)[], area: Area): Table {
  // Both lists grow together: a cell's number is the count of columns before its own is added.
  const [columns, cells]: [number[], Cell[]] = [[], []];
  const add = (at: number, cell: Cell): void => {
    cells.push({ ...cell, column: columns.length });
    columns.push(at);
  };
  parts.forEach(({ x0, x1, ...cell }, index) => {
    add(x0, cell);
    // A box from 50 to 120 before a cell at 200 gives columns at 50, 120 and 200, the middle one
    // empty. Nothing follows the last cell.
    if ((parts[index + 1]?.x0 ?? x1) > x1) add(x1, { column: 0, columns: 1, rows: 1, blocks: [], strokes: {} });
  });
  return { kind: 'table', ...around([area]), columns, rows: [{ cells, y0: area.y0, y1: area.y1 }], isLayout: true };
}

/** Lines to write on may stand beside each other. */
function linesBeside(rules: readonly Rule[]): Block[] {
  const rows: Block[][] = [];
  for (const rule of rules) {
    const line: Block = { kind: 'line', ...levelArea(rule), stroke: rule };
    // Measured from the first line of the row, so that small steps do not add up. Without any row,
    // -Infinity is near nothing.
    if (near(rows.at(-1)?.[0]?.y0 ?? -Infinity, rule.at, SHAPES.sameLine)) rows.at(-1)?.push(line);
    else rows.push([line]);
  }
  return rows.flatMap((row) => {
    if (row.length === 1) return row;
    // Each cell ends with its line, so the gap to the next becomes an empty cell and the lines
    // stay apart.
    const cells = row.map((line) => ({
      ...{ column: 0, columns: 1, rows: 1 },
      blocks: [line],
      strokes: {},
      x0: line.x0,
      x1: line.x1,
    }));
    return [
      layoutOf(
        cells.sort((a, b) => a.x0 - b.x0),
        around(row),
      ),
    ];
  });
}

const middleOf = ({ y0, y1 }: Area): number => (y0 + y1) / 2;
