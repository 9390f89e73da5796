/** Answers the JSON values of a stream, one a line, each as soon as its line is complete. */
export async function* readNdjson(chunks: AsyncIterable<Uint8Array>, onChunk: () => void): AsyncGenerator {
  const decoder = new TextDecoder();
  let buffer = '';
  for await (const chunk of chunks) {
    onChunk();
    buffer += decoder.decode(chunk, { stream: true });
    const lines = buffer.split('\n');
    buffer = lines.pop() ?? '';
    for (const line of lines) yield* parseLine(line);
  }
  yield* parseLine(buffer + decoder.decode());
}

/** Nothing for a blank line. */
function parseLine(line: string): unknown[] {
  const text = line.trim();
  if (text === '') return [];
  try {
    return [JSON.parse(text) as unknown];
  } catch {
    throw new Error(`Ostrel assistant service sent a malformed NDJSON line: ${text.slice(0, 200)}`);
  }
}
