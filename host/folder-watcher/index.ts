export { isSameFolder } from '../folder-checks';
export { FolderWatcherService } from './folder-watcher-service';
export type { WatchCatchupItem, WatchStatus, WatchTriggeredEvent } from './folder-watcher-service';
export type { WatchFolderConfig } from './watch-records';
