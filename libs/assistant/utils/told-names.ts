import type { LlmContentBlock, LlmMessage } from '@orvend/bridge-contract';

/** The lines of a run's log end with names of documents or error messages. */
const END_OF_LOG_LINE = /(?:Processing file: | failed - | skipped - )(.*)$/gm;

/**
 * All texts in the tools' results, above all names of files, workflows and steps. The service repeats them in its
 * replies, where they must not be read as Markdown.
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
