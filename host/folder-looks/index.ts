export { SUPPORTED_EXTENSIONS, isHiddenFileName, isSupportedFileName } from './document-names';
export { FolderLooks } from './folder-looks';
export { onDisk } from './listing';
export { looksFromHere } from './looks';
export type { Entry, Looks } from './looks';
export type { Place } from './place';
export { inTime } from './patience';
export { isNear } from './near-files';
