import type { LlmClient, LlmStreamRequest } from '../cloud';
import { pushTo } from '../push';
import type { RequestRegistry } from '../request-registry';
import { hasFields, isFilledText, isListOf, isRecord, isText } from '../shapes';

export function registerLlmHandlers(
  registry: RequestRegistry,
  llm: Pick<LlmClient, 'stream' | 'cancel' | 'testConnection'>,
): void {
  registry.handle('llm:stream', (request, page) => {
    if (!isLlmStreamRequest(request)) throw new Error('Invalid assistant request');
    return llm.stream(request, (event) => pushTo(page, 'llm:stream-event', event));
  });
  registry.handle('llm:cancel', (requestId) => {
    if (isText(requestId)) llm.cancel(requestId);
  });
  registry.handle('llm:test-connection', () => llm.testConnection());
}

/** What messages, tools and steps hold is between the assistant and its service. */
const isLlmStreamRequest = (value: unknown): value is LlmStreamRequest =>
  isRecord(value) &&
  hasFields(
    value,
    { requestId: isFilledText, currentWorkflow: isRecord, executionMode: isText, messages: isListOf(isRecord) },
    { tools: isListOf(isRecord), blocks: isListOf(isRecord) },
  );
