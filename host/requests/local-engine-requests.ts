import type { LocalCallEnvelope, LocalOpError, LocalOpProgress, LocalOpRequest } from '@orvend/bridge-contract';
import * as z from 'zod';
import { errorMessage } from '../error-message';
import { LOCAL_OP_NAMES, isLocalEngineError } from '../local-engine';
import type { LocalPdfEngine } from '../local-engine';
import { logger } from '../logger';
import type { RequestRegistry } from '../request-registry';

const someText = z.string().min(1);
const shape = z.object({
  requestId: someText,
  op: z.enum(LOCAL_OP_NAMES),
  inputPaths: z.array(someText).min(1),
  outputDir: someText,
  outputPath: z.string().exactOptional(),
  params: z.custom<object>((params) => typeof params === 'object' && params !== null),
} satisfies Record<keyof LocalOpRequest, z.ZodType>);

/** Checks only the form of a request; the engine checks paths, sizes and parameters. */
const localOpRequest = z.custom<LocalOpRequest>((request) => shape.safeParse(request).success);

export function registerLocalEngineHandlers(
  registry: RequestRegistry,
  engine: Pick<LocalPdfEngine, 'run' | 'cancel' | 'status' | 'setProgressListener'>,
  pushToMainWindow: (kind: 'local:progress', progress: LocalOpProgress) => void,
): void {
  engine.setProgressListener((progress) => pushToMainWindow('local:progress', progress));

  registry.handle('local:status', () => engine.status());

  registry.handle('local:run', async (argument): Promise<LocalCallEnvelope> => {
    const { data: request } = localOpRequest.safeParse(argument);
    if (!request) {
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
    if (typeof requestId === 'string' && requestId) engine.cancel(requestId);
  });
}

function toLocalOpError(requestId: string, error: unknown): LocalOpError {
  if (!isLocalEngineError(error)) return { requestId, code: 'LOCAL_OP_FAILED', message: errorMessage(error) };
  const { code, message, details } = error;
  return { requestId, code, message, ...details };
}
