import type { LlmConnectionResult, LlmStreamEventPayload, LlmStreamRequest, LlmStreamResult } from './assistant';
import type { ApiCallRequest, ApiCallResponse, ApiJobProgress } from './cloud';
import type {
  CreatedFolder,
  FileArgument,
  FileDialogFilter,
  FileTransfer,
  FolderDialogOptions,
  FolderScan,
  PageSize,
  PdfProblem,
  RunResult,
  RunFolderCheck,
  SaveDialogOptions,
  ShowInFolderResult,
} from './files';
import type { LocalCallEnvelope, LocalEngineStatus, LocalOpProgress, LocalOpRequest } from './local-engine';
import type { AnalyticsEventMessage, AnalyticsSessionInfo, LogLine, RunLog } from './reports';
import type { SettingsChanges, SettingsKey } from './settings';
import type { AuthStatus, VerifyResult } from './sign-in';
import type {
  RunFinishedNotice,
  WatchCatchupItem,
  WatchFolderConfig,
  WatchFolderStatus,
  WatchSaveOutcome,
  WatchTriggeredEvent,
} from './watches';

// The messages between page and main process. Only types: the two sides share no code at run time.

export type * from './assistant';
export type * from './cloud';
export type * from './failures';
export type * from './files';
export type * from './local-engine';
export type * from './reports';
export type * from './settings';
export type * from './sign-in';
export type * from './watches';

/** Requests from the page, with their argument and answer. Of an error, only message and code reach the page. */
export interface BridgeRequests {
  /**
   * Returns the value of a key, or without a key all settings. The file may have been edited by hand, so callers have
   * to check what they get. "lateWorkflows" waits until the key store is unlocked, and then returns `savedWorkflows`
   * with the passwords that were missing before; null if none were missing.
   */
  'settings:get': (key?: SettingsKey | 'loadWarning' | 'lateWorkflows') => unknown;
  'settings:set': (changes: SettingsChanges) => void;

  'api:call': (request: ApiCallRequest) => ApiCallResponse;
  'api:call-async': (request: ApiCallRequest & { readonly requestId: string }) => ApiCallResponse;
  'api:cancel-async': (requestId: string) => void;

  'auth:status': () => AuthStatus;
  'auth:login': () => AuthStatus;
  'auth:cancel-login': () => void;
  'auth:logout': () => AuthStatus;
  'auth:verify-connection': () => VerifyResult;

  'llm:stream': (request: LlmStreamRequest) => LlmStreamResult;
  'llm:cancel': (requestId: string) => void;
  'llm:test-connection': () => LlmConnectionResult;

  /** Returns an empty list if the person cancels. */
  'dialog:open-files': (options?: { readonly filters: readonly FileDialogFilter[] }) => string[];
  /** Returns null if the person cancels. */
  'dialog:open-folder': (options?: FolderDialogOptions) => string | null;
  /** Returns null if the person cancels. */
  'dialog:save-file': (options?: SaveDialogOptions) => string | null;

  'file:write-text': (file: { readonly filePath: string; readonly content: string }) => void;
  /** Returns null if the file doesn't exist. */
  'file:read-text': (file: FileArgument) => string | null;
  /** Returns Base64 text, or null if the file doesn't exist. */
  'file:read-bytes': (file: FileArgument) => string | null;
  /** Returns 0 if the file doesn't exist. */
  'file:size': (file: FileArgument) => number;
  'file:write-bytes': (file: { readonly filePath: string; readonly base64: string }) => void;
  'file:delete': (file: FileArgument) => void;
  /** Never replaces an existing file, but fails. */
  'file:move': (transfer: FileTransfer & { readonly result?: RunResult }) => void;
  /** Never replaces an existing file, but fails. */
  'file:copy': (transfer: FileTransfer) => void;
  /** The sizes of all pages in their order; an empty list if they can't be read. */
  'file:page-sizes': (filePath: string) => PageSize[];
  /** Null if the PDF opens with this password ("" for none), or if the problem can't be determined. */
  'file:pdf-problem': (pdf: { readonly filePath: string; readonly password: string }) => PdfProblem | null;

  'folder:exists': (folder: string) => boolean;
  'folder:scan': (folder: string) => FolderScan;
  /** A folder that isn't chosen is passed as "". */
  'folder:check-run': (folders: { readonly sourceFolder: string; readonly destFolder: string }) => RunFolderCheck;
  /** Returns the full paths of the supported files directly in the folder. The path of a file returns that file. */
  'folder:list-supported': (path: string) => string[];
  /** Sizes in bytes, in the order of the names; 0 for a missing file. A single request, even for thousands of files. */
  'folder:file-sizes': (files: { readonly folder: string; readonly names: readonly string[] }) => number[];
  /** Returns all files in the folder and its subfolders, as relative paths with "/". */
  'folder:list-tree': (folder: string) => string[];
  'folder:create-results': (folder: { readonly parent: string; readonly name: string }) => CreatedFolder;
  'temp:create': () => string;
  'temp:remove': (folder: string) => void;
  /** For runs that ended with a crash of the page, by their ids: the source documents whose results are all saved. */
  'run:documents-done': (runIds: readonly string[]) => Readonly<Record<string, readonly string[]>>;
  /** Deletes the record of a run's results, since its end is now stored in History. */
  'run:forget': (runId: string) => void;
  'shell:show-in-folder': (place: { readonly folder: string; readonly fileName?: string }) => ShowInFolderResult;

  'log:line': (line: LogLine) => void;
  /** Returns the file's full path; "" if nothing was written. */
  'log:write-run': (log: RunLog) => string;
  'analytics:session': () => AnalyticsSessionInfo;
  /** Returns the path of the saved report; null if the person cancels. */
  'diagnostics:export': () => string | null;
  'app:version': () => string;

  'watch:statuses': () => WatchFolderStatus[];
  'watch:save': (watch: WatchFolderConfig) => WatchSaveOutcome;
  'watch:remove': (id: string) => void;
  'watch:set-enabled': (change: { readonly id: string; readonly enabled: boolean }) => void;
  /** Returns new files since the last launch. Each is reported only once, so the caller has to handle them all. */
  'watch:catch-up': () => WatchCatchupItem[];
  'watch:is-paused': () => boolean;
  'watch:resume-all': () => void;
  /** Returns whether a notification was shown. */
  'notification:run-finished': (notice: RunFinishedNotice) => boolean;

  'local:status': () => LocalEngineStatus;
  'local:run': (request: LocalOpRequest) => LocalCallEnvelope;
  'local:cancel': (requestId: string) => void;
}

/** Messages from the page that have no answer. */
export interface BridgeMessages {
  'shell:open-file': string;
  'shell:open-external': string;
  'analytics:event': AnalyticsEventMessage;
  /** The index of the setup step that is shown. */
  'onboarding:step': number;
}

/** Messages from the main process to the page. */
export interface BridgePushes {
  'llm:stream-event': LlmStreamEventPayload;
  'api:job-progress': ApiJobProgress;
  'watch:triggered': WatchTriggeredEvent;
  /** Whether the watching of all folders is paused. */
  'watch:pause-changed': boolean;
  /** The id of the run whose notification was clicked. */
  'run:open': string;
  'local:progress': LocalOpProgress;
  'auth:status-changed': AuthStatus;
}

export type RequestKind = keyof BridgeRequests;
export type MessageKind = keyof BridgeMessages;
export type PushKind = keyof BridgePushes;

/** An empty tuple for requests without an argument. */
export type RequestArgument<Kind extends RequestKind> = Parameters<BridgeRequests[Kind]>;
export type RequestAnswer<Kind extends RequestKind> = ReturnType<BridgeRequests[Kind]>;
