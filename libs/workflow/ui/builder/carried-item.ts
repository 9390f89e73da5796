/** Where an item of the lane lies while nothing is dragged, in pixels from the lane's top. */
export interface LaneSlot {
  readonly top: number;
  readonly height: number;
}

/** Within this many pixels of its edge the lane's scroller scrolls, by at most `SCROLL_STEP` pixels per frame. */
const SCROLL_EDGE = 48;
const SCROLL_STEP = 16;

/** The place of the carried item, whose top is at `top` now: past every neighbour whose middle it has reached. */
export function placeAt(slots: readonly LaneSlot[], from: number, top: number): number {
  const bottom = top + (slots[from]?.height ?? 0);
  const middles = slots.map((slot) => slot.top + slot.height / 2);
  const passedUp = middles.slice(0, from).filter((middle) => middle > top).length;
  const passedDown = middles.slice(from + 1).filter((middle) => middle < bottom).length;
  return from - passedUp + passedDown;
}

/** A dragged item: a copy of it follows the pointer up and down the lane, while the other items move aside. */
export class CarriedItem {
  /** The item's place if it were dropped now. */
  place: number;
  readonly from: number;

  private readonly slots: readonly LaneSlot[];
  private readonly copy: HTMLElement;
  private readonly height: number;
  /** How far below the item's top the pointer took hold of it. */
  private readonly grip: number;
  private readonly scroller: Element;
  private pointerY: number;
  private nextFrame = 0;

  constructor(
    private readonly lane: HTMLElement,
    private readonly items: readonly HTMLElement[],
    private readonly item: HTMLElement,
    private readonly pressedY: number,
  ) {
    this.from = items.indexOf(item);
    this.place = this.from;
    this.pointerY = pressedY;
    this.slots = items.map(({ offsetTop, offsetHeight }) => ({ top: offsetTop, height: offsetHeight }));
    this.height = item.offsetHeight;
    this.grip = pressedY - item.getBoundingClientRect().top;
    this.scroller = scrollerAround(lane);

    this.copy = document.importNode(item, true);
    this.copy.inert = true;
    this.copy.classList.add('carried');
    lane.append(this.copy);
    lane.classList.add('sorting');
    item.classList.add('slot');
    this.follow();
  }

  moveTo(pointerY: number): void {
    this.pointerY = pointerY;
  }

  /** Ends the drag and resets what is drawn; the caller moves the item to `place`. */
  letGo(): void {
    if (this.copy.isConnected) this.draw();
    this.putBack();
    this.lane.classList.remove('sorting');
  }

  /** Cancels the drag, so that the item stays where it was. The lane takes no clicks until the pointer is released. */
  giveUp(): void {
    this.putBack();
    this.place = this.from;
  }

  private putBack(): void {
    cancelAnimationFrame(this.nextFrame);
    this.copy.remove();
    this.item.classList.remove('slot');
    for (const item of this.items) item.style.translate = '';
  }

  private readonly follow = (): void => {
    this.scroll();
    this.draw();
    this.nextFrame = requestAnimationFrame(this.follow);
  };

  private draw(): void {
    const { top, height } = this.lane.getBoundingClientRect();
    const wanted = this.pointerY - top - this.grip;
    const y = Math.max(0, Math.min(wanted, height - this.height));
    this.copy.style.translate = `0 ${y}px`;
    const place = placeAt(this.slots, this.from, y);
    if (place === this.place) return;
    this.place = place;
    this.makeWay();
  }

  private makeWay(): void {
    const first = Math.min(this.from, this.place);
    const last = Math.max(this.from, this.place);
    const direction = Math.sign(this.place - this.from);
    const passed = this.slots.slice(first, last + 1).reduce((sum, { height }) => sum + height, -this.height);
    this.items.forEach((item, index) => {
      const isPassed = index >= first && index <= last;
      const shift = index === this.from ? passed * direction : -this.height * direction;
      item.style.translate = isPassed ? `0 ${shift}px` : '';
    });
  }

  /** Scrolls only in the direction of the drag: an item picked up next to an edge must not scroll by itself. */
  private scroll(): void {
    const { top, bottom } = this.scroller.getBoundingClientRect();
    const way = this.pointerY - this.pressedY;
    const beyond = way < 0 ? this.pointerY - top - SCROLL_EDGE : this.pointerY - bottom + SCROLL_EDGE;
    if (beyond * way > 0) {
      this.scroller.scrollTop += Math.max(-SCROLL_STEP, Math.min(Math.round(beyond / 3), SCROLL_STEP));
    }
  }
}

function scrollerAround(element: Element): Element {
  const parent = element.parentElement;
  if (!parent) return element;
  return /auto|scroll/.test(getComputedStyle(parent).overflowY) ? parent : scrollerAround(parent);
}
