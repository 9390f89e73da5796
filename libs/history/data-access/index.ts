export { HistoryStore } from './history-store';
