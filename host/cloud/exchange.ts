/*
 * Carries out one HTTP exchange and turns what comes back, whatever its status, into an
 * `ApiCallResponse`. `execute` checks the download target, builds the body and sends it under a
 * single `TimeLimit`, through which the bodies of request and answer both flow. A request with a
 * target goes on to `downloaded`, which streams a success to the file; without one, `held` reads
 * the answer into memory. Both use `refusePage` to turn a foreign web page into a connection
 * failure. Errors are sorted in one catch block of `execute`, and its finally block releases the
 * limit and closes uploaded files on success and failure alike.
 */
import type { IncomingHttpHeaders } from 'node:http';
import { Readable } from 'node:stream';
import type { ApiCallRequest, ApiCallResponse } from '@orvend/bridge-contract';
import { RequestError, errorMessage } from '../tools/error-message';
import { unwrittenWork, writeFailure } from '../files/file-failures';
import { withEntry } from '../files/held-files';
import type { Paths } from '../files/held-files';
import { logger } from '../tools/logger';
import { redact } from '../secrets/redact';
import { MAX_DATA_BYTES, MAX_REPORT_BYTES, readUpTo } from '../tools/small-answer';
import { REDIRECT_STATUSES } from './api-call';
import { received } from './connections';
import type { Connections } from './connections';
import { streamResponseToFile } from './download';
import { multipartBody } from './multipart';
import type { MultipartBody } from './multipart';
import { TimeLimit } from './time-limit';
import { unpacked } from './unpacked';
import type { Answer } from './unpacked';

const DEFAULT_TIMEOUT_MS = 120_000;
/**
 * Compared as beginnings of the content type, so "image/" covers "image/png" and parameters after
 * the type do no harm. A match makes the body base64 even if the request didn't ask for binary.
 */
const BINARY_TYPES = ['application/pdf', 'application/octet-stream', 'image/', 'application/vnd.', 'application/zip'];

export interface Reach {
  connections: Connections;
  /** Decides which files may be uploaded or created. */
  paths: Paths;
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
  const target = request.downloadToFilePath;
  // Comes before `contentOf`, which may open upload files: a refusal here leaves nothing to close.
  if (target !== undefined && !(await paths.allows(target))) throw new RequestError('EACCES', 'File path not allowed');
  // Stands outside the `try`: if a form can't be built, `multipartBody` closes the files it has
  // opened itself, and there is no limit to release yet.
  const { headers, body, isHandedOver, close } = await contentOf(request, paths);

  // Only a missing timeout gets the default; a 0 is passed on as it is.
  const limit = new TimeLimit(request.timeoutMs ?? DEFAULT_TIMEOUT_MS, cancel);
  try {
    const answer = await connections.send(url, token === undefined, {
      method: request.method,
      headers: token === undefined ? headers : withHeader(headers, 'Authorization', `Bearer ${token}`),
      body: body instanceof Readable ? Readable.from(limit.over(body), { objectMode: false }) : body,
      signal: limit.signal,
    });
    const response = { ...answer, body: Readable.from(limit.over(answer.body), { objectMode: false }) };
    // Both branches must be awaited here. Without that, the finally block would release the limit
    // and close the files while the answer is still being read, and the catch block would miss
    // errors of the reading.
    return target === undefined
      ? await held(response, request, url)
      : await downloaded(response, { target, paths }, request.downloadKind, limit.signal);
  } catch (error) {
    // If the limit has an answer of its own, that is what the caller gets, and the caught error is
    // dropped.
    const { answer } = limit;
    if (answer) logger.error('API fetch failed', { url: redact(url.href), error: answer.body });
    const failure = answer ? answer.failure : writeFailure(error);
    // Just a form can tell that it wasn't handed over in full: for other bodies `isHandedOver` is
    // undefined, which isn't `false`. A form of three files that loses its connection during the
    // second becomes `not-sent`; after the last file it keeps `no-connection`, since the service
    // may have acted on it.
    const isUnsent = isHandedOver?.() === false && (failure === 'no-answer-in-time' || failure === 'no-connection');
    if (answer) return isUnsent ? { ...answer, failure: 'not-sent' } : answer;
    throw isUnsent ? new RequestError('not-sent', errorMessage(error), { cause: error }) : error;
  } finally {
    limit.release();
    close?.();
  }
}

type Headers = Record<string, string>;

/** Replaces a header whatever its letter case, since servers read "prefer" and "Prefer" as the same name. */
export function withHeader(headers: Headers, name: string, value: string): Headers {
  // `{ authorization: 'a', Accept: 'b' }` with the name "Authorization" becomes `{ Accept: 'b',
  // Authorization: … }`: every other spelling goes, so the header can't be sent twice.
  const others = Object.entries(headers).filter(([other]) => other.toLowerCase() !== name.toLowerCase());
  return { ...Object.fromEntries(others), [name]: value };
}

async function contentOf(
  { headers = {}, body, isFormData, formDataEntries }: ApiCallRequest,
  paths: Reach['paths'],
): Promise<
  { headers: Headers; body: string | Readable | null } & Partial<Pick<MultipartBody, 'isHandedOver' | 'close'>>
> {
  // An empty string counts as no body.
  if (!isFormData) return { headers, body: body || null };
  if (!formDataEntries) return { headers, body: null };
  const form = await multipartBody(formDataEntries, paths);
  // A Content-Type from the caller must give way, since it can't know the boundary that was made
  // for this form.
  const typed = withHeader(headers, 'Content-Type', form.contentType);
  const { length, stream, isHandedOver, close } = form;
  // The sizes were taken when the files were opened, so the length can be stated although the body
  // is a stream.
  return { headers: withHeader(typed, 'Content-Length', String(length)), body: stream, isHandedOver, close };
}

async function downloaded(
  response: Answer,
  { target, paths }: { target: string; paths: Paths },
  kind: string | undefined,
  signal: AbortSignal,
): Promise<ApiCallResponse> {
  const status = response.statusCode;
  const headers = textHeaders(response.headers);
  // A 202 only says that there is no result yet, and a 206 brings a part of it that nobody asked for.
  if (!isSuccess(status) || status === 202 || status === 206) {
    // The target isn't touched on this path, so a file that is already there stays as it was.
    const body = decode(await readReport(response));
    refusePage(status, headers, body);
    return { status, headers, body, ok: false };
  }
  try {
    const body = received(unpacked(response));
    const ok = await withEntry(paths, target, (entry) => streamResponseToFile(body, entry, signal, kind));
    // The text of the answer isn't at hand here, so the default body "<" leaves the decision to
    // the content type. Anything but HTML is answered with `ok: false` and an empty body.
    if (!ok) refusePage(status, headers);
    return { status, headers, body: '', ok };
  } catch (error) {
    // Only runs download, and only into their temporary folders.
    throw error instanceof RequestError ? error : unwrittenWork('Failed to save the download', error);
  }
}

async function held(response: Answer, { method, expectBinary }: ApiCallRequest, url: URL): Promise<ApiCallResponse> {
  const status = response.statusCode;
  const headers = textHeaders(response.headers);
  const type = headers['content-type'] ?? '';
  const isBinary = expectBinary === true || BINARY_TYPES.some((start) => type.startsWith(start));
  // A success that is too long fails, because half a result is of no use, while the report of a
  // failure is merely cut.
  const bytes = isSuccess(status) ? await readData(response) : await readReport(response);
  const body = isBinary ? bytes.toString('base64') : decode(bytes);
  refusePage(status, headers, body);
  // Redirects aren't logged as errors, since a job reports its end with one.
  if (!isSuccess(status) && !(REDIRECT_STATUSES.has(status) && headers['location'] !== undefined)) {
    // Outside development `said` is `false`, and spreading that adds nothing, so the log entry has
    // no body.
    const isDevelopment = process.env['NODE_ENV'] === 'development';
    const said = isDevelopment && { body: isBinary ? '<binary>' : redact(body.slice(0, 2000)) };
    const entry = { url: redact(url.href), method, status, ...said };
    logger.error('API call returned non-OK status', entry);
  }
  return { status, headers, body, ok: isSuccess(status) };
}

/**
 * Hotels and companies put pages of their own in place of a service that they hide. Its own gateway does so only for its
 * failures.
 */
function refusePage(status: number, { 'content-type': type = '' }: Headers, body = '<'): void {
  // Both signs are needed: JSON that is wrongly labelled as HTML still counts as an answer.
  const isPage = type.startsWith('text/html') && body.trimStart().startsWith('<');
  // An HTML page with status 500 passes as an ordinary failed answer, whereas one with 200, 403 or
  // 511 is refused.
  if (!isPage || !(isSuccess(status) || status === 403 || status === 511)) return;
  throw new RequestError('no-connection', `A web page came in place of the answer (${status})`);
}

const isSuccess = (status: number): boolean => status >= 200 && status <= 299;

const decode = (bytes: Uint8Array): string => new TextDecoder().decode(bytes);

/** The service's own words on why there is no result. Of more than anybody would read, the beginning will do. */
const readReport = async (response: Answer): Promise<Buffer> =>
  (await readUpTo(MAX_REPORT_BYTES, received(unpacked(response)))).bytes;

async function readData(response: Answer): Promise<Buffer> {
  const { bytes, isWhole } = await readUpTo(MAX_DATA_BYTES, received(unpacked(response)));
  if (isWhole) return bytes;
  throw new RequestError('result-too-large', `The answer is longer than ${MAX_DATA_BYTES / 1024 / 1024} MB`);
}

function textHeaders(headers: IncomingHttpHeaders): Headers {
  // Headers that come several times are joined, as `['a', 'b']` to "a, b", and a missing value
  // becomes an empty string. The lookups of `content-type` and `location` rely on lower-case
  // names, as Node gives them.
  return Object.fromEntries(
    Object.entries(headers).map(([name, value = '']) => [name, Array.isArray(value) ? value.join(', ') : value]),
  );
}
