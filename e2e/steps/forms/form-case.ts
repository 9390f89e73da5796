import { isDeepStrictEqual } from 'node:util';
import type { ParameterValues } from '@orvend/core-utils';
import { CONVERSION_CASES } from '../../../platform/cloud/documents/testing/conversion-cases';
import { METHOD_CASES } from '../../../platform/cloud/documents/testing/method-cases';
import type { MethodCase, ResultFile } from '../../../platform/cloud/documents/testing/method-cases';
import type { Choice } from './choices';

export interface SavedFile extends ResultFile {
  path: string;
}

/** One way to set a step: what a person does, what is stored of it, and what it does to documents. */
export interface FormCase {
  /** Also of the workflow. */
  name: string;
  /** What a person types to find the step, and the row that they pick then. */
  search: string;
  offer: string;
  choices: readonly Choice[];
  /** By the name of each step that is added. */
  stored: Readonly<Record<string, ParameterValues>>;
  /** By file name. */
  documents: Readonly<Record<string, () => Buffer | Promise<Buffer>>>;
  /** Raises what is wrong with the results, which come in the order of their names. */
  judge: (results: SavedFile[], sources: ReadonlyMap<string, Buffer>) => unknown;
  /** One of those that every test run tries. */
  isQuick?: boolean;
}

type Task = Pick<FormCase, 'documents' | 'judge'>;

/** The document and the judge with which the method itself is tested. */
export function likeMethod(method: MethodCase['method'], params: object = {}): Task {
  const isMeant = (entry: MethodCase) =>
    entry.method === method && entry.judge && isDeepStrictEqual({ ...entry.params, ...params }, { ...entry.params });
  return together([...METHOD_CASES, ...CONVERSION_CASES].filter(isMeant).slice(0, 1));
}

/** The same for documents that become PDFs, by file name. */
export const becomePdf = (...names: readonly string[]): Task =>
  together(CONVERSION_CASES.filter(({ refusal, fileName = '' }) => !refusal && names.includes(fileName)));

function together(entries: readonly MethodCase[]): Task {
  if (entries.length === 0) throw new Error('There is no such case');
  const named = entries.map(({ fileName = 'document.pdf', ...entry }) => ({ fileName, ...entry }));
  return {
    documents: Object.fromEntries(named.map(({ fileName, document }) => [fileName, document])),
    judge: async (results, sources) => {
      for (const { fileName, judge } of named) {
        const stem = fileName.slice(0, fileName.lastIndexOf('.'));
        const own = results.filter(({ name }) => name.startsWith(stem));
        await judge?.(own, sources.get(fileName) ?? Buffer.alloc(0));
      }
    },
  };
}
