/*
 * Carries the assistant's requests from the page to the client. A stream request must pass the
 * schemas before the client sees it, and its events go back to the page that asked.
 */
import type { LlmMessage, LlmStreamRequest, LlmToolDefinition } from '@orvend/bridge-contract';
import * as z from 'zod';
import type { LlmClient } from '../cloud';
import { pushTo } from '../window/push';
import type { RequestRegistry } from './request-registry';
import type { SchemaOf } from './argument';
import { read } from './argument';

const record = z.record(z.string(), z.unknown());

// The contents of messages and steps aren't checked here: the assistant's service does that.
const message = z.object({
  role: z.enum(['user', 'assistant']),
  content: z.union([z.string(), z.array(z.looseObject({ type: z.string() }))]),
}) satisfies SchemaOf<LlmMessage>;

/**
 * Fields that aren't named here are dropped, whereas the loose content blocks of a message and the
 * records keep all their keys.
 */
const tool = z.object({
  name: z.string(),
  description: z.string(),
  input_schema: record,
}) satisfies SchemaOf<LlmToolDefinition>;

/**
 * An exactOptional field may be missing, but the check fails when it is present as undefined. An
 * empty requestId fails too.
 */
const llmStreamRequest = z.object({
  requestId: z.string().min(1),
  maxTokens: z.number().exactOptional(),
  tools: z.array(tool).exactOptional(),
  blocks: z.array(record).exactOptional(),
  currentWorkflow: record,
  executionMode: z.enum(['cloud', 'local', 'hybrid']),
  messages: z.array(message),
}) satisfies SchemaOf<LlmStreamRequest>;

export function registerLlmHandlers(
  registry: RequestRegistry,
  llm: Pick<LlmClient, 'stream' | 'cancel' | 'testConnection'>,
): void {
  registry.handle('llm:stream', (argument, page) =>
    llm.stream(read(llmStreamRequest, argument, 'Invalid assistant request'), (event) =>
      pushTo(page, 'llm:stream-event', event),
    ),
  );
  registry.handle('llm:cancel', (requestId) => {
    // An id that is no text is ignored without an error.
    if (typeof requestId === 'string') llm.cancel(requestId);
  });
  registry.handle('llm:test-connection', () => llm.testConnection());
}
