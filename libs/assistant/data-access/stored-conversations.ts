import type {
  AssistantChatMessage,
  AssistantConversation,
  AssistantMessagePart,
  AssistantProblemKind,
} from '@orvend/assistant-utils';
import { isAssistantProblemKind } from '@orvend/assistant-utils';
import type { LlmMessage } from '@orvend/bridge-data-access';
import { readStoredRecord } from '@orvend/core-utils';
import * as z from 'zod';

const text = z.string().catch('');

const knownPart = z.discriminatedUnion('type', [
  z.looseObject({ type: z.literal('text'), text: z.string() }),
  z.looseObject({ type: z.literal('tool'), name: z.string(), label: z.string(), ok: z.boolean() }),
  z.looseObject({
    type: z.literal('steps'),
    steps: z.array(z.looseObject({ name: z.string(), detail: z.string() })),
    undoId: z.string(),
  }),
] satisfies [z.ZodType<AssistantMessagePart>, ...z.ZodType<AssistantMessagePart>[]]);

const message = z.looseObject({
  id: z.string(),
  role: z.enum(['user', 'assistant']),
  parts: listOf(knownPart),
  createdAt: text,
  error: z.string().exactOptional(),
  errorKind: z.custom<AssistantProblemKind>(isAssistantProblemKind).exactOptional(),
} satisfies Record<keyof AssistantChatMessage, z.ZodType>);

const apiMessage = z.looseObject({
  role: z.enum(['user', 'assistant']),
  content: z.union([z.string(), z.array(z.looseObject({ type: z.string() }))]),
} satisfies Record<keyof LlmMessage, z.ZodType>);

const conversation = z.looseObject({
  id: z.string().min(1),
  workflowId: text,
  title: text,
  createdAt: text,
  updatedAt: text,
  messages: listOf(message),
  // All or nothing: a tool call without its result would be refused by the service for ever.
  apiMessages: z.array(apiMessage).catch([]),
} satisfies Record<keyof AssistantConversation, z.ZodType>);

/** Reads the stored chats and leaves out what is damaged. */
export function readStoredConversations(stored: unknown): AssistantConversation[] {
  return listOf(conversation).parse(stored);
}

/** A list without its damaged entries; empty if the value isn't a list. */
function listOf<T>(schema: z.ZodType<T>) {
  return z
    .array(z.unknown())
    .catch([])
    .transform((values): T[] => values.flatMap((value) => readStoredRecord(schema, value) ?? []));
}
