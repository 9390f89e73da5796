/** One cloud request, carried out by the main process, which adds the sign-in. */
export interface ApiCallRequest {
  url: string;
  method: string;
  headers?: Record<string, string>;
  body?: string;
  /** Builds a multipart body from `formDataEntries`. */
  isFormData?: boolean;
  /** Sends no token; for result addresses outside of the API. */
  skipAuth?: boolean;
  /** The answer's body comes as Base64 text. */
  expectBinary?: boolean;
  /** Needed to cancel an asynchronous job and to tell its progress apart. */
  requestId?: string;
  /** A successful answer is written to this file instead of being returned. */
  downloadToFilePath?: string;
  formDataEntries?: FormDataEntry[];
}

export interface FormDataEntry {
  key: string;
  /** The field's text, or the file name of a part that is given by its bytes. */
  value: string;
  isFile?: boolean;
  filePath?: string;
  fileBytes?: number[];
  contentType?: string;
}

export interface ApiCallResponse {
  /** 0 when there was no HTTP answer. */
  status: number;
  headers: Record<string, string>;
  body: string;
  ok: boolean;
}

export interface ApiJobProgress {
  requestId?: string;
  progress: number;
}
