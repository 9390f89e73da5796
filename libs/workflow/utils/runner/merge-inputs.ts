import { extensionOf, naturalSortCompare } from '@orvend/core-utils';
import type { InputFile } from './file-access';
import type { FileTracker } from './file-tracker';
import { getFileName, getFileNameWithoutExtension } from './paths';
import type { Run } from './run';

export interface MergeInput extends InputFile {
  readonly file: FileTracker;
}

/** The document under its source's name, with the extension that the steps before the merge gave it. */
export async function asMergeInput(run: Run, file: FileTracker): Promise<MergeInput> {
  const extension = extensionOf(getFileName(file.currentPath)) || extensionOf(file.fileName);
  return { ...(await run.files.asInput(file.currentPath, `${file.originalName}${extension}`)), file };
}

/**
 * "asc", "desc" or "natural". Extensions only decide between equal names, or "Book (2).pdf" would stand before "Book.pdf".
 * What is equal then keeps the order of the documents.
 */
export function sortMergeInputs<Input extends { readonly name: string }>(
  inputs: readonly Input[],
  order: string | undefined,
): Input[] {
  const compare = order === 'natural' ? naturalSortCompare : alphabetically();
  const direction = order === 'desc' ? -1 : 1;
  return inputs
    .map((input) => ({ input, name: getFileNameWithoutExtension(input.name), extension: extensionOf(input.name) }))
    .sort((a, b) => direction * (compare(a.name, b.name) || compare(a.extension, b.extension)))
    .map(({ input }) => input);
}

function alphabetically(): (a: string, b: string) => number {
  // Created when it is needed: the first collator takes long enough to hold up the start of the page.
  const alphabet = new Intl.Collator('en');
  return (a, b) => alphabet.compare(a.toLowerCase(), b.toLowerCase());
}
