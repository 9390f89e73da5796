import { setTimeout as wait } from 'node:timers/promises';

const PAUSE_MS = 5_000;
/** A page answers within milliseconds; even on a busy machine this long means that it hangs. */
const PATIENCE_MS = 10_000;
/** Whoever chose to wait isn't asked again at once. */
const MORE_PATIENCE_MS = 60_000;

/**
 * Asks a page for a sign of life every few seconds until the signal ends it. When none comes, `onHang` is called, again
 * and again; its signal tells when one comes after all.
 */
export async function watchForHangs(
  askPage: () => Promise<unknown>,
  onHang: (answered: AbortSignal) => Promise<void>,
  ended: AbortSignal,
): Promise<void> {
  const pause = (ms: number, signal: AbortSignal): Promise<void> =>
    wait(ms, undefined, { ref: false, signal }).catch(() => undefined);

  while (!ended.aborted) {
    await pause(PAUSE_MS, ended);
    const answered = new AbortController();
    const answer = (): void => answered.abort();
    // A page that crashed or was closed doesn't hang.
    askPage().then(answer, answer);
    await pause(PATIENCE_MS, answered.signal);
    while (!answered.signal.aborted) {
      await onHang(answered.signal);
      await pause(MORE_PATIENCE_MS, answered.signal);
    }
  }
}
