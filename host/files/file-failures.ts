import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import type { FileErrorCode, RequestFailureCode } from '@orvend/bridge-contract';
import { RequestError, errorCode, errorMessage } from '../tools/error-message';

const SYSTEM_CODES: Readonly<Record<FileErrorCode, true>> = {
  ENOSPC: true,
  EDQUOT: true,
  EFBIG: true,
  EACCES: true,
  EPERM: true,
  EROFS: true,
  EBUSY: true,
  ETXTBSY: true,
  ENOENT: true,
};
const isSystemCode = (code = ''): code is FileErrorCode => Object.hasOwn(SYSTEM_CODES, code);

/** Why a file that was to be written isn't. */
export function writeFailure(error: unknown): RequestFailureCode {
  if (error instanceof RequestError) return error.code;
  const code = errorCode(error);
  return isSystemCode(code) ? code : 'not-written';
}

/** What the system says of a drive whose connection is lost; it comes back, or its folder goes as well. */
const LOST_DRIVE: readonly unknown[] = [
  'ENOTCONN',
  'ENODEV',
  'ENXIO',
  'ESTALE',
  'ETIMEDOUT',
  'EHOSTDOWN',
  'EHOSTUNREACH',
  'ENETUNREACH',
];

/** Why a file can't be read. A missing permission says nothing of the folder for results, whose codes it would share. */
export function readFailure(error: unknown): RequestFailureCode {
  if (error instanceof RequestError) return error.code;
  const code = errorCode(error);
  if (LOST_DRIVE.includes(code) || (code === 'ENOENT' && isFolderGone(error))) return 'documents-folder-missing';
  return code === 'ENOENT' || code === 'EBUSY' ? code : 'unreadable';
}

/** Asks the disk directly, since it has just answered. */
const isFolderGone = (error: unknown): boolean =>
  error instanceof Error && 'path' in error && typeof error.path === 'string' && !existsSync(dirname(error.path));

export const unreadable = (cause: unknown): RequestError =>
  new RequestError(readFailure(cause), errorMessage(cause), { cause });

/** `message` says what was tried. */
export const unwritten = (message: string, cause: unknown): RequestError =>
  new RequestError(writeFailure(cause), `${message}: ${errorMessage(cause)}`, { cause });

/** The same for the application's own temporary files, which may be on another disk than the results. */
export const unwrittenWork = (message: string, cause: unknown): RequestError => {
  const code = cause instanceof RequestError ? cause.code : 'no-room-to-work';
  return new RequestError(code, `${message}: ${errorMessage(cause)}`, { cause });
};
