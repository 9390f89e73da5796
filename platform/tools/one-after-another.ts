/**
 * Gives a function that runs tasks one after another, in the order of its calls. A failed task fails for its own caller
 * and holds up nobody behind it.
 */
export function oneAfterAnother(): <T>(task: () => Promise<T> | T) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  return (task) => {
    const turn = last.then(task);
    last = turn.catch(() => undefined);
    return turn;
  };
}
