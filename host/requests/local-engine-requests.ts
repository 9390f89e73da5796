/*
 * Connects the page with the local PDF engine. A malformed request rejects, whereas an operation
 * that fails resolves with `ok: false` and an error record, so the page can act on its code.
 * Progress goes to the main window by a separate push.
 */
import type { LocalCallEnvelope, LocalOpError, LocalOpProgress, LocalOpRequest } from '@orvend/bridge-contract';
import * as z from 'zod';
import { errorMessage } from '../tools/error-message';
import type { Looks } from '../folder-looks';
import { isBeingCopied } from '../folder-watcher';
import { LOCAL_OP_NAMES, isLocalEngineError } from '../local-engine';
import type { LocalPdfEngine } from '../local-engine';
import { logger } from '../tools/logger';
import type { RequestRegistry } from './request-registry';

const someText = z.string().min(1);
/**
 * `satisfies` stops the build when the contract gains a field that has no check here.
 */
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
  looks: Looks,
): void {
  engine.setProgressListener((progress) => pushToMainWindow('local:progress', progress));

  registry.handle('local:status', () => engine.status());

  registry.handle('local:run', async (argument): Promise<LocalCallEnvelope> => {
    // The custom schema hands back the argument itself, with any additional keys, or no data when
    // the form is wrong.
    const { data: request } = localOpRequest.safeParse(argument);
    if (!request) {
      logger.warn('local:run rejected malformed request');
      throw new Error('Invalid local op request');
    }
    try {
      return { ok: true, result: await engine.run(request) };
    } catch (error) {
      return { ok: false, error: await excuseUnfinished(looks, request, toLocalOpError(request.requestId, error)) };
    }
  });

  registry.handle('local:cancel', (requestId) => {
    if (typeof requestId === 'string' && requestId) engine.cancel(requestId);
  });
}

/** Half a document looks like a damaged one. */
async function excuseUnfinished(
  looks: Looks,
  { inputPaths }: LocalOpRequest,
  error: LocalOpError,
): Promise<LocalOpError> {
  if (error.reason !== 'damaged-file') return error;
  // One unfinished input is enough. A file whose state can't be read counts as finished, so the
  // original error stays.
  const areUnfinished = await Promise.all(inputPaths.map((file) => isBeingCopied(looks, file).catch(() => false)));
  if (!areUnfinished.includes(true)) return error;
  // Takes over only these two fields, so that `reason` no longer calls the file damaged.
  const { requestId, code } = error;
  return { requestId, code, message: 'The file is still being written', fileError: 'EBUSY' };
}

function toLocalOpError(requestId: string, error: unknown): LocalOpError {
  // Such an error carries no `reason`, so `excuseUnfinished` returns it unchanged.
  if (!isLocalEngineError(error)) return { requestId, code: 'LOCAL_OP_FAILED', message: errorMessage(error) };
  const { code, message, details } = error;
  return { requestId, code, message, ...details };
}
