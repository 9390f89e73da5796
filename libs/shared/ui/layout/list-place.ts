import { Injectable, inject, linkedSignal, signal } from '@angular/core';

/** About as many rows as a window shows; more are drawn while scrolling. */
const FIRST_ROWS = 20;
const MORE_ROWS = 40;

/** What a long list shows. */
export class ListPlace {
  readonly tab = signal(0);
  readonly query = signal('');
  readonly drawnCount = linkedSignal({
    source: () => [this.tab(), this.query()],
    computation: () => FIRST_ROWS,
  });
  scrollTop = 0;

  drawMore(): void {
    this.drawnCount.update((count) => count + MORE_ROWS);
  }
}

@Injectable({ providedIn: 'root' })
class ListPlaces {
  readonly all = new Map<string, ListPlace>();
}

/** Outlives the list's page, so that people who come back find the list as they left it. */
export function injectListPlace(list: string): ListPlace {
  const { all } = inject(ListPlaces);
  const place = all.get(list) ?? new ListPlace();
  all.set(list, place);
  return place;
}
