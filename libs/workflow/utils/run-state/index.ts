export type { PagedList } from './paged-list';
export { reduceRunEvent } from './reduce-run-event';
export * from './runner-state';
