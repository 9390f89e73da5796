/*
 * Maps a request to the executor for its operation, times the run and gives errors a common form.
 * The executors are synchronous, so the measured time includes reading and writing the files. A
 * failure in any of them ends up in the catch block of executeOp, which decides whether to reword
 * the error or pass it on as it is.
 */
import { isLocalEngineError, isNativeException } from '../failures';
import type { SdkContext } from '../paxlin';
import { isLocalOpName } from '../protocol';
import type { LocalOpOutputFile, LocalOpRequest, LocalOpResult } from '../protocol';
import { executeDelete } from './delete';
import { declaredReason, extractSdkMessage } from './documents';
import { failed, unsupported } from './executor';
import { executeFlatten } from './flatten';
import { executeMerge } from './merge';
import type { ProgressSink } from './progress-reporter';
import { executeProtect } from './protect';
import { executeRotate } from './rotate';
import { executeSplit } from './split';
import { executeUnprotect } from './unprotect';
import { executeWatermark } from './watermark';

/** Carries out one request; the library keeps no document of it open afterwards. */
export function executeOp(context: SdkContext, request: LocalOpRequest, onProgress: ProgressSink): LocalOpResult {
  const start = performance.now();
  try {
    const outputs = execute(context, request, onProgress);
    return { requestId: request.requestId, outputs, durationMs: Math.round(performance.now() - start) };
  } catch (error) {
    // An error with a known reason, or a native exception, becomes LOCAL_OP_FAILED with the
    // library's message. Others, such as a LocalEngineError from a parameter check, are rethrown
    // as the same object.
    const reason = isLocalEngineError(error) ? undefined : declaredReason(error);
    throw reason || isNativeException(error) ? failed(extractSdkMessage(context, error), reason && { reason }) : error;
  }
}

function execute(context: SdkContext, request: LocalOpRequest, onProgress: ProgressSink): LocalOpOutputFile[] {
  // The declared type doesn't bind what arrives at run time. Without this check an unknown name
  // would match no case and the function would return undefined.
  if (!isLocalOpName(request.op)) throw unsupported(`Unsupported local op: ${String(request.op)}`);
  switch (request.op) {
    case 'rotate':
      return executeRotate(context, request, onProgress);
    case 'delete':
      return executeDelete(context, request, onProgress);
    case 'split':
      return executeSplit(context, request, onProgress);
    case 'merge':
      return executeMerge(context, request, onProgress);
    case 'flatten':
      return executeFlatten(context, request, onProgress);
    case 'watermark':
      return executeWatermark(context, request, onProgress);
    case 'protect':
      return executeProtect(context, request, onProgress);
    case 'unprotect':
      return executeUnprotect(context, request, onProgress);
  }
}
