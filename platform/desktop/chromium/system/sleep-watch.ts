const TICK_MS = 5_000;
const JUMP_MS = 15_000;

/** Notices that the machine slept: the clock has moved on much further than the timer waited. */
export function watchSleep(onResume: () => void, now: () => number = Date.now): () => void {
  let last = now();
  const timer = setInterval(() => {
    const time = now();
    if (time - last > TICK_MS + JUMP_MS) onResume();
    last = time;
  }, TICK_MS);
  timer.unref();
  return () => clearInterval(timer);
}
