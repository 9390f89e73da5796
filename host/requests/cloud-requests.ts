import type { ApiCallRequest, ApiProxy } from '../cloud';
import { pushTo } from '../push';
import type { RequestRegistry } from '../request-registry';
import { hasFields, isFlag, isListOf, isMapOf, isNumber, isRecord, isText } from '../shapes';

export function registerApiHandlers(
  registry: RequestRegistry,
  api: Pick<ApiProxy, 'call' | 'callAsync' | 'cancelAsync'>,
): void {
  registry.handle('api:call', (request) => api.call(checked(request)));

  registry.handle('api:call-async', (argument, page) => {
    const request = checked(argument);
    // The id keeps the progress of jobs apart that run side by side.
    return api.callAsync(request, (progress) =>
      pushTo(page, 'api:job-progress', { requestId: request.requestId, progress }),
    );
  });

  registry.handle('api:cancel-async', (requestId) => {
    if (isText(requestId)) api.cancelAsync(requestId);
  });
}

function checked(request: unknown): ApiCallRequest {
  if (!isApiCallRequest(request)) throw new Error('Invalid cloud request');
  return request;
}

const isApiCallRequest = (value: unknown): value is ApiCallRequest =>
  isRecord(value) &&
  hasFields(
    value,
    { url: isText, method: isText },
    {
      headers: isMapOf(isText),
      body: isText,
      isFormData: isFlag,
      skipAuth: isFlag,
      expectBinary: isFlag,
      timeoutMs: isNumber,
      requestId: isText,
      downloadToFilePath: isText,
      formDataEntries: isListOf(isFormDataEntry),
    },
  );

const isFormDataEntry = (value: unknown): value is NonNullable<ApiCallRequest['formDataEntries']>[number] =>
  isRecord(value) &&
  hasFields(
    value,
    { key: isText, value: isText },
    { isFile: isFlag, filePath: isText, fileBytes: isListOf(isNumber), contentType: isText },
  );
