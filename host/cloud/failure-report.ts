import type { ApiCallRequest, ApiCallResponse } from '@orvend/bridge-contract';
import { AnalyticsEventName, analytics } from '../analytics';

export type ApiOperation = 'submit' | 'submit_async' | 'download' | 'other';

/** Names the operation by the kind of the request alone, since an event must hold nothing of its address or files. */
export function apiOperationOf(
  request: Pick<ApiCallRequest, 'skipAuth' | 'expectBinary' | 'isFormData'>,
  entryPoint: 'call' | 'call_async',
): ApiOperation {
  if (entryPoint === 'call_async') return 'submit_async';
  if (request.expectBinary === true && request.skipAuth === true) return 'download';
  return request.isFormData === true ? 'submit' : 'other';
}

/** Counts one event for a call that fails, however many exchanges it made. */
export async function reportFailure(
  operation: ApiOperation,
  run: () => Promise<ApiCallResponse>,
): Promise<ApiCallResponse> {
  const track = (status: number): void => {
    const properties = { http_status: status, had_http_status: status !== 0, operation };
    void analytics().track(AnalyticsEventName.ApiCallFailed, properties);
  };
  let answer: ApiCallResponse;
  try {
    answer = await run();
  } catch (error) {
    track(0);
    throw error;
  }
  if (!answer.ok) track(answer.status);
  return answer;
}
