import type { Cell, Stroke } from '../reading/blocks';
import { cutThrough, nearestCut, stripAt } from './cuts';
import { ASIDE } from './places';
import type { Box } from './sheet-content';
import type { SheetText } from './sheet-texts';

/** The numbers of the sides around a cell, or around several that are one. */
interface Place {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export interface Slot extends Place, Pick<Cell, 'strokes' | 'ground'> {
  texts: SheetText[];
  align: 'left' | 'center' | 'right';
  /** In points: how far from its left side the text begins. */
  indent: number;
}

/** In points: how far the middle or the end of a text may be from that of its cells. */
const [NEAR, CLOSE] = [8, 3];

/** The cells of a sheet between these places of its page. */
export class Grid {
  readonly #slots: Slot[][];

  constructor(
    private readonly xs: readonly number[],
    private readonly ys: readonly number[],
  ) {
    this.#slots = ys.slice(1).map((_, top) =>
      xs.slice(1).map((__, left) => ({
        ...{ left, right: left + 1, top, bottom: top + 1 },
        ...{ texts: [], strokes: {}, align: 'left', indent: 0 },
      })),
    );
  }

  /** Row by row, with nothing where a cell above or to the left goes on. */
  get rows(): (Slot | undefined)[][] {
    return this.#slots.map((slots, row) =>
      slots.map((slot, column) => (slot.top === row && slot.left === column ? slot : undefined)),
    );
  }

  /** A usual text goes on over the empty cells beside it; all else takes as many as it needs. */
  write(text: SheetText, top: number, bottom: number): void {
    const { cell, align } = text;
    const place = cell
      ? { left: cutThrough(this.xs, cell.left), right: cutThrough(this.xs, cell.right), align }
      : this.#columnsOf(text, top);
    const right = Math.max(place.left + 1, place.right);
    const own = this.#slotsIn({ left: place.left, right, top, bottom });
    const [slot] = own;
    if (!slot) return;
    if (own.every((other) => other.texts.length === 0 && other.right - other.left + other.bottom - other.top === 2)) {
      Object.assign(slot, { right, bottom }, cell && { strokes: { ...cell.strokes }, ground: cell.ground });
      for (const other of own) (this.#slots[other.top] as Slot[])[other.left] = slot;
    }
    if (!text.text) return;
    slot.texts.push(text);
    slot.texts.sort((a, b) => a.y0 - b.y0 || a.x0 - b.x0);
    slot.align = place.align;
    // Not every program keeps a step from the right.
    slot.indent = slot.align === 'left' ? Math.max(0, text.x0 - (this.xs[slot.left] ?? 0)) : 0;
  }

  #columnsOf(
    { x0, x1, value, align, lines }: SheetText,
    row: number,
  ): Pick<Place, 'left' | 'right'> & Pick<SheetText, 'align'> {
    const within = Math.min(ASIDE, (x1 - x0) / 2);
    const left = stripAt(this.xs, x0 + within);
    const right = Math.min(this.xs.length - 1, stripAt(this.xs, x1 - within) + 1);
    const end = this.xs[right] ?? 0;
    if (align === 'center') {
      const middle = this.xs.flatMap((from, at) =>
        this.xs.flatMap((to, other) =>
          from <= x0 && to - x1 > (x1 - x0) / 8 && Math.abs(from + to - x0 - x1) < 2 * NEAR
            ? [{ left: at, right: other, align }]
            : [],
        ),
      );
      const [widest] = middle.sort((a, b) => b.right - b.left - (a.right - a.left));
      if (widest && this.#slotsIn({ ...widest, top: row, bottom: row + 1 }).every(({ texts }) => texts.length === 0))
        return widest;
    }
    const isAtRight = (!!value || align === 'right') && end - x1 < CLOSE;
    if (value ?? lines.flat().every(({ isMarked }) => isMarked))
      return { left, right, align: isAtRight ? 'right' : 'left' };
    return isAtRight ? { left: right - 1, right, align } : { left, right: left + 1, align: 'left' };
  }

  /** Draws along the sides of cells that are next to it. */
  draw({ x0, x1, y0, y1, strokes, ground }: Box): void {
    const place = {
      ...{ left: nearestCut(this.xs, x0), right: nearestCut(this.xs, x1) },
      ...{ top: nearestCut(this.ys, y0), bottom: nearestCut(this.ys, y1) },
    };
    const { left, right, top, bottom } = place;
    // A bar that is too thin for cells of its own is a thick line.
    const thin = top === bottom ? 'bottom' : left === right ? 'left' : undefined;
    const bar = thin && ground && { [thin]: { color: ground, thickness: Math.min(x1 - x0, y1 - y0) } };
    const lines = Object.entries({ ...strokes, ...bar }) as [keyof Place, Stroke][];
    for (const slot of this.#slotsIn({ left: left - 1, right: right + 1, top: top - 1, bottom: bottom + 1 })) {
      const isAcross = slot.left < Math.max(right, left + 1) && slot.right > left;
      const isDown = slot.top < Math.max(bottom, top + 1) && slot.bottom > top;
      for (const [side, stroke] of lines) {
        const isLevel = side === 'top' || side === 'bottom';
        for (const own of isLevel ? (['top', 'bottom'] as const) : (['left', 'right'] as const))
          if (slot[own] === place[side] && (isLevel ? isAcross : isDown)) slot.strokes[own] = stroke;
      }
      if (ground && !thin && isAcross && isDown) slot.ground ??= ground;
    }
  }

  #slotsIn({ left, right, top, bottom }: Place): Slot[] {
    const rows = this.#slots.slice(Math.max(0, top), bottom);
    return [...new Set(rows.flatMap((own) => own.slice(Math.max(0, left), right)))];
  }
}
