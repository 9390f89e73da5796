import type { RequestFailureCode } from './failures';

/** One cloud request, carried out by the main process, which adds the sign-in. */
export interface ApiCallRequest {
  readonly url: string;
  readonly method: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string;
  /** Builds a multipart body from `formDataEntries`. */
  readonly isFormData?: boolean;
  /** Sends no token, and reaches any public host instead of the API's own. */
  readonly skipAuth?: boolean;
  /** Answers the body as Base64 text whatever its content type. */
  readonly expectBinary?: boolean;
  /** The time limit for each HTTP request. */
  readonly timeoutMs?: number;
  /** To cancel the request, and to report the progress of a job that continues on the server. */
  readonly requestId?: string;
  /** Streams a successful answer into this new file; the answer's body is then empty. */
  readonly downloadToFilePath?: string;
  /** Extension of the kind of file that is to come. Whatever else a server sends is no success, and isn't kept. */
  readonly downloadKind?: string;
  readonly formDataEntries?: readonly FormDataEntry[];
}

/** One part of a multipart form. */
export interface FormDataEntry {
  readonly key: string;
  /** The text of a plain field, or the file name of a part that is given by its bytes. */
  readonly value: string;
  readonly isFile?: boolean;
  readonly filePath?: string;
  readonly fileBytes?: readonly number[];
  readonly contentType?: string;
}

export interface ApiCallResponse {
  /** 0 when no HTTP answer was used. */
  readonly status: number;
  /** Who failed, where the application answers itself because no service has. */
  readonly failure?: RequestFailureCode;
  /** Names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
  readonly ok: boolean;
}

export interface ApiJobProgress {
  readonly requestId?: string;
  readonly progress?: number;
  /** Why nobody can tell for now how the job goes. It is asked for again, maybe for minutes. */
  readonly failure?: RequestFailureCode;
}
