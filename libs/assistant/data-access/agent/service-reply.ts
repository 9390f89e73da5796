import type { LlmContentBlock, LlmStreamResult } from '@orvend/bridge-data-access';
import * as z from 'zod';

const block = z.union([
  z.looseObject({ type: z.literal('text'), text: z.string() }),
  z.looseObject({
    type: z.literal('tool_use'),
    id: z.string().min(1),
    name: z.string().min(1),
    // Without a valid input the tool fails with a message that helps the service to correct its call.
    input: z.record(z.string(), z.unknown()).catch({}),
  }),
  z.looseObject({ type: z.string().refine((type) => type !== 'text' && type !== 'tool_use') }),
]);

/** The content of a successful answer; undefined if it is invalid and couldn't be sent back with the next request. */
export function readReply(answer: LlmStreamResult | undefined): readonly LlmContentBlock[] | undefined {
  return answer?.ok ? z.array(block).safeParse(answer.content).data : undefined;
}
