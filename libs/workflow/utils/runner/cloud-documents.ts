import type { ApiCallRequest } from '@orvend/bridge-contract';
import { fileNameOf, reasonForFailure, StepFailureKind } from '@orvend/core-utils';
import * as z from 'zod';
import { buildSplitParams } from '../local-engine/operation-params';
import { methodOf } from '../local-engine/step-method';
import { hasResult } from './cloud-call';
import { apiFailureMessage, cloudFailureKind, StepFailureError } from './failures';
import type { FileTracker } from './file-tracker';
import type { WorkFiles } from './local-call';
import { parsePageNumbers } from './pages';
import { joinPath } from './paths';
import { getOutputExtension } from './request';
import type { Run, RunStep } from './run';

/** Fetches everything that the cloud made of one document, so that it comes as a whole or not at all. */
export async function downloadDocuments(
  run: Run,
  step: RunStep,
  file: FileTracker,
  payload: unknown,
  folder = run.work.for(file.index, step.index),
): Promise<WorkFiles> {
  const urls = resolveFileUrls(payload, methodOf(step) === 'split' ? severalFiles : resultFiles);
  const asked = await countAsked(run, step, file);
  if (urls.length < asked) {
    const sentence = `The API response names ${urls.length} of the ${asked} files that were asked for.`;
    throw new StepFailureError(StepFailureKind.CLOUD_RESPONSE, sentence);
  }
  refuseSeveral(step, urls.length);
  const extension = getOutputExtension(step);
  const paths: string[] = [];
  for (const [i, url] of urls.entries()) {
    const name = urls.length > 1 ? `part${i + 1}` : file.originalName;
    const path = joinPath(folder, fileNameOf(name, `.${extension}`));
    await downloadFile(run, url, path, extension);
    paths.push(path);
  }
  return { folder, paths };
}

/** The next step takes one file; the others would be lost without a word. */
export function refuseSeveral(step: RunStep, count: number): void {
  if (count <= 1 || step.isFinal || methodOf(step) === 'split') return;
  const sentence = `"${step.block.name}" makes ${count} files of this document, and the next step takes only one.`;
  throw new StepFailureError(StepFailureKind.INPUT_UNUSABLE, sentence);
}

/** How many files the step's settings want of this document. */
export async function countAsked(run: Run, step: RunStep, file: FileTracker): Promise<number> {
  if (methodOf(step) === 'split') return buildSplitParams(step.parameterValues).groups.length;
  if (step.block.id !== 'pdf-to-image') return 1;
  // Nothing, when the pages can't be counted here.
  const { length } = await run.files.pageSizesOf(file.currentPath);
  const { pages = [], empty } = parsePageNumbers(step.parameterValues['pageRange']);
  return empty ? length : pages.filter((page) => page <= length).length;
}

/** The main process writes the file, whole or not at all. */
async function downloadFile(run: Run, url: string, path: string, downloadKind: string): Promise<void> {
  const file = { downloadToFilePath: path, downloadKind };
  const request: ApiCallRequest = { url, method: 'GET', skipAuth: true, expectBinary: true, ...file };
  const answer = await run.outages.fetch(() => run.host.apiCall(request));
  if (hasResult(answer)) return;
  // Without a token, a refusal says nothing of the person: the link has run out.
  const { failure, status } = answer;
  const reason = failure && reasonForFailure({ errnoCode: failure });
  throw new StepFailureError(cloudFailureKind(status), apiFailureMessage('File download failed', answer), reason);
}

const link = z.object({ URL: z.string().min(1) });
const oneFile = z.object({ file: link }).transform(({ file }) => [file.URL]);
const severalFiles = z.object({ files: z.array(link).min(1) }).transform(({ files }) => files.map(({ URL }) => URL));
const resultFiles = z.union([oneFile, severalFiles]);

/** Where the files lie that a step made. One without an address is as bad as none: the document would be incomplete. */
function resolveFileUrls(payload: unknown, files: z.ZodType<string[]>): string[] {
  const urls = files.safeParse(payload).data;
  if (!urls) throw new StepFailureError(StepFailureKind.CLOUD_RESPONSE, 'No file URL found in API response.');
  // The same pages would be saved twice, and others be missing.
  if (new Set(urls).size === urls.length) return urls;
  throw new StepFailureError(StepFailureKind.CLOUD_RESPONSE, 'Two files of the API response have the same URL.');
}
