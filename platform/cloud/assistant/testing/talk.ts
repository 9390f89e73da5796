/*
 * Posts a body to the assistant's endpoint through a test cloud and turns the streamed answer into
 * one object. The answer is newline-delimited JSON: talk reads it to its end, parses each line on
 * its own, and keeps them all in lines. The stop reason, the text and the tool calls are then
 * taken from the last line alone, so a test that cares about the deltas has to look through lines.
 */
import type { TestCloud } from '../../testing/use-cloud';

interface Line {
  readonly type: string;
  readonly delta?: string;
  readonly stopReason?: string;
  readonly content?: readonly Block[];
  readonly title?: string;
}

export interface Block {
  readonly type: string;
  readonly text?: string;
  readonly id: string;
  readonly name: string;
  readonly input: Readonly<Record<string, unknown>>;
}

export interface Reply {
  readonly status: number;
  readonly lines: readonly Line[];
  /** Of the last line. */
  readonly stopReason: string | undefined;
  readonly text: string;
  readonly calls: readonly Block[];
}

/** Sends a request body as the application does. */
export async function talk(services: TestCloud, body: object, session: object): Promise<Reply> {
  const answer = await services.send('/ostrel-orvend-wizard/messages', {
    method: 'POST',
    headers: { ...session, 'content-type': 'application/json', accept: 'application/x-ndjson' },
    body: JSON.stringify(body),
  });
  const lines = (await answer.body.text())
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line) as Line);
  // An empty body doesn't get this far: splitting it still gives one empty string, on which
  // JSON.parse throws. A last line without content gives an empty text and no calls.
  const { stopReason, content = [] } = lines.at(-1) ?? {};
  const text = content.flatMap((block) => block.text ?? []).join('\n');
  return {
    status: answer.statusCode,
    lines,
    stopReason,
    text,
    calls: content.filter(({ type }) => type === 'tool_use'),
  };
}
