/*
 * Stamps a logo onto one PDF of differently sized, turned and shifted pages, once through the
 * local engine and once through the cloud service's code, and checks where it shows. Setup boots
 * the engine once and writes the PDF and the logo into a temporary folder that all cases share.
 * Each case works out the placements once, hands the same ones to both routes, then renders both
 * results and reads the position back from the dark pixels.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { getBlockById } from '@orvend/core-utils';
import type { WatermarkPosition } from '@orvend/workflow-utils';
import {
  WATERMARK_POSITIONS,
  WATERMARK_SIZES,
  buildLocalOpRequest,
  watermarkBoundingBox,
} from '@orvend/workflow-utils';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { bootSdk } from '../../host/local-engine/boot-sdk';
import { executeOp } from '../../host/local-engine/operations/execute-op';
import type { SdkContext } from '../../host/local-engine/paxlin';
import { withStamps } from '../../libs/workflow/utils/local-engine/local-request';
import { valuesForPages } from '../../libs/workflow/utils/runner/pages';
import { buildParamsJson } from '../../libs/workflow/utils/runner/request';
import { readWork } from '../../platform/cloud/documents/service/operations';
import { watermark } from '../../platform/cloud/documents/pdf-operations.js';
import { fixture, pictures } from '../../platform/paxlin/fixtures/judges';
import type { Picture } from '../../platform/paxlin/fixtures/judges';
import { readShownSizes } from '../../platform/paxlin/src/page-sizes';

/** The pages of one document: what a folder of papers from everywhere holds. */
const PAGES = [
  ...['[0 0 595 842]', '[0 0 612 792]', '[0 0 842 595]', '[0 0 842 1191]', '[0 0 420 595]', '[0 0 200 100]'],
  ...['[0 0 595 842]/Rotate 90', '[0 0 842 595]/Rotate 270', '[0 0 595 842]/Rotate 180'],
  ...['[-300 100 542 695]', '[0 0 1200 900]/CropBox[300 200 900 600]'],
];

const block = getBlockById('watermark-pdf');
const folder = mkdtempSync(join(tmpdir(), 'places-'));
const source = join(folder, 'a.pdf');
const image = join(folder, 'logo.png');
let library: SdkContext;

beforeAll(async () => {
  // The engine comes from its `dist` folder, so it has to be built before this runs.
  const built = (name: string) => fileURLToPath(new URL(`../../platform/paxlin/dist/${name}`, import.meta.url));
  library = await bootSdk({ wasmPath: built('paxlin_engine.wasm'), sdkModulePath: built('paxlin.es.js') });
  // Objects 1 and 2 are the catalog and the page tree, so page `i` is object `i + 3`: the first is
  // `3 0 R`.
  const kids = PAGES.map((_, i) => `${i + 3} 0 R`).join(' ');
  // An entry of `PAGES` lands right behind `/MediaBox`, which is why it can carry `/Rotate` or
  // `/CropBox` after its own box.
  const pages = PAGES.map((boxes, i) => `${i + 3} 0 obj<</Type/Page/Parent 2 0 R/MediaBox${boxes}>>endobj\n`).join('');
  writeFileSync(
    source,
    `%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Count ${PAGES.length}/Kids[${kids}]>>endobj\n${pages}trailer<</Root 1 0 R>>`,
  );
  writeFileSync(image, fixture('logo.png'));
});
afterAll(() => rmSync(folder, { recursive: true }));

/** The position of the dark pixels on the page, with the name that the settings window uses. */
function placeOf({ width, height, at }: Picture): string {
  // The edges start inside out, so the first dark pixel sets all four.
  let left = width;
  let top = height;
  let right = 0;
  let bottom = 0;
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // One channel of 200 or less is enough to count, so strong colours count as dark too.
      if (Math.min(...at(x, y)) > 200) continue;
      [left, top, right, bottom] = [Math.min(left, x), Math.min(top, y), Math.max(right, x), Math.max(bottom, y)];
    }
  }
  // Takes the third that holds the middle of the mark: `(top + bottom) / 2 / height * 3`. With
  // height 900, top 700 and bottom 800 that is 2.5, so index 2, "bottom". As `bottom` stays below
  // `height`, the index never reaches 3.
  const row = ['top', 'middle', 'bottom'][Math.floor((1.5 * (top + bottom)) / height)];
  const column = ['left', 'center', 'right'][Math.floor((1.5 * (left + right)) / width)];
  return row === 'middle' && column === 'center' ? 'center' : `${row}-${column}`;
}

it.each(WATERMARK_POSITIONS.map(({ value }, i): [WatermarkPosition, number] => [value, i]))(
  'a watermark that the settings window shows at %s stands there, whoever stamps it',
  async (position, i) => {
    // Combines the positions with the sizes so that each size occurs in each row and column.
    const size = WATERMARK_SIZES[(i + Math.floor(i / 3)) % 3]?.value ?? 'small';
    const parameterValues = { secondFilePath: image, boundingBox: watermarkBoundingBox(position, size) };
    const step = { id: 's', block, parameterValues };
    const results = mkdtempSync(join(folder, 'results-'));

    const places = valuesForPages(parameterValues, readShownSizes(readFileSync(source)));
    const request = buildLocalOpRequest(step, parameterValues, [source], results, 'r');
    const local = executeOp(library, withStamps(request, places), () => undefined);
    let remote: Uint8Array = readFileSync(source);
    // Each round stamps the result of the one before. Starting from the source again would keep
    // only the last stamp.
    for (const values of places) {
      const params: unknown = JSON.parse(buildParamsJson({ ...step, parameterValues: values }, []).json);
      const files = [source, image].map((path) => ({ path, name: path, size: 1 }));
      const work = readWork('transformations', { method: 'watermark', params, several: true, files });
      // Also narrows the type, so that `params` below are those of a watermark.
      if (!('operation' in work) || work.operation.method !== 'watermark') throw new Error('Another operation');
      remote = await watermark(remote, { name: 'logo.png', bytes: readFileSync(image) }, work.operation.params);
    }

    // One entry per page, so a lost or added page fails the comparison as well.
    const everywhere = PAGES.map(() => position);
    const stamped = pictures(readFileSync(local.outputs[0]?.path ?? ''));
    expect(stamped.map(placeOf)).toEqual(everywhere);
    expect(pictures(remote).map(placeOf)).toEqual(everywhere);
  },
);
