import type { LlmConnectionResult, LlmStreamEventPayload, LlmStreamRequest, LlmStreamResult } from './assistant';
import type { ApiCallRequest, ApiCallResponse, ApiJobProgress } from './cloud';
import type {
  CreatedFolder,
  FileArgument,
  FileDialogFilter,
  FileTransfer,
  FolderDialogOptions,
  FolderScan,
  LockedPdf,
  PageSize,
  PdfProblem,
  ResultSource,
  RunResult,
  RunFolderCheck,
  RunPlaces,
  SaveDialogOptions,
  ShowInFolderResult,
} from './files';
import type { LocalCallEnvelope, LocalEngineStatus, LocalOpProgress, LocalOpRequest } from './local-engine';
import type { AnalyticsEventMessage, AnalyticsSessionInfo, LogLine, RunLog } from './reports';
import type { SettingsChanges, SettingsKey } from './settings';
import type { AuthStatus, VerifyResult } from './sign-in';
import type {
  RunFinishedNotice,
  FoldersOfWatch,
  WatchCatchupItem,
  WatchFolderConfig,
  WatchFolderStatus,
  WatchSaveOutcome,
  WatchTriggeredEvent,
} from './watches';

// What page and main process say to each other. Types only: the two sides share no running code.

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
   * to check what they get. Passwords in `savedWorkflows` are encrypted while the key store is locked; "latePasswords"
   * waits until it is open, and returns them by their encrypted forms. "lateConversations" does the same for the chats
   * that were missing; null if none were. "mayBeOutdated" says whether the file was restored from a backup or
   * copied from another computer, so that files may have run since.
   */
  'settings:get': (
    key?: SettingsKey | 'loadWarning' | 'mayBeOutdated' | 'latePasswords' | 'lateConversations',
  ) => unknown;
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

  /** Empty when cancelled. */
  'dialog:open-files': (options?: { readonly filters: readonly FileDialogFilter[] }) => string[];
  /** Null when cancelled. */
  'dialog:open-folder': (options?: FolderDialogOptions) => string | null;
  /** Null when cancelled. */
  'dialog:save-file': (options?: SaveDialogOptions) => string | null;

  'file:write-text': (file: { readonly filePath: string; readonly content: string }) => void;
  /** Null when there is no such file. */
  'file:read-text': (file: FileArgument) => string | null;
  /** Base64 text; null when there is no such file. */
  'file:read-bytes': (file: FileArgument) => string | null;
  /** 0 when there is no such file. */
  'file:size': (file: FileArgument) => number;
  'file:write-bytes': (file: { readonly filePath: string; readonly base64: string }) => void;
  'file:delete': (file: FileArgument) => void;
  /** Fails rather than replace a file. */
  'file:move': (transfer: FileTransfer & { readonly result?: RunResult }) => void;
  /** Fails rather than replace a file. */
  'file:copy': (transfer: FileTransfer) => void;
  /** One for each page, in page order. Empty only when they can't be read; never guessed. */
  'file:page-sizes': (filePath: string) => PageSize[];
  'file:shown-page-sizes': (filePath: string) => PageSize[];
  /** Null for a PDF that opens, and for whatever can't be found out. */
  'file:pdf-problem': (pdf: LockedPdf) => PdfProblem | null;

  'folder:exists': (folder: string) => boolean;
  'folder:scan': (folder: string) => FolderScan;
  'folder:check-run': (places: RunPlaces) => RunFolderCheck;
  /** Returns the full paths of the supported files directly in the folder. The path of a file returns that file. */
  'folder:list-supported': (path: string) => string[];
  /** In bytes, in the order of the names; 0 for what is gone. One request, however many files. */
  'folder:file-sizes': (files: { readonly folder: string; readonly names: readonly string[] }) => number[];
  /** Every file below the folder, relative to it with "/" between the names. */
  'folder:list-tree': (folder: string) => string[];
  'folder:create-results': (folder: { readonly parent: string; readonly name: string }) => CreatedFolder;
  'temp:create': () => string;
  'temp:remove': (folder: string) => void;
  /** For runs whose page was closed or has crashed, by their ids: what has all of its results saved. */
  'run:documents-done': (runIds: readonly string[]) => Readonly<Record<string, readonly ResultSource[]>>;
  /** Fails when the main process couldn't note what the run saves. */
  'run:begin': (run: {
    readonly runId: string;
    readonly documents: readonly string[];
    readonly resultsFolder: string;
  }) => void;
  /** Deletes the record of a run's results, since its end is now stored in History. */
  'run:forget': (runId: string) => void;
  'shell:show-in-folder': (place: { readonly folder: string; readonly fileName?: string }) => ShowInFolderResult;

  'log:line': (line: LogLine) => void;
  /** The file's full path; empty when nothing was written. */
  'log:write-run': (log: RunLog) => string;
  'analytics:session': () => AnalyticsSessionInfo;
  /** Where the report was saved; null when cancelled. */
  'diagnostics:export': () => string | null;
  'app:version': () => string;
  /** Whether the desktop shows the application's tray icon when the window is closed into the background. */
  'app:has-tray': () => boolean;

  'watch:statuses': () => WatchFolderStatus[];
  'watch:save': (watch: WatchFolderConfig) => WatchSaveOutcome;
  /** The workflows through which results would come back; see `FoldersOfWatch`. Null when they wouldn't. */
  'watch:way-back': (folders: FoldersOfWatch) => readonly string[] | null;
  'watch:remove': (id: string) => void;
  'watch:set-enabled': (change: { readonly id: string; readonly enabled: boolean }) => void;
  /** Each file is reported once: the caller must act on what it gets. */
  'watch:catch-up': () => WatchCatchupItem[];
  /** A run has these files of a watched folder, also when its page crashes before it could answer for them. */
  'watch:take': (taken: { readonly id: string; readonly files: readonly string[] }) => void;
  'watch:is-paused': () => boolean;
  'watch:resume-all': () => void;
  /** Whether a notification was shown. */
  'notification:run-finished': (notice: RunFinishedNotice) => boolean;

  'local:status': () => LocalEngineStatus;
  'local:run': (request: LocalOpRequest) => LocalCallEnvelope;
  'local:cancel': (requestId: string) => void;
}

/** What the page tells without waiting for an answer. */
export interface BridgeMessages {
  'shell:open-file': string;
  'shell:open-external': string;
  'analytics:event': AnalyticsEventMessage;
  /** Index of the setup wizard's step on screen. */
  'onboarding:step': number;
}

/** What the main process tells the page. */
export interface BridgePushes {
  'llm:stream-event': LlmStreamEventPayload;
  'api:job-progress': ApiJobProgress;
  'watch:triggered': WatchTriggeredEvent;
  /** Whether all watching is paused now. */
  'watch:pause-changed': boolean;
  /** Sent when a watched folder vanishes or comes back. */
  'watch:statuses-changed': readonly WatchFolderStatus[];
  /** The id of the run whose notification was clicked. */
  'run:open': string;
  'local:progress': LocalOpProgress;
  'auth:status-changed': AuthStatus;
  /** Whether the desktop has a tray now. */
  'app:tray-changed': boolean;
}

export type RequestKind = keyof BridgeRequests;
export type MessageKind = keyof BridgeMessages;
export type PushKind = keyof BridgePushes;

/** Empty for a request that takes nothing. */
export type RequestArgument<Kind extends RequestKind> = Parameters<BridgeRequests[Kind]>;
export type RequestAnswer<Kind extends RequestKind> = ReturnType<BridgeRequests[Kind]>;
