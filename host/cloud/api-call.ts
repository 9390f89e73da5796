/** One part of a multipart form. */
export interface FormDataEntry {
  key: string;
  /** The text of a plain field, or the file name of a part that is given by its bytes. */
  value: string;
  isFile?: boolean;
  filePath?: string;
  fileBytes?: number[];
  contentType?: string;
}

/** One cloud request as the page builds it. */
export interface ApiCallRequest {
  url: string;
  method: string;
  headers?: Record<string, string>;
  body?: string;
  isFormData?: boolean;
  /** Sends no token, and reaches any public host instead of the API's own. */
  skipAuth?: boolean;
  /** Answers the body as base64 whatever its content type. */
  expectBinary?: boolean;
  /** Limit of each exchange. */
  timeoutMs?: number;
  /** Names an asynchronous job, for its progress and its cancel. */
  requestId?: string;
  /** Streams a successful answer into this new file; the answer's body is then empty. */
  downloadToFilePath?: string;
  formDataEntries?: FormDataEntry[];
}

export interface ApiCallResponse {
  /** 0 when no HTTP answer was used. */
  status: number;
  /** Names in lower case. */
  headers: Record<string, string>;
  body: string;
  ok: boolean;
}

export interface VerifyResult {
  success: boolean;
  error: string | null;
}

/** An answer that the application gives itself, in place of a service. */
export const ownAnswer = (status: number, body: string): ApiCallResponse => ({ status, headers: {}, body, ok: false });

export const REDIRECT_STATUSES: ReadonlySet<number> = new Set([301, 302, 303, 307, 308]);
