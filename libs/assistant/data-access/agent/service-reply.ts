import type { LlmContentBlock, LlmStreamResult } from '@orvend/bridge-data-access';
import * as z from 'zod';

const block = z.union([
  z.looseObject({ type: z.literal('text'), text: z.string() }),
  z.looseObject({
    type: z.literal('tool_use'),
    id: z.string().min(1),
    name: z.string().min(1),
    // A call without an input fails with words that the service can mend it by.
    input: z.record(z.string(), z.unknown()).catch({}),
  }),
  z.looseObject({ type: z.string().refine((type) => type !== 'text' && type !== 'tool_use') }),
]);

/** The blocks of a successful answer. Nothing for one that could neither be carried out nor sent back later. */
export function readReply(answer: LlmStreamResult | undefined): readonly LlmContentBlock[] | undefined {
  return answer?.ok ? z.array(block).safeParse(answer.content).data : undefined;
}
