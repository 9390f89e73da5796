import { setTimeout as wait } from 'node:timers/promises';

const PAUSE_MS = 5_000;
/** A page answers within milliseconds; even on a busy machine this long means that it hangs. */
const PATIENCE_MS = 10_000;
/** The pause before a person who chose to wait is asked again. */
const MORE_PATIENCE_MS = 60_000;

/**
 * Asks a page for a sign of life every few seconds, until `ended`. When none comes, `onHang` is called repeatedly; its
 * signal tells when the page answers after all.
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
    // A failure counts as an answer: a page that has crashed or was closed doesn't hang.
    askPage().then(answer, answer);
    await pause(PATIENCE_MS, answered.signal);
    while (!answered.signal.aborted) {
      await onHang(answered.signal);
      await pause(MORE_PATIENCE_MS, answered.signal);
    }
  }
}
