/** Where an item lies when none is carried, in pixels from the lane's top. */
export interface LaneSlot {
  readonly top: number;
  readonly height: number;
}

/** How near to the edge of what scrolls the pointer makes it scroll, and how far at most between two frames. */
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

/** An item in hand: a copy of it follows the pointer up and down the lane, while the others make way. */
export class CarriedItem {
  /** Its place among the items as it would be let go now. */
  place: number;
  readonly from: number;

  private readonly slots: readonly LaneSlot[];
  private readonly copy: HTMLElement;
  private readonly height: number;
  /** Where it was taken hold of. */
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

  /** Puts everything back; whoever listens puts the item in its new place. */
  letGo(): void {
    if (this.copy.isConnected) this.draw();
    this.putBack();
    this.lane.classList.remove('sorting');
  }

  /** The item stays where it was. Until the pointer lets go, the lane still takes no clicks. */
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
    const [first, last] = [Math.min(this.from, this.place), Math.max(this.from, this.place)];
    const direction = Math.sign(this.place - this.from);
    const passed = this.slots.slice(first, last + 1).reduce((sum, { height }) => sum + height, -this.height);
    this.items.forEach((item, index) => {
      const isPassed = index >= first && index <= last;
      const shift = index === this.from ? passed * direction : -this.height * direction;
      item.style.translate = isPassed ? `0 ${shift}px` : '';
    });
  }

  /** Only the way that it is carried: it may have been taken up at the very edge. */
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
