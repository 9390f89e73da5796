/*
 * Queues 5,000 actions in one go and counts how many are done whenever a timer gets in.
 */
import { InTurns } from './in-turns';

it('does thousands in their order, and gives the page its turn between them', async () => {
  const turns = new InTurns();
  const done: number[] = [];
  const doneAtTurns = new Set<number>();
  const page = setInterval(() => doneAtTurns.add(done.length));
  for (let index = 0; index < 5_000; index++) {
    turns.do(() => {
      // Keeps busy for 0.02 ms: the 4,800 beyond the first 200 take 96 ms, several turns of 16.
      for (const end = performance.now() + 0.02; performance.now() < end;);
      done.push(index);
    });
  }
  await vi.waitFor(() => expect(done).toHaveLength(5_000));
  clearInterval(page);
  expect(done).toEqual(done.toSorted((a, b) => a - b));
  expect(doneAtTurns.size).toBeGreaterThan(2);
});
