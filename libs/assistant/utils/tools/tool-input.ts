import type { AssistantToolInput } from './tool-result';

// A value of another kind than the one asked for counts as missing, also a number that is written as text.

export function textInput(input: AssistantToolInput, name: string): string | undefined {
  const value = input[name];
  return typeof value === 'string' ? value : undefined;
}

/** A workflow's name. A blank one counts as missing, or the workflow couldn't be found in any list. */
export function nameInput(input: AssistantToolInput): string | undefined {
  return textInput(input, 'name')?.trim() || undefined;
}

export function integerInput(input: AssistantToolInput, name: string): number | undefined {
  const value = input[name];
  return typeof value === 'number' && Number.isInteger(value) ? value : undefined;
}

export function isRecord(value: unknown): value is AssistantToolInput {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
