const MIB = 1024 * 1024;

/** What a step has read out of a document, such as the place of each word of a long book. */
export const MAX_DATA_BYTES = 64 * MIB;
/** Everything else: job states, errors, tokens, addresses. Real ones have some thousand characters. */
export const MAX_REPORT_BYTES = MIB;

/** Reads an answer that is no download, and stops where it has become longer than any such answer is. */
export async function readUpTo(
  limit: number,
  body: AsyncIterable<Uint8Array>,
): Promise<{ bytes: Buffer; isWhole: boolean }> {
  const chunks: Uint8Array[] = [];
  let left = limit;
  for await (const chunk of body) {
    chunks.push(chunk.subarray(0, left));
    left -= chunk.length;
    if (left < 0) break;
  }
  return { bytes: Buffer.concat(chunks), isWhole: left >= 0 };
}
