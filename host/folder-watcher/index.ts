export { FolderWatcherService } from './folder-watcher-service';
export { readWatch } from './watch-records';
