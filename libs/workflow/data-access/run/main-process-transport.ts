import type { BridgeService } from '@orvend/bridge-data-access';
import type { ApiCallResponse } from '@orvend/bridge-contract';
import type { ConnectivityStore } from '@orvend/core-data-access';
import { failureCodeOf } from '@orvend/core-utils';
import type { ApiCallFn, AsyncApiCallFn, LocalExecCapability, PathOps, RunnerTransport } from '@orvend/workflow-utils';
import { base64ToBytes, bytesToBase64 } from './base64';

/** One run's calls to the main process. It remembers which ones are under way, so that stopping the run ends them. */
export class MainProcessTransport implements RunnerTransport {
  private readonly localInFlight = new Set<string>();
  private readonly asyncInFlight = new Set<string>();
  private readonly callsInFlight = new Set<string>();

  constructor(
    private readonly bridge: BridgeService,
    private readonly connectivity: ConnectivityStore,
    private readonly cancelToken: { readonly cancelled: boolean },
    /** The id of the run's row in History. */
    private readonly runId: () => string,
  ) {}

  get inFlight(): { readonly localOperations: number; readonly cloudJobs: number } {
    return { localOperations: this.localInFlight.size, cloudJobs: this.asyncInFlight.size };
  }

  /** The run ends by itself soon after; a request that fails here changes nothing about that. */
  cancelInFlight(): void {
    for (const id of this.localInFlight) this.localExec.cancel(id).catch(() => undefined);
    for (const id of [...this.asyncInFlight, ...this.callsInFlight])
      this.bridge.invoke('api:cancel-async', id).catch(() => undefined);
  }

  readonly apiCall: ApiCallFn = (request) => {
    const requestId = crypto.randomUUID();
    const answer = this.watchReachability(this.bridge.invoke('api:call', { ...request, requestId }));
    return follow(answer, this.callsInFlight, requestId);
  };

  readonly apiCallAsync: AsyncApiCallFn = (request, onProgress) => {
    const unsubscribe = this.bridge.on('api:job-progress', ({ requestId, progress, failure }) => {
      if (requestId !== request.requestId) return;
      if (progress !== undefined) onProgress?.(progress);
      // A job outlasts minutes without a network, and the person should know what it waits for.
      if (failure) this.reportFailure(failure);
      else this.connectivity.reportReachable();
    });
    const answer = this.watchReachability(this.bridge.invoke('api:call-async', request));
    return follow(answer, this.asyncInFlight, request.requestId, unsubscribe);
  };

  readonly fileRead = async (path: string): Promise<Uint8Array> =>
    base64ToBytes(present(await this.bridge.invoke('file:read-bytes', path)));

  readonly fileWrite = (filePath: string, data: Uint8Array | string): Promise<void> =>
    typeof data === 'string'
      ? this.bridge.invoke('file:write-text', { filePath, content: data })
      : this.bridge.invoke('file:write-bytes', { filePath, base64: bytesToBase64(data) });

  readonly createTempDir = (): Promise<string> => this.bridge.invoke('temp:create');
  readonly cleanupDir = (folder: string): Promise<void> => this.bridge.invoke('temp:remove', folder);
  readonly fileDelete = (path: string): Promise<void> => this.bridge.invoke('file:delete', path);
  readonly fileSize = (path: string): Promise<number> => this.bridge.invoke('file:size', path);
  readonly listDir = (folder: string): Promise<string[]> => this.bridge.invoke('folder:list-tree', folder);

  readonly pathOps = {
    readText: async (path) => present(await this.bridge.invoke('file:read-text', path)),
    readSizes: (folder, names) => this.bridge.invoke('folder:file-sizes', { folder, names }),
    readPageSizes: (path) => this.bridge.invoke('file:page-sizes', path),
    readShownSizes: (path) => this.bridge.invoke('file:shown-page-sizes', path),
    pdfProblem: (filePath, password) =>
      this.bridge.invoke('file:pdf-problem', { filePath, ...(password !== undefined && { password }) }),
    copyFile: (sourcePath, destPath) => this.bridge.invoke('file:copy', { sourcePath, destPath }),
    moveFile: (sourcePath, destPath, result) =>
      this.bridge.invoke('file:move', {
        sourcePath,
        destPath,
        ...(result && { result: { ...result, runId: this.runId() } }),
      }),
  } satisfies PathOps;

  readonly localExec: LocalExecCapability = {
    call: (request, onProgress) => {
      const unsubscribe = this.bridge.on('local:progress', ({ requestId, current, total }) => {
        if (requestId === request.requestId && total > 0) onProgress?.(Math.min(1, current / total));
      });
      return follow(this.bridge.localCall(request), this.localInFlight, request.requestId, unsubscribe);
    },
    cancel: (requestId) => this.bridge.localCancel(requestId),
    createStagingDir: this.createTempDir,
    cleanupStagingDir: this.cleanupDir,
    moveFile: this.pathOps.moveFile,
  };

  /** A run's cloud calls are what the application knows best about the connection. */
  private async watchReachability(call: Promise<ApiCallResponse>): Promise<ApiCallResponse> {
    try {
      const answer = await call;
      // Only the service sends headers, whatever the main process makes of its answer.
      if (Object.keys(answer.headers).length > 0) this.connectivity.reportReachable();
      else this.reportFailure(answer.failure);
      return answer;
    } catch (error) {
      this.reportFailure(failureCodeOf(error));
      throw error;
    }
  }

  /** Calls of a stopped run end without an answer as well, which says nothing about the connection. */
  private reportFailure(code: string | undefined): void {
    if (this.cancelToken.cancelled) return;
    if (code === 'no-connection' || code === 'not-sent') this.connectivity.reportUnreachable();
    else if (code === 'no-answer-in-time') this.connectivity.reportSilence();
  }
}

/** An unreadable file must not pass for an empty one: its result would be empty, too. */
function present(content: string | null): string {
  if (content !== null) return content;
  throw Object.assign(new Error("ENOENT: The file is gone or can't be read"), { code: 'ENOENT' });
}

async function follow<T>(call: Promise<T>, inFlight: Set<string>, id: string, unsubscribe?: () => void): Promise<T> {
  inFlight.add(id);
  try {
    return await call;
  } finally {
    unsubscribe?.();
    inFlight.delete(id);
  }
}
