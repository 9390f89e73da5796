export { isSameFolder } from '../folder-checks';
export { FolderWatcherService } from './folder-watcher-service';
export type { WatchStatus } from './folder-watcher-service';
export type { WatchCatchupItem, WatchFolderConfig, WatchTriggeredEvent } from './watch-records';
