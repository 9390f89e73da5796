import type * as z from 'zod';

/** Reads a JSON text from outside; undefined when the text is no JSON or doesn't match `form`. */
export function readJson<T>(text: string, form: z.ZodType<T>): T | undefined {
  try {
    return form.safeParse(JSON.parse(text)).data;
  } catch {
    return undefined;
  }
}
