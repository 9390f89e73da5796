import type { Cell, Stroke } from '../reading/blocks';
import { cutAt } from './cuts';
import { ASIDE, asideOf, slackOf } from './places';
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
  /** Where it begins on the page. */
  x0: number;
}

/** In points: how far from the end of its cells a text stands at the right. */
const CLOSE = 3;

/** The cells of a sheet between these places of its page. */
export class Grid {
  readonly #slots: Slot[][];

  constructor(
    private readonly xs: readonly number[],
    private readonly ys: readonly number[],
  ) {
    this.#slots = ys.slice(1).map((_, top) =>
      xs.slice(1).map((_x, left) => ({
        x0: xs[left] ?? 0,
        left,
        right: left + 1,
        top,
        bottom: top + 1,
        texts: [],
        strokes: {},
        ground: undefined,
      })),
    );
  }

  /** Row by row, with nothing where a cell above or to the left goes on. */
  get rows(): (Slot | undefined)[][] {
    return this.#slots.map((slots, row) =>
      slots.map((slot, column) => (slot.top === row && slot.left === column ? slot : undefined)),
    );
  }

  /** A usual text goes on over the empty cells beside it; amounts and the cells of tables take as many as they need. */
  write(text: SheetText): void {
    const { x0, x1, y0, y1, cell, value } = text;
    const within = asideOf(text);
    const left = Math.min(cutAt(this.xs, cell ? cell.left.to : x0 + within), this.xs.length - 2);
    const end = cell ? cutAt(this.xs, cell.right.to) : cutAt(this.xs, x1 - within) + 1;
    const top = Math.min(cutAt(this.ys, y0 + slackOf(text)), this.ys.length - 2);
    const isAtRight = !cell && (this.xs[end] ?? 0) - x1 < CLOSE && (value ?? text.align === 'right');
    const own = this.#slotsIn({
      left: isAtRight && !value ? end - 1 : left,
      right: (cell ?? value ?? isAtRight) ? Math.max(left + 1, end) : left + 1,
      top,
      bottom: cell ? Math.max(top + 1, cutAt(this.ys, y1 + slackOf(text))) : top + 1,
    });
    const [slot, last] = [own[0], own.at(-1)];
    if (!slot || !last) return;
    if (own.every((other) => other.texts.length === 0 && other.right - other.left + other.bottom - other.top === 2)) {
      Object.assign(
        slot,
        { right: last.right, bottom: last.bottom },
        cell && { strokes: { ...cell.strokes }, ground: cell.ground },
      );
      for (const other of own) (this.#slots[other.top] as Slot[])[other.left] = slot;
    }
    if (!text.text) return;
    if (!cell) text.align = isAtRight ? 'right' : 'left';
    slot.texts.push(text);
    slot.texts.sort((a, b) => a.y0 - b.y0 || a.x0 - b.x0);
  }

  /** Draws along the sides of cells that are next to it. */
  draw({ x0, x1, y0, y1, strokes, ground }: Box): void {
    const [left, right] = [cutAt(this.xs, x0 + ASIDE), cutAt(this.xs, x1 + ASIDE)];
    const [top, bottom] = [cutAt(this.ys, y0 + ASIDE / 2), cutAt(this.ys, y1 + ASIDE / 2)];
    const place = { left, right, top, bottom };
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
