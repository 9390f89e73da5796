import type * as z from 'zod';

/** What a JSON text from outside says; undefined when it is none, or not of this form. */
export function readJson<T>(text: string, form: z.ZodType<T>): T | undefined {
  try {
    return form.safeParse(JSON.parse(text)).data;
  } catch {
    return undefined;
  }
}
