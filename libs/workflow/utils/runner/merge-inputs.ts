import { naturalSortCompare } from '@orvend/core-utils';
import { extensionOf } from '../validation/format-compatibility';
import type { InputFile } from './file-access';
import type { FileTracker } from './file-tracker';
import { getFileName } from './paths';
import type { Run } from './run';

export interface MergeInput extends InputFile {
  readonly file: FileTracker;
}

/** The document under its source's name, with the extension that the steps before the merge gave it. */
export async function asMergeInput(run: Run, file: FileTracker): Promise<MergeInput> {
  const extension = extensionOf(getFileName(file.currentPath)) || extensionOf(file.fileName);
  return { ...(await run.files.asInput(file.currentPath, `${file.originalName}${extension}`)), file };
}

/** "asc", "desc" or "natural"; equal names keep the order of the documents. */
export function sortMergeInputs<Input extends { readonly name: string }>(
  inputs: readonly Input[],
  order: string | undefined,
): Input[] {
  // Created when it is needed: the first collator takes long enough to hold up the start of the page.
  const alphabet = new Intl.Collator('en');
  const compareNames = (a: string, b: string) => alphabet.compare(a.toLowerCase(), b.toLowerCase());
  if (order === 'desc') return inputs.toSorted((a, b) => compareNames(b.name, a.name));
  const compare = order === 'natural' ? naturalSortCompare : compareNames;
  return inputs.toSorted((a, b) => compare(a.name, b.name));
}
