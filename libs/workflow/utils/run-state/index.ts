export type { PagedList } from './paged-list';
export { reduceRunEvent, withRestingCards } from './reduce-run-event';
export * from './runner-state';
