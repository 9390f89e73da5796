/** What became of a tool call. A call that failed has changed nothing. */
export interface AssistantToolResult {
  /** JSON text for the service; of a failure `{"error": sentence}`. */
  readonly content: string;
  readonly isError: boolean;
  /** One line that names what the call did. */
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
