/** The most actions that are done at once before the others have to wait. */
const AT_ONCE = 200;
/** How long the actions that wait may hold up the page at a time. */
const TURN_MS = 16;

/** Does one action after another, and when thousands come together, lets the page have its turn between them. */
export class InTurns {
  private readonly waiting: (() => void)[] = [];
  private doneAtOnce = 0;

  do(action: () => void): void {
    if (this.waiting.length > 0 || this.doneAtOnce === AT_ONCE) {
      if (this.waiting.push(action) === 1) this.goOnLater();
      return;
    }
    if (this.doneAtOnce++ === 0) setTimeout(() => (this.doneAtOnce = 0));
    action();
  }

  private goOnLater(): void {
    setTimeout(() => {
      const end = performance.now() + TURN_MS;
      let done = 0;
      try {
        while (done < this.waiting.length && performance.now() < end) this.waiting[done++]?.();
      } finally {
        // An action that fails takes no other along.
        this.waiting.splice(0, done);
        if (this.waiting.length > 0) this.goOnLater();
      }
    });
  }
}
