import * as z from 'zod';
import { invalidRequest } from '../errors';
import type { MethodName } from '../methods/registry';
import { PARAMETERS } from '../operation';
import type { Operation, Parameters } from '../operation';
import type { Upload } from '../upload';

/** A method that runs in a process of its own, which checks the parameters. */
export interface MethodCall {
  method: string;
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

export const OPERATION_PATHS = Object.values(PATHS);

const SEVERAL_FILES = ['merge', 'watermark'];

/** What the request asks for, checked; raises the answer that says what is wrong with it. */
export function readWork(path: string, upload: Upload): Work {
  const { method } = upload;
  if (!isMethod(method) || PATHS[method] !== path) {
    throw invalidRequest(`There is no method “${method}” among the ${path}.`);
  }
  checkFiles(upload);
  if (!isOperation(method)) return { call: { method, params: upload.params } };
  const params = PARAMETERS[method].safeParse(upload.params);
  if (!params.success) throw invalidRequest(`Parameters of “${method}”: ${z.prettifyError(params.error)}`);
  return { operation: { method, params: params.data } as Operation };
}

function checkFiles({ method, several, files }: Upload): void {
  if (several !== SEVERAL_FILES.includes(method)) {
    throw invalidRequest(`The method “${method}” takes ${several ? 'one file, “file”' : 'files[0], files[1] …'}.`);
  }
  if (method === 'watermark' && files.length !== 2) {
    throw invalidRequest('The method “watermark” takes the document and the image.');
  }
}

const isMethod = (method: string): method is keyof typeof PATHS => Object.hasOwn(PATHS, method);
const isOperation = (method: string): method is keyof Parameters => Object.hasOwn(PARAMETERS, method);
