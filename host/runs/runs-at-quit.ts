import * as z from 'zod';

const running = z.looseObject({ attempt: z.looseObject({ status: z.literal('running') }) });

/**
 * Marks the unfinished runs in History's rows as ended by a quit. An unfinished run without the mark was ended by a
 * crash, perhaps because of its files. Answers the same list when no run is unfinished.
 */
export function markCutOffByQuit(rows: readonly unknown[]): readonly unknown[] {
  const marked = rows.map((row) => {
    const { data } = running.safeParse(row);
    return data ? { ...data, attempt: { ...data.attempt, endedByQuit: true } } : row;
  });
  return marked.some((row, index) => row !== rows[index]) ? marked : rows;
}
