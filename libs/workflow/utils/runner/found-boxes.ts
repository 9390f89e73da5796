import { StepFailureKind } from '@orvend/core-utils';
import * as z from 'zod';
import { StepFailureError } from './failures';
import type { CapturedBox } from './pages';
import { captureBox, isFractionBox } from './pages';
import type { Run, RunStep } from './run';

const coordinate = z.union([z.number(), z.string().regex(/\d/).transform(Number).pipe(z.number())]);
const box = z.looseObject({ pageIndex: z.int().nonnegative(), boundingBox: z.array(coordinate).min(4) });
/** A search answers for each of its terms; a match over two lines has a box for each. */
const searchResult = z
  .object({ matches: z.array(z.object({ boxes: z.array(box) })) })
  .transform(({ matches }) => matches.flatMap(({ boxes }) => boxes));
const boxes = z.union([z.array(searchResult).transform((found) => found.flat()), z.array(box)]);

/**
 * The regions that a Find step's answer names in the file at `path`. One that can't be read fails the step: left out,
 * it would come back as a document that looks redacted.
 */
export async function readFoundBoxes(run: Run, step: RunStep, path: string, payload: unknown): Promise<CapturedBox[]> {
  const { responseKey, typeKey, typeFilterParam } = step.block.boundingBoxConfig;
  const members = z.looseObject({}).safeParse(payload).data ?? {};
  const answered = responseKey.split('|').find((key) => Array.isArray(members[key]));
  const found = boxes.safeParse(answered === undefined ? undefined : members[answered]).data;
  if (!found) throw unreadable();

  const wanted = (step.parameterValues[typeFilterParam] ?? '').split(',').flatMap((type) => type.trim() || []);
  const chosen = found.filter((one) => {
    if (wanted.length === 0 || !typeKey) return true;
    const type = one[typeKey];
    if (typeof type !== 'string') throw unreadable();
    return wanted.includes(type);
  });
  const pageSizes = chosen.some(({ boundingBox }) => isFractionBox(boundingBox))
    ? await run.files.pageSizesOf(path)
    : [];
  return chosen.map(({ pageIndex, boundingBox }) => captureBox(pageIndex, boundingBox, pageSizes));
}

const unreadable = () =>
  new StepFailureError(
    StepFailureKind.CLOUD_RESPONSE,
    "The answer doesn't say where in the document something was found.",
  );
