import type { LlmError } from '@orvend/bridge-contract';
import * as z from 'zod';
import { logger } from '../tools/logger';
import { readJson } from '../tools/read-json';

export const SIGN_IN_MESSAGE = 'Sign in to Ostrel to use the assistant.';
export const NOT_CONFIGURED_MESSAGE = 'The Ostrel assistant service is not configured for this build.';
export const GENERIC_FAILURE_MESSAGE =
  'Something seems to be wrong right now. Please try again — if the problem persists, contact Ostrel support.';
export const STALLED_MESSAGE =
  'The assistant stopped responding. Please try again — if the problem persists, contact Ostrel support.';
const UPGRADE_MESSAGE =
  'This version of Ostrel Orvend is no longer supported by the assistant — please update the app.';

const MAX_ERROR_CHARACTERS = 1000;

/** The form in which the service reports an error. */
const ServiceError = z.object({ type: z.string().min(1), title: z.string().min(1) });

/** The error in an answer that is not 2xx, in the service's own words; when something else has answered, in ours. */
export async function parseHttpError(status: number, body: AsyncIterable<Uint8Array>): Promise<LlmError> {
  const text = await readStart(body);
  const own = readJson(text, ServiceError);
  if (own) return { type: own.type, status, message: own.title };
  if (status === 426) return { type: 'UpgradeRequiredError', status, message: UPGRADE_MESSAGE };
  if (status === 401) return { type: 'NotAuthorized', status, message: SIGN_IN_MESSAGE };
  // Whatever stands between here and the service may quote the chat, and people type passwords there.
  const size = `${text.length} characters`;
  logger.warn('Ostrel assistant service returned a non-contract error', { status, body: size });
  return { type: status === 503 ? 'ServiceUnavailableError' : 'APIError', status, message: GENERIC_FAILURE_MESSAGE };
}

/** The first characters of a body; the rest stays unread. */
async function readStart(body: AsyncIterable<Uint8Array>): Promise<string> {
  const decoder = new TextDecoder();
  let text = '';
  try {
    for await (const chunk of body) {
      text += decoder.decode(chunk, { stream: true });
      if (text.length >= MAX_ERROR_CHARACTERS) break;
    }
  } catch {
    return ''; // the status alone has to do
  }
  return text.slice(0, MAX_ERROR_CHARACTERS);
}
