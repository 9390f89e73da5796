import { isDeepStrictEqual } from 'node:util';
import type { ParameterValues } from '@orvend/core-utils';
import { CONVERSION_CASES } from '../../../platform/cloud/documents/testing/conversion-cases';
import { METHOD_CASES } from '../../../platform/cloud/documents/testing/method-cases';
import type { MethodCase, ResultFile } from '../../../platform/cloud/documents/testing/method-cases';
import type { Choice } from './choices';

export interface SavedFile extends ResultFile {
  path: string;
}

/** A way to set a step: the actions in its window, the settings that they store, and the effect on documents. */
export interface FormCase {
  /** The name of the case, and of the workflow that is created for it. */
  name: string;
  /** The text with which the step is searched in the library; `offer` is the row that is then picked. */
  search: string;
  offer: string;
  choices: readonly Choice[];
  /** The expected settings, by the name of each step that is added. */
  stored: Readonly<Record<string, ParameterValues>>;
  /** Functions that create the source documents, by file name. */
  documents: Readonly<Record<string, () => Buffer | Promise<Buffer>>>;
  /** Throws if a result is wrong. The results are sorted by name. */
  judge: (results: SavedFile[], sources: ReadonlyMap<string, Buffer>) => unknown;
  /** Whether the case is part of the normal test run, and not only of `steps/forms`. */
  isQuick?: boolean;
}

type Task = Pick<FormCase, 'documents' | 'judge'>;

/** The document and the check of the matching case of the document methods' test. */
export function likeMethod(method: MethodCase['method'], params: object = {}): Task {
  const isMeant = (entry: MethodCase) =>
    entry.method === method && entry.judge && isDeepStrictEqual({ ...entry.params, ...params }, { ...entry.params });
  return together([...METHOD_CASES, ...CONVERSION_CASES].filter(isMeant).slice(0, 1));
}

/** The same for files that are converted to PDFs, by file name. */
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
