export { ApiProxy } from './api-proxy';
export { LlmClient } from './llm-client';
export { OstrelProvider } from './ostrel-provider';
