import * as z from 'zod';

/** A problem of the request, not of its document. */
export const INVALID_REQUEST = 'InvalidRequest';

/** What the service tells the process of a request, and what it hears from it. */
export const METHOD_REQUEST = z.object({
  method: z.string(),
  params: z.unknown(),
  files: z.array(z.object({ path: z.string(), name: z.string(), size: z.number() })),
  folder: z.string(),
  limitMs: z.number(),
});

export const METHOD_ANSWER = z.union([
  z.object({ progress: z.number() }),
  z.object({
    result: z.union([
      z.object({ files: z.array(z.object({ path: z.string(), name: z.string() })), several: z.boolean() }),
      z.object({ data: z.record(z.string(), z.unknown()) }),
    ]),
  }),
  z.object({ problem: z.object({ type: z.string(), detail: z.string() }) }),
]);

export type MethodRequest = z.infer<typeof METHOD_REQUEST>;
export type MethodAnswer = z.infer<typeof METHOD_ANSWER>;
