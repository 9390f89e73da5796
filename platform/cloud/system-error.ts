/** Whether an error of the operating system has this code, such as "ENOENT". */
export function hasCode(error: unknown, code: string): error is Error {
  return error instanceof Error && 'code' in error && error.code === code;
}
