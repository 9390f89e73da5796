import type { ParameterValues } from '@orvend/core-utils';
import { parsePageIndexCsv } from '../local-engine/parse-values';

/** Whether nothing is filled in under any of these names; white space is nothing. */
export function isBlank(values: ParameterValues, ...names: readonly string[]): boolean {
  return names.every((name) => !values[name]?.trim());
}

/** The first entry of a stored page list, which counts from 0, that a run would refuse to read. */
export function unreadablePage(list: string): string | undefined {
  return list
    .split(',')
    .find((page) => parsePageIndexCsv(page) === undefined)
    ?.trim();
}

/** What Set PDF properties can fill in, in the order of its settings. */
export const PDF_PROPERTIES = ['title', 'author', 'subject', 'keywords'] as const;
