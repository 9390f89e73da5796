import type { ApiCallRequest, ApiCallResponse, FormDataEntry } from '@orvend/bridge-contract';
import { MAX_UPLOAD_BYTES, StepFailureKind } from '@orvend/core-utils';
import * as z from 'zod';
import { methodOf } from '../local-engine/step-method';
import { isRateLimited, StepFailureError } from './failures';
import { refusalOf } from './failures/refusal';
import type { InputFile } from './file-access';
import { buildEndpointUrl, buildMethodName, getFileMimeType } from './request';
import type { Run, RunStep } from './run';

export interface StepCall {
  /** In the order that the operation needs. */
  readonly inputs: readonly InputFile[];
  /** JSON text, or "". */
  readonly params: string;
  readonly onProgress: (progress: number) => void;
}

/** Sends one step to the cloud and answers what it has to say about the result. */
export async function sendStep(run: Run, step: RunStep, call: StepCall): Promise<unknown> {
  refuseLargeFiles(call.inputs);
  await run.results.expectRoom();
  const request: ApiCallRequest = {
    url: buildEndpointUrl(run.request.baseUrl, step.block),
    method: 'POST',
    headers: { Authorization: `Bearer ${run.request.accessToken}` },
    isFormData: true,
    formDataEntries: formOf(step, call),
  };
  const { apiCall, apiCallAsync } = run.host;
  const answer = await run.outages.send(() =>
    step.block.preferAsync && apiCallAsync
      ? apiCallAsync({ ...request, requestId: run.newRequestId('async') }, call.onProgress)
      : apiCall(request),
  );
  if (!hasResult(answer)) throw await failureOf(run, step, call, answer);

  const document = readJson(answer.body);
  const result = RESULT.safeParse(document).data?.result;
  // A failure with a success status would be saved as the data that was asked for.
  if (!result && (PROBLEM.safeParse(document).success || isRateLimited(answer))) {
    throw await failureOf(run, step, call, answer);
  }
  return result ?? document;
}

/** The parser's own message would quote the answer, and with it a document. */
function readJson(body: string): unknown {
  try {
    return JSON.parse(body);
  } catch {
    throw new Error('The API response is not valid JSON.');
  }
}

function failureOf(run: Run, step: RunStep, { inputs }: StepCall, answer: ApiCallResponse) {
  const paths = inputs.map(({ path }) => path);
  const password = methodOf(step) === 'unprotect' ? (step.parameterValues['password'] ?? '') : undefined;
  return refusalOf(run, { paths, password }, answer);
}

const MEMBERS = z.record(z.string(), z.unknown());
const RESULT = z.object({ result: z.union([MEMBERS, z.array(z.unknown())]) });
const PROBLEM = z.object({ error: MEMBERS });

/** "Accepted" and "no content" are successes that bring nothing. */
export const hasResult = ({ ok, status }: ApiCallResponse) => ok && status !== 202 && status !== 204;

function formOf(step: RunStep, { inputs, params }: StepCall): FormDataEntry[] {
  // These get a single file as a list, too.
  const takesSeveral = step.block.requiresSecondFile || methodOf(step) === 'merge';
  return [
    { key: 'method', value: buildMethodName(step) },
    ...(params ? [{ key: 'params', value: params }] : []),
    ...inputs.map(({ path, name }, i) => ({
      key: takesSeveral ? `files[${i}]` : 'file',
      value: name,
      isFile: true,
      filePath: path,
      contentType: getFileMimeType(path),
    })),
  ];
}

/** Checked here for the sake of the reason: the main process would refuse large files with a sentence only. */
function refuseLargeFiles(inputs: readonly InputFile[]): void {
  const large = inputs.find(({ size }) => size > MAX_UPLOAD_BYTES);
  if (!large) return;
  const [size, limit] = [large.size, MAX_UPLOAD_BYTES].map((bytes) => Math.ceil(bytes / (1024 * 1024)));
  const sentence = `“${large.name}” is ${size} MB — too large to upload (the limit is ${limit} MB).`;
  throw new StepFailureError(StepFailureKind.INPUT_UNUSABLE, sentence, 'file-too-large');
}
