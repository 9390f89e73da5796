import type { SdkDocument } from '../paxlin';
import { readInputBytes, withDocument, writeDocument } from './documents';
import { unsupported } from './executor';
import type { Executor } from './executor';
import { resolveOutputPath } from './outputs';
import { ProgressReporter } from './progress-reporter';

const EVERYTHING = {
  addRotation: true,
  copyLinks: true,
  copyAnnotations: true,
  copyWidgets: true,
  joinDuplicateWidgets: true,
};

/** Joins the inputs in their order. A single input is accepted, since a folder may hold just one document. */
export const executeMerge: Executor<'merge'> = ({ sdk }, request, onProgress) => {
  const [first, ...others] = inBatches(request.inputPaths);
  if (first === undefined) throw unsupported('merge requires at least one input file');
  const outputPath = resolveOutputPath(request, 'merged.pdf');
  const progress = new ProgressReporter(request.requestId, request.inputPaths.length, onProgress);
  let done = 0;
  const withInput = <Result>(path: string, action: (document: SdkDocument) => Result): Result =>
    withDocument(sdk.openDocument(readInputBytes(path)), action);
  const withBatch = <Result>([head, ...rest]: Batch, action: (joined: SdkDocument) => Result): Result =>
    withInput(head, (joined) => {
      progress.report(++done);
      for (const path of rest) {
        withInput(path, (source) => joined.insertEntirePdf(source, EVERYTHING));
        progress.report(++done);
      }
      return action(joined);
    });

  const output = withBatch(first, (target) => {
    for (const batch of others) withBatch(batch, (part) => target.insertEntirePdf(part, EVERYTHING));
    return writeDocument(target, outputPath);
  });
  return [output];
};

type Batch = [string, ...string[]];

const MIN_BATCH = 50;

/**
 * Each insertion takes longer the more bookmarks, form fields and headings have come together. Thousands of documents
 * are therefore joined in batches first.
 */
function inBatches(paths: readonly string[]): Batch[] {
  const size = Math.max(MIN_BATCH, Math.ceil(Math.sqrt(paths.length)));
  const batches: Batch[] = [];
  for (let start = 0; start < paths.length; start += size) {
    const [head, ...rest] = paths.slice(start, start + size);
    if (head !== undefined) batches.push([head, ...rest]);
  }
  return batches;
}
