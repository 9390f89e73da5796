export { FolderWatcherService } from './folder-watcher-service';
export type { WatchStatus } from './folder-watcher-service';
export { keepBaseline, readWatch, readWatches } from './watch-records';
export type { WatchCatchupItem, WatchFolderConfig, WatchTriggeredEvent } from './watch-records';
