/** What became of a tool call. A call that failed has changed nothing. */
export interface AssistantToolResult {
  /** JSON text for the service; of a failure `{"error": sentence}`. */
  readonly content: string;
  readonly isError: boolean;
  /** One line that names what the call did. */
  readonly label: string;
}

/** What the service's model has put into a call: nothing of it is certain. */
export type AssistantToolInput = Readonly<Record<string, unknown>>;

export function succeeded(label: string, content: object): AssistantToolResult {
  return { content: JSON.stringify(content), isError: false, label };
}

export function failed(label: string, error: string): AssistantToolResult {
  return { content: JSON.stringify({ error }), isError: true, label };
}
