/** A request to the cloud. The main process sends it and adds the access token. */
export interface ApiCallRequest {
  readonly url: string;
  readonly method: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string;
  /** Sends `formDataEntries` as a multipart form in place of `body`. */
  readonly isFormData?: boolean;
  /** Sends no access token, and allows any public host, not only that of the API. */
  readonly skipAuth?: boolean;
  /** Returns the body as Base64, whatever its content type. */
  readonly expectBinary?: boolean;
  /** The time limit for each HTTP request. */
  readonly timeoutMs?: number;
  /** Identifies a job that continues on the server, to report its progress and to cancel it. */
  readonly requestId?: string;
  /** Saves a successful answer to this new file, and returns an empty body. */
  readonly downloadToFilePath?: string;
  /** The expected file extension. An answer of another type counts as failed and isn't saved. */
  readonly downloadKind?: string;
  readonly formDataEntries?: readonly FormDataEntry[];
}

/** One part of a multipart form. */
export interface FormDataEntry {
  readonly key: string;
  /** The text of a field, or the file name for `fileBytes`. */
  readonly value: string;
  readonly isFile?: boolean;
  readonly filePath?: string;
  readonly fileBytes?: readonly number[];
  readonly contentType?: string;
}

export interface ApiCallResponse {
  /** 0 if there was no HTTP answer. */
  readonly status: number;
  /** Names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
  readonly ok: boolean;
}

export interface ApiJobProgress {
  readonly requestId?: string;
  readonly progress: number;
}
