import type { ApiBlock, ParameterValues } from '@orvend/core-utils';
import { TOOL_CATALOG } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import { buildEndpointUrl, buildMethodName, buildParamsJson } from '../../libs/workflow/utils/runner/request';
import { loadMethod, isMethod } from '../../platform/cloud/documents/methods/registry';
import { readWork } from '../../platform/cloud/documents/service/operations';

/** Sample values for parameters without a list of options. */
const WRITTEN: Readonly<Record<string, readonly string[]>> = {
  page_index: ['0', '12'],
  pageIndices: ['0', '0, 2, 5'],
  pageRange: ['3', '2-4', '1, 3-5', ' 7 '],
  boundingBox: ['10.5, 20, 110, 70'],
  opacity: ['0', '0.35'],
  texts: ['confidential, Ada Lovelace, 4711'],
  title: ['2026'],
  author: ['Ada'],
  userPassword: ['1234'],
  ownerPassword: ['1234'],
  password: ['1234'],
};
/** Values without which a step can't run. */
const NEEDED: Readonly<Record<string, ParameterValues>> = {
  'delete-pages': { pageIndices: '1' },
  'protect-pdf': { userPassword: 'a' },
  'unprotect-pdf': { password: 'a' },
  'extract-text-bounding-boxes': { texts: 'a' },
  'redact-pdf': { redactions: '0,72,90,40,12' },
};
/** Parameters that only workflows of older versions contain. */
const STORED: Readonly<Record<string, ParameterValues>> = {
  'ocr-pdf': {
    ...{ language: 'de', quality: 'low', isOutputPDFEditable: 'false', compressionLevel: 'medium' },
    ...{ PDFVersion: '1.7', pageIndices: '0,1' },
  },
  'pdf-to-pdfa': { imageQuality: '0.8', copyMetadata: 'false' },
  'watermark-pdf': { boundingBox: '', rotation: '45', centerOnPage: 'true', fitToPageWidth: 'true' },
};

function* valuesOf({ id, parameters }: ApiBlock): Generator<ParameterValues> {
  const usual = Object.fromEntries(parameters.map(({ name, defaultValue }) => [name, defaultValue]));
  const start = { ...usual, ...NEEDED[id] };
  yield start;
  for (const { name, options = WRITTEN[name] ?? [] } of parameters) {
    for (const value of options) yield { ...start, [name]: value };
  }
  if (STORED[id]) yield { ...start, ...STORED[id] };
}

async function refusalOf(block: ApiBlock, parameterValues: ParameterValues): Promise<unknown> {
  const step = { id: 's', block, parameterValues };
  // A merge sends no parameters, since the order of its files is all that it needs.
  const { json } = block.method === 'merge' ? { json: '' } : buildParamsJson(step, []);
  const params: unknown = json === '' ? {} : JSON.parse(json);
  const several = block.requiresSecondFile || block.method === 'merge';
  const files = Array.from({ length: several ? 2 : 1 }, () => ({ path: '', name: 'a.pdf', size: 1 }));
  const path = buildEndpointUrl('', block).slice(1);
  try {
    const work = readWork(path, { method: buildMethodName(step), params, several, files });
    if ('operation' in work) return undefined;
    const { method } = work.call;
    return isMethod(method) ? (await loadMethod(method)).params.safeParse(params).error : `no method “${method}”`;
  } catch (error) {
    return error;
  }
}

describe('the document services take what the application sends for', () => {
  it.each(TOOL_CATALOG.filter(({ family }) => family !== 'data'))('$name', async (block) => {
    for (const values of valuesOf(block))
      expect(await refusalOf(block, values), JSON.stringify(values)).toBeUndefined();
  });
});
