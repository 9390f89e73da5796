export * from './analytics/builder-events';
export * from './documents/migrate-step';
export * from './documents/workflow-document';
export * from './local-engine/execution-mode-view';
export * from './local-engine/local-capability';
export * from './local-engine/local-failure';
export { buildLocalOpRequest } from './local-engine/local-request';
export * from './local-engine/protocol';
