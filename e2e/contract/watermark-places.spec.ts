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
import { buildParamsJson } from '../../libs/workflow/utils/runner/request';
import { readWork } from '../../platform/cloud/documents/operations';
import { watermark } from '../../platform/cloud/documents/pdf-operations.js';
import { fixture, pictures } from '../../platform/paxlin/fixtures/judges';
import type { Picture } from '../../platform/paxlin/fixtures/judges';

const block = getBlockById('watermark-pdf');
const folder = mkdtempSync(join(tmpdir(), 'places-'));
const [source, image] = [join(folder, 'a.pdf'), join(folder, 'logo.png')];
let library: SdkContext;

beforeAll(async () => {
  await import('../../platform/paxlin/build.mjs');
  const built = (name: string) => fileURLToPath(new URL(`../../platform/paxlin/dist/${name}`, import.meta.url));
  library = await bootSdk({ wasmPath: built('paxlin_engine.wasm'), sdkModulePath: built('paxlin.es.js') });
  const page = (width: number, height: number) => `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${width} ${height}]>>`;
  // Two pages, in A4 and Letter.
  writeFileSync(
    source,
    `%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>endobj\n3 0 obj${page(595, 842)}endobj\n4 0 obj${page(612, 792)}endobj\ntrailer<</Root 1 0 R>>`,
  );
  writeFileSync(image, fixture('logo.png'));
});
afterAll(() => rmSync(folder, { recursive: true }));

/** The position of the dark pixels on the page, with the name that the settings window uses. */
function placeOf({ width, height, at }: Picture): string {
  let [left, top, right, bottom] = [width, height, 0, 0];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      if (Math.min(...at(x, y)) > 200) continue;
      [left, top, right, bottom] = [Math.min(left, x), Math.min(top, y), Math.max(right, x), Math.max(bottom, y)];
    }
  }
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

    const local = executeOp(
      library,
      buildLocalOpRequest(step, parameterValues, [source], results, 'r'),
      () => undefined,
    );
    const params: unknown = JSON.parse(buildParamsJson(step, []).json);
    const files = [source, image].map((path) => ({ path, name: path, size: 1 }));
    const work = readWork('transformations', { method: 'watermark', params, several: true, files });
    if (!('operation' in work) || work.operation.method !== 'watermark') throw new Error('Another operation');
    const picture = { name: 'logo.png', bytes: readFileSync(image) };
    const remote = await watermark(readFileSync(source), picture, work.operation.params);

    const stamped = [readFileSync(local.outputs[0]?.path ?? ''), remote].flatMap((pdf) => pictures(pdf));
    expect(stamped.map(placeOf)).toEqual([position, position, position, position]);
  },
);
