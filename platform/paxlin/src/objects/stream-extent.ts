interface Extent {
  readonly start: number;
  readonly end: number;
  readonly lengthIsRight: boolean;
  /** False when the file ends before the stream does. */
  readonly isComplete: boolean;
}

/** Finds a stream's data between the word `stream` and `limit`, even when its stated length is wrong. */
export function streamExtent(
  bytes: Buffer,
  afterKeyword: number,
  length: number | undefined,
  limit: number,
  keepsLineEnd = false,
): Extent {
  const start = streamStart(bytes, afterKeyword);
  if (length !== undefined && length >= 0 && start + length <= limit && endsAt(bytes, start + length)) {
    return { start, end: start + length, lengthIsRight: true, isComplete: true };
  }
  const rest = bytes.subarray(start, limit);
  let size = rest.indexOf('endstream', 0, 'latin1');
  const isComplete = size >= 0 || limit < bytes.length;
  if (size < 0) size = rest.lastIndexOf('endobj', undefined, 'latin1');
  if (size < 0) size = rest.length;
  const data = rest.subarray(0, size);
  const end = start + (keepsLineEnd ? data : withoutLineEnd(data)).length;
  return { start, end, lengthIsRight: false, isComplete };
}

export function withoutLineEnd(data: Buffer): Buffer {
  let { length } = data;
  if (data[length - 1] === 10) length--;
  if (data[length - 1] === 13) length--;
  return data.subarray(0, length);
}

/** The position of the data's first byte; `afterKeyword` is the position after the word `stream`. */
export function streamStart(bytes: Buffer, afterKeyword: number): number {
  let at = afterKeyword;
  while (bytes[at] === 32) at++;
  if (bytes[at] === 13) return bytes[at + 1] === 10 ? at + 2 : at + 1;
  return bytes[at] === 10 ? at + 1 : afterKeyword;
}

function endsAt(bytes: Buffer, position: number): boolean {
  let at = position;
  while (bytes[at] === 10 || bytes[at] === 13 || bytes[at] === 32) at++;
  return bytes.toString('latin1', at, at + 9) === 'endstream';
}
