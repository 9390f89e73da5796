/** The result of a tool call. A failed call has changed nothing. */
export interface AssistantToolResult {
  /** JSON for the service; for a failed call `{"error": message}`. */
  readonly content: string;
  readonly isError: boolean;
  /** Describes the call to the person in one line. */
  readonly label: string;
}

/** The input of a tool call. It comes from the service's model and is unchecked. */
export type AssistantToolInput = Readonly<Record<string, unknown>>;

export function succeeded(label: string, content: object): AssistantToolResult {
  return { content: JSON.stringify(content), isError: false, label };
}

export function failed(label: string, error: string): AssistantToolResult {
  return { content: JSON.stringify({ error }), isError: true, label };
}
