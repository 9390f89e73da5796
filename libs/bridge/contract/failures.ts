/** The system's own names for what goes wrong with files. */
export type FileErrorCode =
  'ENOSPC' | 'EDQUOT' | 'EFBIG' | 'EACCES' | 'EPERM' | 'EROFS' | 'EBUSY' | 'ETXTBSY' | 'ENOENT';

/**
 * The `code` of the error with which a request is rejected. Code has to decide by it, and not by the message, which is
 * only for people and logs. "destination-exists": another file already has the new name.
 */
export type RequestFailureCode = FileErrorCode | 'destination-exists' | 'results-folder-missing';
