/** Whether a call of the system failed for this reason, such as "ENOENT". */
export function hasCode(error: unknown, code: string): error is Error {
  return error instanceof Error && 'code' in error && error.code === code;
}
