import { Injectable, inject, linkedSignal, signal } from '@angular/core';

/** About as many rows as a window shows. */
const FIRST_ROWS = 20;

/** What a long list shows. */
export class ListPlace {
  readonly tab = signal(0);
  readonly query = signal('');
  scrollTop = 0;

  private readonly drawn = linkedSignal({
    source: () => [this.tab(), this.query()],
    computation: () => ({ from: 0, to: FIRST_ROWS }),
  });

  /** The rows to draw, and how many there are before and after them. */
  part<Row>(rows: readonly Row[]): { before: number; drawn: readonly Row[]; after: number } {
    const { from, to } = this.drawn();
    return {
      before: Math.min(from, rows.length),
      drawn: rows.slice(from, to),
      after: Math.max(0, rows.length - to),
    };
  }

  draw(from: number, to: number): void {
    this.drawn.set({ from: Math.max(0, from), to: Math.max(0, to) });
  }
}

@Injectable({ providedIn: 'root' })
class ListPlaces {
  readonly all = new Map<string, ListPlace>();
}

/**
 * Outlives the list's page, so that people who come back find the list scrolled as they left it. They always find all of
 * it: what they were looking for then would hide what they look for now.
 */
export function injectListPlace(list: string): ListPlace {
  const { all } = inject(ListPlaces);
  const left = all.get(list);
  const place = left && left.tab() === 0 && left.query() === '' ? left : new ListPlace();
  all.set(list, place);
  return place;
}
