/*
 * Runs in the worker thread: it starts the library once, then executes one operation for each
 * message and posts progress and the outcome back. The engine waits for `ready` before it sends
 * work. If the start fails, `boot-error` is posted instead and no operation is ever accepted.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { isEndSigns, packSafely } from '@orvend/platform-tools';
import type { EndSigns } from '@orvend/platform-tools';
import * as z from 'zod';
import { bootSdk } from './boot-sdk';
import { extractErrorMessage, isFatalWorkerError, isLocalEngineError } from './failures';
import { executeOp } from './operations/execute-op';
import { usePlaces } from './operations/held-places';
import type { SdkContext } from './paxlin';
import type { LocalOpError, LocalOpRequest } from './protocol';
import type { EngineToWorkerMessage, LocalWorkerData, WorkerToEngineMessage } from './worker-messages';

const post = (message: WorkerToEngineMessage): void => parentPort?.postMessage(message);

async function main(given: unknown): Promise<void> {
  let context: SdkContext;
  try {
    const { endSigns, ...bootData } = workerDataForm.parse(given);
    packSafely(endSigns);
    context = await bootSdk(bootData);
  } catch (error) {
    post({ type: 'boot-error', message: extractErrorMessage(error) });
    return;
  }
  post({ type: 'ready', sdkVersion: readVersion(context) });
  parentPort?.on('message', (message: EngineToWorkerMessage | undefined) => {
    if (message?.type !== 'op') return;
    // The places belong to this one request, so they are set before its operation begins.
    usePlaces(message.places);
    handleOp(context, message.request);
  });
}

const workerDataForm: z.ZodType<LocalWorkerData> = z.object({
  wasmPath: z.string(),
  sdkModulePath: z.string(),
  endSigns: z.custom<EndSigns>(isEndSigns),
});

function readVersion({ sdk }: SdkContext): string {
  try {
    return sdk.getVersion();
  } catch {
    // The version is only shown in diagnostics, so operations work without it.
    return 'unknown';
  }
}

function handleOp(context: SdkContext, request: LocalOpRequest): void {
  try {
    post({ type: 'result', result: executeOp(context, request, (progress) => post({ type: 'progress', progress })) });
  } catch (error) {
    const fatal = isFatalWorkerError(error);
    // Posted before the exit, so that the request fails with the real message. The engine drops
    // this worker when it reads `fatal`, and the exit that follows is then ignored.
    post({ type: 'error', error: toOpError(request.requestId, error), fatal });
    if (fatal) process.exit(1);
  }
}

/**
 * The details lie flat beside the code and the message; the engine gathers whatever remains into
 * `details` again. Errors without a code of their own become `LOCAL_OP_FAILED`.
 */
function toOpError(requestId: string, error: unknown): LocalOpError {
  const message = extractErrorMessage(error);
  if (isLocalEngineError(error)) {
    return { requestId, code: error.code, message, ...error.details };
  }
  return { requestId, code: 'LOCAL_OP_FAILED', message };
}

await main(workerData);
