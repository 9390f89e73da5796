import type { RequestFailureCode } from './failures';

export interface LocalRotateParams {
  /** -1 for every page. Page indices count from 0 here and below. */
  readonly pageIndex: number;
  /** Degrees clockwise. */
  readonly amount: 90 | 180 | 270;
}

export interface LocalDeleteParams {
  readonly pageIndices: readonly number[];
}

export interface LocalSplitParams {
  /** The pages of each output. */
  readonly groups: readonly (readonly number[])[];
}

export type LocalMergeParams = Readonly<Record<string, never>>;
export type LocalFlattenParams = Readonly<Record<string, never>>;

/** Where the image stands on some of the pages. */
export interface LocalStamp {
  readonly boundingBox: readonly [x0: number, y0: number, x1: number, y1: number];
  readonly pageIndices: readonly number[];
}

export interface LocalWatermarkParams {
  /** x0, y0, x1, y1 in PDF points. Required unless `centerOnPage` or `fitToPageWidth` is set. */
  readonly boundingBox?: readonly [x0: number, y0: number, x1: number, y1: number];
  readonly opacity?: number;
  readonly contentDepth?: 'above_existing' | 'below_existing';
  /** Absent means every page. */
  readonly pageIndices?: readonly number[];
  /** For pages that need different boxes; then the box and the pages above don't count. */
  readonly stamps?: readonly LocalStamp[];
  /** Degrees. */
  readonly rotation?: number;
  readonly centerOnPage?: boolean;
  readonly fitToPageWidth?: boolean;
}

export type LocalPermission = 'print' | 'modify' | 'copy' | 'annotate' | 'form' | 'assemble' | 'print-hq';

/** At least one password; permissions need the owner's. */
export interface LocalProtectParams {
  readonly userPassword?: string;
  readonly ownerPassword?: string;
  readonly permissions?: readonly LocalPermission[];
}

export interface LocalUnprotectParams {
  readonly password: string;
}

export interface LocalOpParamsByName {
  readonly rotate: LocalRotateParams;
  readonly delete: LocalDeleteParams;
  readonly split: LocalSplitParams;
  readonly merge: LocalMergeParams;
  readonly flatten: LocalFlattenParams;
  readonly watermark: LocalWatermarkParams;
  readonly protect: LocalProtectParams;
  readonly unprotect: LocalUnprotectParams;
}

export type LocalOpName = keyof LocalOpParamsByName;

/** `params` always belongs to the request's own `op`. */
export type LocalOpRequest<Op extends LocalOpName = LocalOpName> = {
  readonly [Name in Op]: {
    readonly requestId: string;
    readonly op: Name;
    /** One file; any number to merge; the document and the image to watermark. */
    readonly inputPaths: readonly string[];
    readonly outputDir: string;
    readonly outputPath?: string;
    readonly params: LocalOpParamsByName[Name];
  };
}[Op];

export interface LocalOpOutputFile {
  readonly path: string;
  readonly name: string;
}

export interface LocalOpResult {
  readonly requestId: string;
  readonly outputs: readonly LocalOpOutputFile[];
  readonly durationMs: number;
}

export type LocalErrorCode =
  'LOCAL_UNAVAILABLE' | 'LOCAL_UNSUPPORTED' | 'LOCAL_OP_FAILED' | 'LOCAL_TIMEOUT' | 'LOCAL_BUSY' | 'LOCAL_CANCELLED';

/** All values except "not-protected" are also ids in the catalogue of run reasons. */
export type LocalFailureReason =
  | 'wrong-password'
  | 'owner-password-needed'
  | 'password-protected'
  | 'damaged-file'
  | 'form-without-pages'
  | 'not-protected';

/** What the engine knows about the cause of a failure. */
export interface LocalFailureDetails {
  readonly reason?: LocalFailureReason;
  /** Set if a file was at fault. */
  readonly fileError?: RequestFailureCode;
  /** What doesn't fit between step and document, for the person: no reason says as much. */
  readonly sentence?: string;
}

/** The code decides what happens next, the details are what the person is told. */
export interface LocalOpError extends LocalFailureDetails {
  readonly requestId: string;
  readonly code: LocalErrorCode;
  readonly message: string;
}

/** Failures travel as data: of a failed request only the message would reach the page, which decides by the code. */
export type LocalCallEnvelope =
  { readonly ok: true; readonly result: LocalOpResult } | { readonly ok: false; readonly error: LocalOpError };

export interface LocalOpProgress {
  readonly requestId: string;
  readonly current: number;
  readonly total: number;
}

export interface LocalEngineStatus {
  readonly available: boolean;
  /** Known once a worker has started. */
  readonly sdkVersion?: string;
  readonly queueDepth: number;
}
