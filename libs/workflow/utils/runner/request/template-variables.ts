import type { ParameterValues, WorkflowVariables } from '@orvend/core-utils';

/** "{{Name}}"; without braces inside, so that no text is searched twice. */
const TOKEN = /\{\{([^{}]+)\}\}/;
export const ALL_TOKENS = new RegExp(TOKEN, 'g');

/** Fills in one data row. A token without a column stays as it was typed; text that a value brings in isn't searched. */
export function resolveTemplate(value: string, variables: WorkflowVariables): string {
  return value.replace(ALL_TOKENS, (token, key: string) => {
    const column = key.trim();
    return Object.hasOwn(variables, column) ? (variables[column] ?? token) : token;
  });
}

export function hasUnresolved(value: string): boolean {
  return TOKEN.test(value);
}

export function resolveAllParams(values: ParameterValues, variables: WorkflowVariables): ParameterValues {
  if (Object.keys(variables).length === 0) return values;
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, resolveTemplate(value, variables)]));
}
