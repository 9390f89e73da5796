import { extensionOf, naturalSortCompare } from '@orvend/core-utils';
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
  const compare = order === 'natural' ? naturalSortCompare : alphabetically();
  const direction = order === 'desc' ? -1 : 1;
  return inputs
    .map((input) => ({ input, ...readName(input.name) }))
    .sort((a, b) => direction * (compare(a.name, b.name) || compare(a.extension, b.extension)) || a.copy - b.copy)
    .map(({ input }) => input);
}

/**
 * The numbers that results get are read apart from their names: "Book (2).pdf" was made after "Book.pdf" and stands
 * behind it in every order, and "Book_part10.pdf" stands behind "Book_part9.pdf".
 */
function readName(fileName: string) {
  const {
    name = '',
    copy = '1',
    extension = '',
  } = /^(?<name>.*?)(?: \((?<copy>\d+)\))?(?<extension>\.[^.]*)?$/s.exec(fileName)?.groups ?? {};
  return {
    name: name.replace(/(?<=_part)\d+$/, (part) => part.padStart(MOST_DIGITS, '0')),
    copy: Number(copy),
    extension,
  };
}

const MOST_DIGITS = 9;

function alphabetically(): (a: string, b: string) => number {
  // Created when it is needed: the first collator takes long enough to hold up the start of the page.
  const alphabet = new Intl.Collator('en');
  return (a, b) => alphabet.compare(a.toLowerCase(), b.toLowerCase());
}
