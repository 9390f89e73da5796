import type {
  ApiCallRequest,
  ApiCallResponse,
  LocalOpRequest,
  LocalOpResult,
  PageSize,
  PdfProblem,
  RunResult,
} from '@orvend/bridge-contract';
import type { ExecutionMode, ReviewOutputFile, RunEvent, WorkflowStep } from '@orvend/core-utils';
import type { Observable } from 'rxjs';

/** One workflow over one list of files. */
export interface RunRequest {
  readonly steps: readonly WorkflowStep[];
  /** Absolute paths; a file's position is its index in the run's events. */
  readonly sourceFiles: readonly string[];
  /** The results folder. */
  readonly destDir: string;
  readonly baseUrl: string;
  /** Usually "": the main process adds the sign-in itself. */
  readonly accessToken: string;
  /** Names the documents that are made from data rows; an Import data step's own template wins. */
  readonly namingTemplate?: string | undefined;
  /** Indices of the data rows to make documents from, counted from 0. Absent: all. */
  readonly dataRows?: readonly number[] | undefined;
  /** The most files that one step works on at the same time; 1 when absent. */
  readonly concurrency?: number | undefined;
  /** Without it the run never pauses. */
  readonly reviewCallback?: ReviewCallback | undefined;
  /** Told each time that the cloud takes over what failed on this computer. */
  readonly onLocalFallback?: LocalFallbackCallback | undefined;
  /** The host sets the flag to stop the run. */
  readonly cancelToken?: { readonly cancelled: boolean } | undefined;
  readonly executionMode?: ExecutionMode | undefined;
}

export interface WorkflowRunner {
  /** A run starts with each subscription. Its last event is the completed run; it stops when nobody listens any more. */
  run(request: RunRequest): Observable<RunEvent>;
}

/** What a runner can do to the world. */
export interface RunnerTransport {
  readonly apiCall: ApiCallFn;
  readonly fileRead: (path: string) => Promise<Uint8Array>;
  readonly fileWrite: (path: string, data: Uint8Array | string) => Promise<void>;
  /** Makes a fresh, empty folder. */
  readonly createTempDir?: (() => Promise<string>) | undefined;
  readonly cleanupDir?: ((folder: string) => Promise<void>) | undefined;
  readonly fileDelete?: ((path: string) => Promise<void>) | undefined;
  readonly fileSize?: ((path: string) => Promise<number>) | undefined;
  readonly apiCallAsync?: AsyncApiCallFn | undefined;
  /** Every file below a folder, relative to it. */
  readonly listDir?: ((folder: string) => Promise<readonly string[]>) | undefined;
  readonly localExec?: LocalExecCapability | undefined;
  readonly pathOps?: PathOps | undefined;
}

export type ApiCallFn = (request: ApiCallRequest) => Promise<ApiCallResponse>;

/** Runs a request as a job; the progress goes from 0 to 1. */
export type AsyncApiCallFn = (
  request: ApiCallRequest & { readonly requestId: string },
  onProgress?: (progress: number) => void,
) => Promise<ApiCallResponse>;

/** What a host can note of a file that goes into the results folder. */
export type SavedResult = Omit<RunResult, 'runId'>;

/** Must refuse a target that exists, with "destination-exists" as the error's code. */
export type MoveFile = (source: string, target: string, result?: SavedResult) => Promise<void>;

/** Work on files that keeps their content in the main process. */
export interface PathOps {
  /** In whatever encoding it is written; fails where that can't be told. */
  readonly readText?: ((path: string) => Promise<string>) | undefined;
  /** Of files in one folder, by their names; 0 for what can't be learned. */
  readonly readSizes?: ((folder: string, names: readonly string[]) => Promise<readonly number[]>) | undefined;
  /** One for each page; empty when they can't be read. */
  readonly readPageSizes?: ((path: string) => Promise<readonly PageSize[]>) | undefined;
  /** The same as a viewer shows the pages: cropped and turned. */
  readonly readShownSizes?: ((path: string) => Promise<readonly PageSize[]>) | undefined;
  /** Why a PDF doesn't open, or, with a password, can't be unlocked; null when it can, or nobody can tell. */
  readonly pdfProblem?: ((path: string, password?: string) => Promise<PdfProblem | null>) | undefined;
  readonly copyFile?: ((source: string, target: string) => Promise<void>) | undefined;
  readonly moveFile?: MoveFile | undefined;
}

export interface LocalExecCapability {
  /** Fails with a record that carries a `code`. */
  readonly call: (request: LocalOpRequest, onProgress?: (progress: number) => void) => Promise<LocalOpResult>;
  /** For the host, when it stops a run. */
  readonly cancel: (requestId: string) => Promise<void>;
  readonly createStagingDir: () => Promise<string>;
  readonly cleanupStagingDir: (folder: string) => Promise<void>;
  readonly moveFile: MoveFile;
}

export interface ReviewRequest {
  readonly stepIndex: number;
  readonly stepName: string;
  readonly outputFiles: readonly ReviewOutputFile[];
}

export interface ReviewDecision {
  readonly action: 'continue' | 'cancel';
  /** Full paths that the person took out. */
  readonly excludedPaths?: readonly string[] | undefined;
  /** A merge order in place of the sorted one. */
  readonly orderedPaths?: readonly string[] | undefined;
}

export type ReviewCallback = (request: ReviewRequest) => Promise<ReviewDecision>;

export interface LocalFallbackInfo {
  readonly stepIndex: number;
  readonly blockId: string;
  /** Never the message, which may name a document. */
  readonly localErrorCode: string;
}

export type LocalFallbackCallback = (info: LocalFallbackInfo) => void;
