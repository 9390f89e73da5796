/*
 * Zod schemas describe the parameters of each PDF operation, and the types are derived from them,
 * so the check and the type can't drift apart. Strict objects refuse unknown keys, and refinements
 * judge fields that depend on each other. `Operation` takes the schemas' output, where defaults
 * are filled in: `opacity` is a number there even if the request left it out.
 */
import * as z from 'zod';

const page = z.int().min(0);
/**
 * Order and repeats pass: [2, 0, 2] is valid here, and `pagesOf` in pdf-operations.js makes pages
 * 1 and 3 of it.
 */
const pages = z.array(page).min(1);
const filled = z.string().min(1);
const none = z.strictObject({});

/**
 * The table in pdf-operations.js translates these names and takes an unknown one for `print`, so a
 * new name belongs in both.
 */
const PERMISSIONS = ['print', 'modify', 'copy', 'annotate', 'form', 'assemble', 'print-hq'] as const;

/** The parameters of each method that the PDF library does, as they come over the wire. */
export const PARAMETERS = {
  flatten: none,
  rotate: z.strictObject({
    rotations: z.array(z.strictObject({ page_index: z.int().min(-1), amount: z.literal([90, 180, 270]) })).min(1),
  }),
  'delete-pages': z.strictObject({ pageIndices: pages }),
  split: z.strictObject({ pageIndices: z.array(pages).min(1) }),
  merge: none,
  protect: z
    .strictObject({
      ownerPassword: filled.optional(),
      userPassword: filled.optional(),
      permissions: z.array(z.enum(PERMISSIONS)).optional(),
    })
    .refine((params) => params.ownerPassword ?? params.userPassword, 'a user password or an owner password is needed'),
  unprotect: z.strictObject({ password: z.string() }),
  watermark: z
    .strictObject({
      boundingBox: z.tuple([z.number(), z.number(), z.number(), z.number()]).optional(),
      opacity: z.number().min(0).max(1).default(1),
      rotation: z.number().default(0),
      contentDepth: z.enum(['above_existing', 'below_existing']).default('above_existing'),
      centerOnPage: z.boolean().default(false),
      fitToPageWidth: z.boolean().default(false),
      pageIndices: z.array(page).default([]),
    })
    .refine(
      ({ boundingBox: box }) => !box || (box[2] > box[0] && box[3] > box[1]),
      'boundingBox has to be x0, y0, x1, y1',
    )
    .refine((params) => params.boundingBox ?? (params.centerOnPage || params.fitToPageWidth), 'boundingBox is missing'),
};

export type Parameters = typeof PARAMETERS;

/** One operation for the library's threads: the method with its own parameters. */
export type Operation = { [M in keyof Parameters]: { method: M; params: z.output<Parameters[M]> } }[keyof Parameters];
