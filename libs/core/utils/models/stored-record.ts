import type * as z from 'zod';

/**
 * Reads a record that somebody may have damaged. What can't be read of it counts as not stored; undefined when the rest
 * is not enough.
 */
export function readStoredRecord<T>(schema: z.ZodType<T>, stored: unknown): T | undefined {
  const { data, error } = schema.safeParse(stored);
  if (!error) return data;
  const unreadable = new Set(error.issues.map(({ path }) => path[0]));
  const isNoRecord = unreadable.has(undefined);
  if (isNoRecord) return undefined;
  const members = Object.entries(stored ?? {}).filter(([name]) => !unreadable.has(name));
  return schema.safeParse(Object.fromEntries(members)).data;
}
