import type { LlmContentBlock, LlmMessage } from '@orvend/bridge-contract';

/** A run's log names documents and quotes messages at the end of its lines. */
const END_OF_LOG_LINE = /(?:Processing file: | failed - | skipped - )(.*)$/gm;

/**
 * What the tools have told the service: names of files, workflows and steps above all. The service repeats them in its
 * replies, where they are no Markdown of its own.
 */
export function namesTold(history: readonly LlmMessage[]): ReadonlySet<string> {
  const names = new Set<string>();
  for (const { content } of history) {
    if (typeof content === 'string') continue;
    for (const result of content.flatMap(resultOf)) {
      textsIn(result, (text) => {
        names.add(text.trim());
        for (const [, end = ''] of text.matchAll(END_OF_LOG_LINE)) names.add(end.trim());
      });
    }
  }
  return names;
}

/** The parsed result of a tool, which is JSON. */
function resultOf(block: LlmContentBlock): unknown[] {
  const content = block.type === 'tool_result' && 'content' in block ? block.content : undefined;
  try {
    return typeof content === 'string' ? [JSON.parse(content)] : [];
  } catch {
    return [];
  }
}

function textsIn(value: unknown, found: (text: string) => void): void {
  if (typeof value === 'string') found(value);
  else if (typeof value === 'object' && value !== null) {
    Object.values(value).forEach((member) => textsIn(member, found));
  }
}
