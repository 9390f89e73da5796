import * as z from 'zod';

const running = z.looseObject({ attempt: z.looseObject({ status: z.literal('running') }) });

/**
 * The rows of History, with a mark on the runs that a quit cuts off. Those that have none at the next start were cut off
 * by a crash, for which their files may be to blame. The same list when no run is at work.
 */
export function markCutOffByQuit(rows: readonly unknown[]): readonly unknown[] {
  const marked = rows.map((row) => {
    const { data } = running.safeParse(row);
    return data ? { ...data, attempt: { ...data.attempt, endedByQuit: true } } : row;
  });
  return marked.some((row, index) => row !== rows[index]) ? marked : rows;
}
