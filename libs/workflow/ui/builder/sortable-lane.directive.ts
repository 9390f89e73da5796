import { DestroyRef, Directive, ElementRef, effect, inject, input, output } from '@angular/core';
import { CarriedItem } from './carried-item';

/** How many pixels a pressed pointer has to move before a drag begins. */
const DRAG_THRESHOLD = 5;

/** Places among the items, from 0. */
export interface ItemMoved {
  readonly from: number;
  readonly to: number;
}

/** Lets the items of a list be dragged up and down. It reports the new place; the host reorders the list. */
@Directive({ selector: 'ol[orvendSortableLane]', host: { '(pointerdown)': 'onPress($event)' } })
export class SortableLaneDirective {
  /** The items that the list shows. A change during a drag ends the drag, since its places no longer hold. */
  readonly items = input.required<readonly unknown[]>({ alias: 'orvendSortableLane' });
  readonly locked = input(false);
  /** Selector of the part of an item by which it can be dragged. */
  readonly handle = input('.card');
  /** Raised when an item is dropped in another place than before. */
  readonly itemMoved = output<ItemMoved>();

  private readonly lane = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private listeners = new AbortController();
  private carried: CarriedItem | undefined;

  constructor() {
    effect(() => {
      this.items();
      this.locked();
      this.end();
    });
    inject(DestroyRef).onDestroy(() => this.end());
  }

  protected onPress({ target, button, clientX, clientY }: PointerEvent): void {
    if (this.locked() || button !== 0 || !(target instanceof Element)) return;
    // A press on a button never begins a drag, even if the pointer slips a little.
    if (!target.closest(this.handle()) || target.closest('button, input')) return;
    this.end();
    this.listeners = new AbortController();
    const { signal } = this.listeners;
    const onMove = (move: PointerEvent) => {
      if (move.buttons === 0) {
        // The button was released outside the window, which raises no `pointerup`.
        this.end();
      } else if (this.carried) {
        this.carried.moveTo(move.clientY);
      } else if (Math.hypot(move.clientX - clientX, move.clientY - clientY) >= DRAG_THRESHOLD) {
        const items = [...this.lane.querySelectorAll<HTMLElement>(':scope > li')];
        const item = items.find((candidate) => candidate.contains(target));
        if (item) this.carried = new CarriedItem(this.lane, items, item, clientY);
        this.carried?.moveTo(move.clientY);
      }
    };
    window.addEventListener('pointermove', onMove, { signal });
    window.addEventListener('pointerup', ({ clientY: y }) => this.drop(y), { signal });
    window.addEventListener('pointercancel', () => this.end(), { signal });
    // Captured, so that Escape ends the drag and nothing else.
    window.addEventListener('keydown', (event) => this.onKeyDown(event), { signal, capture: true });
  }

  private onKeyDown(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || !this.carried) return;
    event.preventDefault();
    event.stopPropagation();
    this.carried.giveUp();
  }

  private drop(pointerY: number): void {
    const { carried } = this;
    carried?.moveTo(pointerY);
    this.end();
    if (carried && carried.place !== carried.from) this.itemMoved.emit({ from: carried.from, to: carried.place });
  }

  private end(): void {
    this.listeners.abort();
    this.carried?.letGo();
    this.carried = undefined;
  }
}
