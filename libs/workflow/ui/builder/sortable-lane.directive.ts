import { DestroyRef, Directive, ElementRef, effect, inject, input, output } from '@angular/core';
import { CarriedItem } from './carried-item';

/** How far a pressed pointer moves before it carries something. */
const DRAG_THRESHOLD = 5;

/** Places among the items, from 0. */
export interface ItemMoved {
  readonly from: number;
  readonly to: number;
}

/** Lets the items of a list be dragged up and down by their cards. It only says where one was let go. */
@Directive({ selector: 'ol[orvendSortableLane]', host: { '(pointerdown)': 'onPress($event)' } })
export class SortableLaneDirective {
  /** What the list shows. When it changes under the hand, there is nothing left to be let go. */
  readonly items = input.required<readonly unknown[]>({ alias: 'orvendSortableLane' });
  readonly locked = input(false);
  /** Selects the part of an item by which it can be taken. */
  readonly handle = input('.card');
  /** Once for each drag, however many others it passed; not when it ends where it began. */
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
    // A button is there to be pressed, also with a hand that isn't steady.
    if (!target.closest(this.handle()) || target.closest('button, input')) return;
    this.end();
    this.listeners = new AbortController();
    const { signal } = this.listeners;
    const onMove = (move: PointerEvent) => {
      if (move.buttons === 0) {
        // Released where the window isn't told.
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
    // Before anybody else: the key is meant for the drag alone.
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
