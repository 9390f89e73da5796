/** The system's own names for what goes wrong with files. */
export type FileErrorCode =
  'ENOSPC' | 'EDQUOT' | 'EFBIG' | 'EACCES' | 'EPERM' | 'EROFS' | 'EBUSY' | 'ETXTBSY' | 'ENOENT';

/**
 * Why a request failed, for whoever decides something by it: an error has it as its `code`. The message beside it is for
 * people and logs alone. "destination-exists": a file was to get a name that another one has.
 */
export type RequestFailureCode = FileErrorCode | 'destination-exists' | 'results-folder-missing';
