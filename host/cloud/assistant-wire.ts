import type { LlmMessage, LlmStreamRequest } from '@orvend/bridge-contract';
import * as z from 'zod';

/** The service accepts only these types of blocks; others, such as a model's thoughts, are left out. */
const WireBlock = z.looseObject({ type: z.enum(['text', 'tool_use', 'tool_result']) });
type WireBlock = z.infer<typeof WireBlock>;

/** The request in the service's own spelling. The service itself chooses model, prompt and limits. */
export function buildRequestBody(request: LlmStreamRequest): string {
  return JSON.stringify({
    messages: request.messages.flatMap(toWireMessage),
    tools: (request.tools ?? []).map(({ name, description, input_schema }) => ({
      name,
      description,
      inputSchema: input_schema,
    })),
    blocks: request.blocks ?? [],
    currentWorkflow: request.currentWorkflow,
    executionMode: request.executionMode,
  });
}

/** An empty list when the service accepts none of the message's blocks. */
function toWireMessage(message: LlmMessage): object[] {
  if (!Array.isArray(message.content)) return [message];
  const content = message.content.flatMap((block) => WireBlock.safeParse(block).data ?? []).map(toWireBlock);
  return content.length > 0 ? [{ ...message, content }] : [];
}

function toWireBlock(block: WireBlock): Record<string, unknown> {
  if (block.type !== 'tool_result') return block;
  const { type, tool_use_id: toolUseId, content, is_error: isError } = block;
  return { type, toolUseId, content, ...(isError !== undefined && { isError }) };
}
