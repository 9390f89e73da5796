/*
 * Turns an uploaded request into checked work. `readWork` first matches the method with the
 * address, then the number of files, then the parameters, and the first mismatch raises the
 * answer. A method with a schema in `PARAMETERS` becomes an operation with parsed parameters;
 * another one becomes a call whose parameters pass on as they came.
 */
import * as z from 'zod';
import { invalidRequest } from './errors';
import type { MethodName } from './methods/registry';
import type { Upload } from './upload';

/**
 * There is no upper limit, since the page count is known only once the document is open.
 */
const page = z.int().min(0);
/**
 * An empty list is refused here; watermark, where it stands for all pages, uses an array without
 * this minimum.
 */
const pages = z.array(page).min(1);
/**
 * An empty owner's password would hide the user's in the check of `protect`, because `??` passes
 * over missing values only.
 */
const filled = z.string().min(1);
const none = z.strictObject({});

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

/**
 * Its keys are part of the type of `PATHS`, so a new schema without an address doesn't compile.
 */
type Parameters = typeof PARAMETERS;

/** One operation for the library's threads: the method with its own parameters. */
export type Operation = { [M in keyof Parameters]: { method: M; params: z.output<Parameters[M]> } }[keyof Parameters];

/** A method that runs in a process of its own, which checks the parameters. */
export interface MethodCall {
  method: string;
  /**
   * Still unchecked: `readWork` has looked only at the method, its address and the files.
   */
  params: unknown;
}

/** What a request asks for: an operation of the library's threads, or a call for a process of its own. */
export type Work = { operation: Operation } | { call: MethodCall };

/** The address of each method. */
const PATHS: Readonly<Record<keyof Parameters | MethodName, string>> = {
  flatten: 'transformations',
  optimize: 'transformations',
  ocr: 'transformations',
  rotate: 'transformations',
  'delete-pages': 'transformations',
  split: 'transformations',
  merge: 'transformations',
  'set-properties': 'transformations',
  protect: 'transformations',
  unprotect: 'transformations',
  watermark: 'transformations',
  redact: 'transformations',
  'to-pdfa': 'conversions',
  'to-pdf': 'conversions',
  'to-docx': 'conversions',
  'to-xlsx': 'conversions',
  'to-pptx': 'conversions',
  'to-png': 'conversions',
  'to-jpeg': 'conversions',
  'pii-bounding-boxes': 'extractions',
  invoices: 'extractions',
  'text-bounding-boxes': 'extractions',
  tables: 'extractions',
  forms: 'extractions',
  properties: 'extractions',
};

/**
 * One entry for each method, so the same address comes up repeatedly.
 */
export const OPERATION_PATHS = Object.values(PATHS);

const SEVERAL_FILES = ['merge', 'watermark'];

/** What the request asks for, checked; raises the answer that says what is wrong with it. */
export function readWork(path: string, upload: Upload): Work {
  const { method } = upload;
  // The name is checked first, so that the lookup meets known keys only. “rotate” sent to
  // “conversions” fails like an unknown name, since its address is “transformations”.
  if (!isMethod(method) || PATHS[method] !== path) {
    throw invalidRequest(`There is no method “${method}” among the ${path}.`);
  }
  checkFiles(upload);
  // “ocr” has an address but no schema, so it leaves here as a call.
  if (!isOperation(method)) return { call: { method, params: upload.params } };
  const params = PARAMETERS[method].safeParse(upload.params);
  if (!params.success) throw invalidRequest(`Parameters of “${method}”: ${z.prettifyError(params.error)}`);
  // The cast is needed because TypeScript doesn't see that `method` and `params` belong to the
  // same member of the union.
  return { operation: { method, params: params.data } as Operation };
}

function checkFiles({ method, several, files }: Upload): void {
  // Both ways of sending are compared: “flatten” with several files gives true against false and
  // is told to send one, “merge” with a single file the reverse.
  if (several !== SEVERAL_FILES.includes(method)) {
    throw invalidRequest(`The method “${method}” takes ${several ? 'one file, “file”' : 'files[0], files[1] …'}.`);
  }
  if (method === 'watermark' && files.length !== 2) {
    throw invalidRequest('The method “watermark” takes the document and the image.');
  }
}

/**
 * Own keys only: with `in`, inherited names such as “toString” would pass for methods.
 */
const isMethod = (method: string): method is keyof typeof PATHS => Object.hasOwn(PATHS, method);
const isOperation = (method: string): method is keyof Parameters => Object.hasOwn(PARAMETERS, method);
