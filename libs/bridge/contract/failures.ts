/** The system's own names for what goes wrong with files. */
export type FileErrorCode =
  'ENOSPC' | 'EDQUOT' | 'EFBIG' | 'EACCES' | 'EPERM' | 'EROFS' | 'EBUSY' | 'ETXTBSY' | 'ENOENT';

/**
 * Who failed, decided where it happened. Code has to decide by it, and not by the message, which is only for people and
 * logs. The system's codes speak of a file that was to be written, except "ENOENT" and "EBUSY", which any file may have.
 */
export type RequestFailureCode =
  | FileErrorCode
  /** Another file already has the new name. */
  | 'destination-exists'
  /** The disk takes the file, but not with this name: it is too long or has signs that are forbidden there. */
  | 'name-refused'
  | 'results-folder-missing'
  /** The file to be read is gone with its folder. */
  | 'documents-folder-missing'
  /** The disk refused a new file for another reason than those above. */
  | 'not-written'
  /** The application's own temporary files can't be written, whatever may be said of the results folder. */
  | 'no-room-to-work'
  /** The file is there and can't be read. */
  | 'unreadable'
  /** A link among the documents leads to a file that the person hasn't opened to the application. */
  | 'linked-elsewhere'
  | 'file-too-large'
  | 'result-too-large'
  /** The network has said so, or answered in place of the service; nothing else counts as a lost connection. */
  | 'no-connection'
  /** The connection failed before the service had the whole request: sent again, nothing is done or paid for twice. */
  | 'not-sent'
  | 'no-answer-in-time'
  | 'signed-out';
