/** Far longer than any message, yet small enough to keep in memory. */
const MAX_ANSWER_BYTES = 16 * 1024 * 1024;

/** Answers the JSON values of a stream, one a line, each as soon as its line is complete. */
export async function* readNdjson(chunks: AsyncIterable<Uint8Array>, onChunk: () => void): AsyncGenerator {
  const decoder = new TextDecoder();
  let line = '';
  let left = MAX_ANSWER_BYTES;
  for await (const chunk of chunks) {
    onChunk();
    left -= chunk.length;
    if (left < 0) throw new Error('Ostrel assistant service sent an answer without an end');
    // Only the new chunk is searched for line ends, since a long line arrives in thousands of chunks.
    const [rest = '', ...others] = decoder.decode(chunk, { stream: true }).split('\n');
    line += rest;
    for (const next of others) {
      yield* parseLine(line);
      line = next;
    }
  }
  yield* parseLine(line + decoder.decode());
}

/** Nothing for a blank line. */
function parseLine(line: string): unknown[] {
  const text = line.trim();
  if (text === '') return [];
  try {
    return [JSON.parse(text) as unknown];
  } catch {
    // Not the line itself: this is logged, and a line that was cut quotes the chat.
    throw new Error(`Ostrel assistant service sent a malformed NDJSON line: ${text.length} characters`);
  }
}
