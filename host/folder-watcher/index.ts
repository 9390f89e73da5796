export { FolderWatcherService } from './folder-watcher-service';
export { isBeingCopied } from './settled-files';
export { readWatch } from './watch-records';
