import type { ApiBlock, ApiParameter } from '@orvend/core-utils';
import { ParameterType } from '@orvend/core-utils';
import * as z from 'zod';
import { isRecord } from './tool-input';

const Scalar = z.union([z.string(), z.number(), z.boolean()]).transform(String);
/** Other values, such as null, are refused: converted to text, a file might be locked with the password "null". */
const Value = z.union([Scalar, z.array(Scalar).transform((values) => values.join(','))]);

/** Writes the values that a block's settings accept into `target`, up to the first that is wrong, and says why it is. */
export function applyParameters(
  { id, parameters }: ApiBlock,
  requested: unknown,
  target: Record<string, string>,
): string | undefined {
  const values = requested ?? {};
  // Some services write them as JSON once more; left out, they would seem to be set.
  if (!isRecord(values)) return '"parameters" has to be an object with a value for each parameter.';
  for (const [name, value] of Object.entries(values)) {
    const parameter = parameters.find((known) => known.name === name);
    if (!parameter) {
      const names = parameters.map((known) => known.name).join(', ') || '(none)';
      return `Block "${id}" has no parameter "${name}". Valid parameters: ${names}.`;
    }
    const text = Value.safeParse(value).data;
    if (text === undefined) return `Parameter "${name}" expects a text.`;
    const error = errorOf(parameter, text);
    if (error) return error;
    target[name] = text;
  }
  return undefined;
}

function errorOf({ name, type, options }: ApiParameter, text: string): string | undefined {
  if (type === ParameterType.DROPDOWN && options && !options.includes(text)) {
    return `Invalid value "${text}" for parameter "${name}". Allowed values: ${options.join(', ')}.`;
  }
  if (type === ParameterType.INTEGER && !/^(-?\d+)?$/.test(text.trim())) {
    return `Parameter "${name}" expects an integer, got "${text}".`;
  }
  return undefined;
}
