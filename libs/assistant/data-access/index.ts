export { AssistantAgentService } from './agent/assistant-agent.service';
export { AssistantHandOffService } from './assistant-hand-off.service';
export { AssistantHistoryService } from './assistant-history.service';
export { AssistantStore } from './assistant-store';
export type { AssistantStatus } from './assistant-store';
