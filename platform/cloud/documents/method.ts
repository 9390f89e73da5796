import type { ZodType } from 'zod';
import type { OutputFile, UploadedFile } from './upload';

export interface MethodTask<Params> {
  files: UploadedFile[];
  params: Params;
  /** Results are written here; what else is needed for a while belongs into the temporary folder. */
  folder: string;
  /** The request ends after so long, done or not. */
  limitMs: number;
  /** From 0 to 1. */
  progress(fraction: number): void;
}

/** Documents, in page order where they are pages, or the data found. */
export type MethodResult = { files: OutputFile[]; several: boolean } | { data: Record<string, unknown> };

export interface Method<Params = unknown> {
  params: ZodType<Params>;
  run(task: MethodTask<Params>): Promise<MethodResult>;
}

export const defineMethod = <Params>(method: Method<Params>): Method<Params> => method;

/** A failure that the person can do something about; `detail` says what. */
export class DocumentError extends Error {
  constructor(
    readonly type: string,
    readonly detail: string,
  ) {
    super(detail);
  }
}

export const needsPassword = (): DocumentError =>
  new DocumentError('PasswordRequired', 'The document is protected with a password. Remove its protection first.');
