import { errorMessage } from '../error-message';
import { isLocalEngineError, isLocalOpName } from '../local-engine';
import type { LocalOpError, LocalOpRequest, LocalOpResult, LocalPdfEngine } from '../local-engine';
import { logger } from '../logger';
import type { RequestRegistry } from '../request-registry';
import { hasFields, isFilledText, isListOf, isRecord, isText } from '../shapes';

/** Failures travel as data: of a failed request only the message would reach the page, which decides by the code. */
export type LocalCallEnvelope = { ok: true; result: LocalOpResult } | { ok: false; error: LocalOpError };

export function registerLocalEngineHandlers(
  registry: RequestRegistry,
  engine: Pick<LocalPdfEngine, 'run' | 'cancel' | 'status' | 'setProgressListener'>,
  pushToMainWindow: (kind: 'local:progress', progress: unknown) => void,
): void {
  engine.setProgressListener((progress) => pushToMainWindow('local:progress', progress));

  registry.handle('local:status', () => engine.status());

  registry.handle('local:run', async (request): Promise<LocalCallEnvelope> => {
    if (!validateLocalOpRequest(request)) {
      logger.warn('local:run rejected malformed request');
      throw new Error('Invalid local op request');
    }
    try {
      return { ok: true, result: await engine.run(request) };
    } catch (error) {
      return { ok: false, error: toLocalOpError(request.requestId, error) };
    }
  });

  registry.handle('local:cancel', (requestId) => {
    if (isFilledText(requestId)) engine.cancel(requestId);
  });
}

function toLocalOpError(requestId: string, error: unknown): LocalOpError {
  if (!isLocalEngineError(error)) return { requestId, code: 'LOCAL_OP_FAILED', message: errorMessage(error) };
  const { code, message, reason } = error;
  return { requestId, code, message, ...(reason && { reason }) };
}

/** Shape only; paths, sizes and parameters are the engine's to check. */
const validateLocalOpRequest = (value: unknown): value is LocalOpRequest =>
  isRecord(value) &&
  hasFields(
    value,
    {
      requestId: isFilledText,
      op: isLocalOpName,
      inputPaths: (paths) => isListOf(isFilledText)(paths) && paths.length > 0,
      outputDir: isFilledText,
      params: (params) => typeof params === 'object' && params !== null,
    },
    { outputPath: isText },
  );
