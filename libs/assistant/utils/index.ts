export type * from './assistant-hand-offs';
export * from './assistant-problem';
export * from './assistant-question';
export * from './conversation';
export { namesTold } from './told-names';
export * from './tools';
