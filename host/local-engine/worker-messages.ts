import type { EndSigns } from '@orvend/platform-tools';
import type { LocalOpError, LocalOpProgress, LocalOpRequest, LocalOpResult } from './protocol';

/** Data for starting a worker: the paths of the library's two files. */
export interface LocalWorkerBootData {
  readonly wasmPath: string;
  readonly sdkModulePath: string;
}

export interface LocalWorkerData extends LocalWorkerBootData {
  readonly endSigns: EndSigns;
}

export interface EngineToWorkerMessage {
  readonly type: 'op';
  readonly request: LocalOpRequest;
  /** Where to find the request's files and folders, by the paths that it gives for them. */
  readonly places: ReadonlyMap<string, string>;
}

/** "ready" or "boot-error" comes first and once; each "op" is answered by one "result" or "error". */
export type WorkerToEngineMessage =
  | { readonly type: 'ready'; readonly sdkVersion: string }
  | { readonly type: 'boot-error'; readonly message: string }
  | { readonly type: 'progress'; readonly progress: LocalOpProgress }
  | { readonly type: 'result'; readonly result: LocalOpResult }
  /** `fatal`: this worker is about to end and must get no further request. */
  | { readonly type: 'error'; readonly error: LocalOpError; readonly fatal: boolean };
