/*
 * Sends assistant requests to a remote service and turns its stream of JSON lines into events for
 * the caller; a second entry point only tests the connection. Both take a token first, then the
 * origin, and answer with an error if either is missing. Both send through one helper that tries
 * once more with a renewed token after a 401. From there on, failures come back as results, not
 * exceptions, and events already passed on stay with the caller.
 */
import type {
  LlmConnectionResult,
  LlmError,
  LlmStreamEventPayload,
  LlmStreamRequest,
  LlmStreamResult,
} from '@orvend/bridge-contract';
import type { Dispatcher } from 'undici';
import * as z from 'zod';
import type { TokenProvider } from '../auth';
import { LOCAL_SERVICES } from '../tools/deployment';
import type { LocalServices } from '../tools/deployment';
import { logger } from '../tools/logger';
import { redactedMessage } from '../secrets/redact';
import {
  GENERIC_FAILURE_MESSAGE,
  NOT_CONFIGURED_MESSAGE,
  SIGN_IN_MESSAGE,
  STALLED_MESSAGE,
  parseHttpError,
} from './assistant-errors';
import { buildRequestBody } from './assistant-wire';
import { Connections } from './connections';
import { LLM_STREAM_IDLE_TIMEOUT_MS } from './llm-records';
import type { LlmProvider } from './llm-records';
import { readNdjson } from './ndjson';
import { lookupEveryAddress } from './public-host';
import { unpacked } from './unpacked';

const STATUS_TIMEOUT_MS = 10_000;

/** One line of an answer. Only `type` is required; other members of the wrong type count as missing. */
const Line = z.object({
  type: z.string(),
  blockType: z.string().catch('text'),
  toolName: z.string().optional().catch(undefined),
  delta: z.string().catch(''),
  title: z.string().catch('Unknown service error'),
  content: z.array(z.looseObject({ type: z.string() })).catch([]),
  stopReason: z.string().nullable().catch(null),
});

export interface OstrelProviderOptions {
  /** Lets the environment name another service and token; only for development. */
  allowOverrides?: boolean;
  /**
   * Null is passed on as it is; only a missing value becomes LOCAL_SERVICES.
   */
  localServices?: LocalServices | null;
}

interface ServiceRequest {
  url: URL;
  method: 'GET' | 'POST';
  headers: Record<string, string>;
  body?: string;
  /** Makes a new signal for each attempt. */
  signal: () => AbortSignal;
}

/** The maker's assistant service, which answers with a stream of JSON lines. */
export class OstrelProvider implements LlmProvider {
  readonly #connections: Connections;
  readonly #allowOverrides: boolean;

  constructor(
    private readonly appVersion: string,
    private readonly session: TokenProvider,
    { allowOverrides = false, localServices = LOCAL_SERVICES }: OstrelProviderOptions = {},
  ) {
    this.#allowOverrides = allowOverrides;
    this.#connections = new Connections(lookupEveryAddress, localServices);
  }

  async streamMessage(
    request: LlmStreamRequest,
    emit: (event: LlmStreamEventPayload) => void,
    signal: AbortSignal,
  ): Promise<LlmStreamResult> {
    const token = await this.#token();
    if (token === null) return { ok: false, error: this.#noSession() };
    const origin = this.#resolveBaseUrl();
    if (!origin) return failure('NotConfigured', NOT_CONFIGURED_MESSAGE);

    // Its own controller lets the catch block tell a stall from the caller's cancellation, though
    // the request listens to one combined signal.
    const silence = new AbortController();
    const end = AbortSignal.any([signal, silence.signal]);
    // Starts before the connection is made, so a service that never answers also counts as
    // stalled. Unref keeps the waiting timer from holding the process open.
    const idleTimer = setTimeout(() => silence.abort(), LLM_STREAM_IDLE_TIMEOUT_MS).unref();
    try {
      const headers = { 'Content-Type': 'application/json', Accept: 'application/x-ndjson' };
      const url = new URL('/ostrel-orvend-wizard/messages', origin);
      const body = buildRequestBody(request);
      // Both attempts share this signal, and with it the idle time that began before the first.
      const response = await this.#fetchWithAuthRetry({ url, method: 'POST', headers, body, signal: () => end }, token);
      if (!isSuccess(response)) {
        const error = await parseHttpError(response.statusCode, unpacked(response));
        // An abort during the reading of the error body must end as a stall or a cancellation,
        // whatever was parsed.
        end.throwIfAborted();
        return { ok: false, error };
      }
      // Without this await, the finally block would clear the timer while lines are still coming,
      // and a failed read would miss the catch block.
      return await readMessage(response, request.requestId, emit, () => idleTimer.refresh());
    } catch (error) {
      // If both signals have fired, the caller's wins and the result is cancelled, not timeout.
      if (silence.signal.aborted && !signal.aborted) {
        logger.warn('Ostrel assistant stream stalled', { idleTimeoutMs: LLM_STREAM_IDLE_TIMEOUT_MS });
        return failure('timeout', STALLED_MESSAGE);
      }
      if (signal.aborted) return failure('cancelled', 'Request cancelled');
      logger.warn('Ostrel assistant request failed', { error: redactedMessage(error) });
      return failure('connection_error', GENERIC_FAILURE_MESSAGE);
    } finally {
      clearTimeout(idleTimer);
    }
  }

  async testConnection(): Promise<LlmConnectionResult> {
    const token = await this.#token();
    if (token === null) return { ok: false, error: this.#noSession().message };
    const origin = this.#resolveBaseUrl();
    if (!origin) return { ok: false, error: NOT_CONFIGURED_MESSAGE };
    try {
      const url = new URL('/ostrel-orvend-wizard/status', origin);
      // Each attempt gets its own ten seconds, counted from its sending.
      const signal = (): AbortSignal => AbortSignal.timeout(STATUS_TIMEOUT_MS);
      const request = { url, method: 'GET', headers: { Accept: 'application/json' }, signal } as const;
      const response = await this.#fetchWithAuthRetry(request, token);
      if (!isSuccess(response)) {
        return { ok: false, error: (await parseHttpError(response.statusCode, unpacked(response))).message };
      }
      // Discards the unread body, which undici needs before it can reuse the connection.
      await response.body.dump();
      return { ok: true };
    } catch (error) {
      logger.warn('Ostrel assistant connection test failed', { error: redactedMessage(error) });
      return { ok: false, error: GENERIC_FAILURE_MESSAGE };
    }
  }

  async #fetchWithAuthRetry(request: ServiceRequest, token: string): Promise<Dispatcher.ResponseData> {
    const first = await this.#fetch(request, token);
    // Renewing the session can't change a token from the environment, so its 401 goes straight
    // back.
    if (first.statusCode !== 401 || this.#override('OSTREL_ASSISTANT_TOKEN')) return first;
    this.session.invalidateAccessToken();
    const renewed = await this.session.getAccessToken(true);
    // Comes before the dump because the caller still reads this 401's body for its message.
    if (renewed === null && this.session.isSignedOut()) return first;
    await first.body.dump();
    if (renewed === null) throw new Error('The session could not be renewed');
    // A second 401 is returned as it is, so no request is sent more than twice.
    return await this.#fetch(request, renewed);
  }

  #fetch({ url, method, headers, body, signal }: ServiceRequest, token: string): Promise<Dispatcher.ResponseData> {
    return this.#connections.send(url, false, {
      method,
      headers: { ...headers, Authorization: `Bearer ${token}`, 'X-App-Version': this.appVersion },
      body: body ?? null,
      signal: signal(),
    });
  }

  /** A session that can't be renewed for now is still good, and whoever signs in again without a network loses it. */
  #noSession(): LlmError {
    return this.session.isSignedOut()
      ? { type: 'NotAuthorized', message: SIGN_IN_MESSAGE }
      : { type: 'connection_error', message: GENERIC_FAILURE_MESSAGE };
  }

  async #token(): Promise<string | null> {
    return this.#override('OSTREL_ASSISTANT_TOKEN') ?? (await this.session.getAccessToken());
  }

  /** The service has the host of the API address, without its path. The setting may change, so each call reads it. */
  #resolveBaseUrl(): string | null {
    const override = this.#override('OSTREL_ASSISTANT_API_URL');
    const address = override ?? this.session.apiBaseUrl();
    // A host with a port but no scheme, such as localhost:3000, passes this check; its protocol is
    // then localhost:, which the last line refuses.
    if (!URL.canParse(address)) return null;
    const { protocol, origin } = new URL(address);
    // The person's token is never sent without encryption; a developer's own service may use plain http.
    return protocol === 'https:' || (override && protocol === 'http:') ? origin : null;
  }

  #override(name: 'OSTREL_ASSISTANT_API_URL' | 'OSTREL_ASSISTANT_TOKEN'): string | null {
    // An unset or blank variable becomes null, not an empty text, so the ?? of the callers falls
    // back to the session.
    return (this.#allowOverrides && process.env[name]?.trim()) || null;
  }
}

/** Passes events on as they come; the first line that ends the message ends the reading. */
async function readMessage(
  response: Dispatcher.ResponseData,
  requestId: string,
  emit: (event: LlmStreamEventPayload) => void,
  onChunk: () => void,
): Promise<LlmStreamResult> {
  if (response.statusCode === 204 || response.statusCode === 205) {
    logger.warn('Ostrel assistant response carried no body stream');
    return failure('APIError', GENERIC_FAILURE_MESSAGE);
  }
  for await (const line of readNdjson(unpacked(response), onChunk)) {
    // Fails only for a line that is no object or has no text as its type. A delta of 5, for
    // example, is read as an empty text.
    const { data } = Line.safeParse(line);
    if (!data) throw new TypeError('Ostrel assistant service sent a line without a type');
    const { type, blockType, toolName, delta, title, content, stopReason } = data;
    if (type === 'block-start') {
      const block = { requestId, type: 'block_start', blockType } as const;
      // A tool block without a usable name is still announced, only without the toolName member.
      emit(blockType === 'tool_use' && toolName !== undefined ? { ...block, toolName } : block);
    } else if (type === 'text-delta') {
      emit({ requestId, type: 'text_delta', text: delta });
    } else if (type === 'message-stop') {
      // One item of content without a text type empties the whole list, since the fallback covers
      // the array and not its items.
      return { ok: true, content, stopReason };
    } else if (type.endsWith('Error')) {
      // The service's own type is passed on, so OverloadedError arrives as that. Types that match
      // no branch are skipped.
      return failure(type, title);
    }
  }
  logger.warn('Ostrel assistant stream ended without message-stop');
  return failure('APIError', GENERIC_FAILURE_MESSAGE);
}

const failure = (type: string, message: string): LlmStreamResult => ({ ok: false, error: { type, message } });

/**
 * A redirect such as 302 is no success and is treated as an error answer.
 */
const isSuccess = ({ statusCode }: Dispatcher.ResponseData): boolean => statusCode >= 200 && statusCode <= 299;
