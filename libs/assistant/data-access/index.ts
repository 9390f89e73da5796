export { AssistantHistoryService } from './assistant-history.service';
export { AssistantStore } from './assistant-store';
export type { AssistantStatus } from './assistant-store';
