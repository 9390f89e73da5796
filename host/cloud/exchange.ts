import { constants } from 'node:buffer';
import type { IncomingHttpHeaders } from 'node:http';
import type { Readable } from 'node:stream';
import type { ApiCallRequest, ApiCallResponse } from '@orvend/bridge-contract';
import type { Dispatcher } from 'undici';
import { RequestError } from '../error-message';
import { logger } from '../logger';
import type { PathGuard } from '../path-guard';
import { redact } from '../redact';
import { REDIRECT_STATUSES } from './api-call';
import { received } from './connections';
import type { Connections } from './connections';
import { streamResponseToFile } from './download';
import { multipartBody } from './multipart';
import { TimeLimit } from './time-limit';
import { unpacked } from './unpacked';

const DEFAULT_TIMEOUT_MS = 120_000;
const BINARY_TYPES = ['application/pdf', 'application/octet-stream', 'image/', 'application/vnd.', 'application/zip'];

export interface Reach {
  connections: Connections;
  /** Decides which files may be uploaded or created. */
  paths: Pick<PathGuard, 'allows'>;
}

/**
 * Sends one request; a redirect is an answer like any other. The token replaces the request's own authorization.
 * Without a token, the host must have passed `assertPublic`.
 */
export async function execute(
  request: ApiCallRequest,
  { url, token, cancel }: { url: URL; token?: string; cancel?: AbortSignal | undefined },
  { connections, paths }: Reach,
): Promise<ApiCallResponse> {
  const { headers, body } = await contentOf(request, paths);
  const target = request.downloadToFilePath;
  if (target !== undefined && !(await paths.allows(target))) throw new RequestError('EACCES', 'File path not allowed');

  const limit = new TimeLimit(request.timeoutMs ?? DEFAULT_TIMEOUT_MS, cancel);
  try {
    const response = await connections.send(url, token === undefined, {
      method: request.method,
      headers: token === undefined ? headers : withHeader(headers, 'Authorization', `Bearer ${token}`),
      body,
      signal: limit.signal,
    });
    return target === undefined
      ? await held(response, request, url)
      : await downloaded(response, target, request.downloadKind, limit.signal);
  } catch (error) {
    if (limit.answer === null) throw error;
    logger.error('API fetch failed', { url: redact(url.href), error: limit.answer.body });
    return limit.answer;
  } finally {
    limit.release();
  }
}

type Headers = Record<string, string>;

/** Replaces a header whatever its letter case, since servers read "prefer" and "Prefer" as the same name. */
export function withHeader(headers: Headers, name: string, value: string): Headers {
  const others = Object.entries(headers).filter(([other]) => other.toLowerCase() !== name.toLowerCase());
  return { ...Object.fromEntries(others), [name]: value };
}

async function contentOf(
  { headers = {}, body, isFormData, formDataEntries }: ApiCallRequest,
  paths: Reach['paths'],
): Promise<{ headers: Headers; body: string | Readable | null }> {
  if (!isFormData) return { headers, body: body || null };
  if (!formDataEntries) return { headers, body: null };
  const form = await multipartBody(formDataEntries, paths);
  const typed = withHeader(headers, 'Content-Type', form.contentType);
  return { headers: withHeader(typed, 'Content-Length', String(form.length)), body: form.stream };
}

async function downloaded(
  response: Dispatcher.ResponseData,
  target: string,
  kind: string | undefined,
  signal: AbortSignal,
): Promise<ApiCallResponse> {
  const status = response.statusCode;
  const headers = textHeaders(response.headers);
  // A 202 only says that there is no result yet, and a 206 brings a part of it that nobody asked for.
  if (!isSuccess(status) || status === 202 || status === 206) {
    return { status, headers, body: decode(await readWhole(received(unpacked(response)))), ok: false };
  }
  const ok = await streamResponseToFile(received(unpacked(response)), target, signal, kind);
  return { status, headers, body: '', ok };
}

async function held(
  response: Dispatcher.ResponseData,
  { method, expectBinary }: ApiCallRequest,
  url: URL,
): Promise<ApiCallResponse> {
  const status = response.statusCode;
  const headers = textHeaders(response.headers);
  const type = headers['content-type'] ?? '';
  const isBinary = expectBinary === true || BINARY_TYPES.some((start) => type.startsWith(start));
  const bytes = await readWhole(received(unpacked(response)));
  const body = isBinary ? bytes.toString('base64') : decode(bytes);
  // Redirects aren't logged as errors, since a job reports its end with one.
  if (!isSuccess(status) && !(REDIRECT_STATUSES.has(status) && headers['location'] !== undefined)) {
    const start = isBinary ? '<binary>' : redact(body.slice(0, 2000));
    const isDevelopment = process.env['NODE_ENV'] === 'development';
    const entry = { url: redact(url.href), method, status, ...(isDevelopment && { body: start }) };
    logger.error('API call returned non-OK status', entry);
  }
  return { status, headers, body, ok: isSuccess(status) };
}

const isSuccess = (status: number): boolean => status >= 200 && status <= 299;

const decode = (bytes: Uint8Array): string => new TextDecoder().decode(bytes);

async function readWhole(body: AsyncIterable<Buffer>): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of body) {
    size += chunk.length;
    // A longer answer couldn't be turned into text.
    if (size > constants.MAX_STRING_LENGTH) throw new RequestError('result-too-large', 'The answer is too large');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

function textHeaders(headers: IncomingHttpHeaders): Headers {
  return Object.fromEntries(
    Object.entries(headers).map(([name, value = '']) => [name, Array.isArray(value) ? value.join(', ') : value]),
  );
}
