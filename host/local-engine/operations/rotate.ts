/*
 * Turns one page or all pages clockwise and saves the result as a new file. Amount and index are
 * checked before the document is opened; whether the page exists can only be checked afterwards.
 */
import { allPages, readInputBytes, toSdkPages, withDocument, writeDocument } from './documents';
import { requireSingleInput, toNumber, unsupported } from './executor';
import type { Executor } from './executor';
import { resolveOutputPath } from './outputs';
import { ProgressReporter } from './progress-reporter';

const VALID_ROTATE_AMOUNTS = [90, 180, 270];

export const executeRotate: Executor<'rotate'> = ({ sdk }, request, onProgress) => {
  const input = requireSingleInput(request);
  const amount = toNumber(request.params.amount);
  if (!VALID_ROTATE_AMOUNTS.includes(amount)) {
    throw unsupported(`rotate amount must be 90, 180 or 270 (got ${String(request.params.amount)})`);
  }
  const pageIndex = toNumber(request.params.pageIndex);
  if (!Number.isInteger(pageIndex) || pageIndex < -1) {
    throw unsupported(`rotate pageIndex must be -1 (all pages) or a 0-based index (got ${pageIndex})`);
  }
  const outputPath = resolveOutputPath(request, input);
  const output = withDocument(sdk.openDocument(readInputBytes(input)), (document) => {
    const pages = pageIndex === -1 ? allPages(document) : toSdkPages([pageIndex], document.getPageCount(), 'rotate');
    const progress = new ProgressReporter(request.requestId, pages.length, onProgress);
    pages.forEach((page, done) => {
      // The library turns by a quarter at a time, so 270 takes three calls. The turns add to the
      // rotation that the page already has.
      for (let turned = 0; turned < amount; turned += 90) document.rotateRight(page);
      progress.report(done + 1);
    });
    // Saving comes after the last progress report, so full progress doesn't yet mean that the file
    // exists.
    return writeDocument(document, outputPath);
  });
  return [output];
};
