import type { AssistantToolInput } from './tool-result';

// A value of another kind than the one asked for counts as missing, also a number that is written as text.

export function textInput(input: AssistantToolInput, name: string): string | undefined {
  const value = input[name];
  return typeof value === 'string' ? value : undefined;
}

export function integerInput(input: AssistantToolInput, name: string): number | undefined {
  const value = input[name];
  return typeof value === 'number' && Number.isInteger(value) ? value : undefined;
}

/** The values of a step's settings, by name. */
export function parametersInput({ parameters }: AssistantToolInput): readonly [name: string, value: unknown][] {
  return isRecord(parameters) ? Object.entries(parameters) : [];
}

export function isRecord(value: unknown): value is AssistantToolInput {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
