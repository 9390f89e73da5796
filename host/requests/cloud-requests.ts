/*
 * Passes cloud calls from the page to the API proxy after one shared schema check. A plain call
 * only answers, while an asynchronous one also pushes reports to the page that started it until
 * its job ends or is cancelled by id.
 */
import type { ApiCallRequest, ApiJobProgress, FormDataEntry } from '@orvend/bridge-contract';
import * as z from 'zod';
import type { ApiProxy } from '../cloud';
import { pushTo } from '../window/push';
import type { RequestRegistry } from './request-registry';
import type { SchemaOf } from './argument';
import { read } from './argument';

const formDataEntry = z.object({
  key: z.string(),
  value: z.string(),
  isFile: z.boolean().exactOptional(),
  filePath: z.string().exactOptional(),
  fileBytes: z.array(z.number()).exactOptional(),
  contentType: z.string().exactOptional(),
}) satisfies SchemaOf<FormDataEntry>;

/**
 * Fields that aren't listed are dropped. An exactOptional field may be missing, but not present as
 * undefined.
 */
const apiCallRequest = z.object({
  url: z.string(),
  method: z.string(),
  headers: z.record(z.string(), z.string()).exactOptional(),
  body: z.string().exactOptional(),
  isFormData: z.boolean().exactOptional(),
  skipAuth: z.boolean().exactOptional(),
  expectBinary: z.boolean().exactOptional(),
  timeoutMs: z.number().exactOptional(),
  requestId: z.string().exactOptional(),
  downloadToFilePath: z.string().exactOptional(),
  downloadKind: z.string().exactOptional(),
  formDataEntries: z.array(formDataEntry).exactOptional(),
}) satisfies SchemaOf<ApiCallRequest>;

export function registerApiHandlers(
  registry: RequestRegistry,
  api: Pick<ApiProxy, 'call' | 'callAsync' | 'cancelAsync'>,
): void {
  const requestIn = (argument: unknown): ApiCallRequest => read(apiCallRequest, argument, 'Invalid cloud request');

  registry.handle('api:call', (argument) => api.call(requestIn(argument)));

  registry.handle('api:call-async', (argument, page) => {
    // An invalid argument throws here, before a job has started.
    const request = requestIn(argument);
    const { requestId } = request;
    // The id tells the page which job a report belongs to, since several can run at once.
    const push = (report: ApiJobProgress): void =>
      pushTo(page, 'api:job-progress', { ...(requestId !== undefined && { requestId }), ...report });
    // With the id "j1", progress arrives as { requestId: "j1", progress } and a failure as {
    // requestId: "j1", failure }. Without an id the key is left out altogether.
    return api.callAsync(
      request,
      (progress) => push({ progress }),
      (failure) => push({ failure }),
    );
  });

  registry.handle('api:cancel-async', (requestId) => {
    // An id that is no text is ignored without an error.
    if (typeof requestId === 'string') api.cancelAsync(requestId);
  });
}
