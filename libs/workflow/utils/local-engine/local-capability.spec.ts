/*
 * Holds the capability check and the request builder to the same verdict: a step may run locally
 * when a request can be built for it, and a refusal has the same wording in both. The two tables
 * of the first suite, accepted and refused values, go through `paramsOrRefusal`, which asks both
 * functions and compares them. The later suites cover what lies outside that comparison: file
 * sizes, image types, methods that need the cloud, and the request as a whole.
 */
import type { BlockMethod, ParameterValues } from '@orvend/core-utils';
import { describe, expect, it } from 'vitest';
import {
  canRunLocally,
  getCloudOnlyReasonForMethod,
  hasNoCloudFallback,
  LOCAL_MAX_FILE_BYTES,
} from './local-capability';
import { buildLocalOpRequest } from './local-request';
import type { RoutedStep } from './step-method';

const step = (method: BlockMethod) => ({ block: { method } });
/**
 * The spaces and the capitals are deliberate: the path has to be trimmed, and the extension
 * recognised in whatever case.
 */
const IMAGE = { secondFilePath: ' /logo.PNG ' };
/**
 * The first number has to be below the third: 210 to 290 passes, while the same box with the two
 * swapped is refused further down.
 */
const BOX = { ...IMAGE, boundingBox: '210,10,290,60' };

/** The parameters of the request, or the sentence that refuses it; the check must say the same. */
function paramsOrRefusal(method: BlockMethod, values: ParameterValues): unknown {
  // 1000 bytes are far below the limits, so the size can't be the reason for a refusal.
  const capability = canRunLocally(step(method), values, 1000);
  let built: unknown;
  try {
    built = buildLocalOpRequest(step(method), values, ['/in/a.pdf'], '/out', 'r1').params;
  } catch (error) {
    // A refusal is returned as text and parameters as an object, which is how the comparison below
    // tells them apart.
    built = (error as Error).message;
  }
  // Stands before the return, so the rows of both tables check the agreement without asking for
  // it.
  expect(capability).toEqual(typeof built === 'string' ? { local: false, reason: built } : { local: true });
  return built;
}

describe('a step that runs locally', () => {
  // Missing values fall back to defaults: rotate turns page 0 by 90 degrees, and split makes the
  // groups [0, 1] and [2, 3]. Lists tolerate spaces, a trailing comma and an empty group, so " 0 ,
  // 1 || 2 " gives [[0, 1], [2]]. A watermark's opacity of "1.0" and placement "above_existing"
  // are left out of the request, whereas a password keeps its spaces.
  it.each<[BlockMethod, ParameterValues, unknown]>([
    ['rotate', {}, { pageIndex: 0, amount: 90 }],
    ['rotate', { page_index: '-1', amount: '270' }, { pageIndex: -1, amount: 270 }],
    ['delete', {}, { pageIndices: [0] }],
    ['delete', { pageIndices: '0, 2 , 5,' }, { pageIndices: [0, 2, 5] }],
    [
      'split',
      {},
      {
        groups: [
          [0, 1],
          [2, 3],
        ],
      },
    ],
    ['split', { pageIndices: ' 0 , 1 || 2 ' }, { groups: [[0, 1], [2]] }],
    ['merge', { mergeOrder: 'natural' }, {}],
    ['flatten', {}, {}],
    [
      'watermark',
      { ...BOX, opacity: '1.0', contentDepth: 'above_existing', pageIndices: '' },
      { boundingBox: [210, 10, 290, 60] },
    ],
    ['watermark', { ...IMAGE, boundingBox: ' ', centerOnPage: 'true' }, { centerOnPage: true }],
    [
      'watermark',
      {
        ...BOX,
        opacity: '0.5',
        contentDepth: 'below_existing',
        pageIndices: '0, 4',
        rotation: '45',
        centerOnPage: 'true',
        fitToPageWidth: 'true',
      },
      {
        boundingBox: [210, 10, 290, 60],
        opacity: 0.5,
        contentDepth: 'below_existing',
        pageIndices: [0, 4],
        rotation: 45,
        centerOnPage: true,
        fitToPageWidth: true,
      },
    ],
    ['protect', { userPassword: ' u ', permissions: '' }, { userPassword: ' u ' }],
    [
      'protect',
      { ownerPassword: 'o', permissions: 'print, copy' },
      { ownerPassword: 'o', permissions: ['print', 'copy'] },
    ],
    ['unprotect', { password: 'secret' }, { password: 'secret' }],
  ])('%s with %j asks for %j', (method, values, params) => {
    expect(paramsOrRefusal(method, values)).toEqual(params);
  });

  // An empty value isn't a missing one: rotate without `page_index` takes page 0, but with "" it
  // is refused. Split skips an empty group, yet refuses "|", where no group is left, and a group
  // that is just a comma. "True" doesn't switch centring on, so the box is still required.
  it.each<[BlockMethod, ParameterValues, string]>([
    ['rotate', { page_index: '-2' }, '(got "-2")'],
    ['rotate', { page_index: '' }, '(got "")'],
    ['rotate', { page_index: '1.0' }, '(got "1.0")'],
    ['rotate', { amount: '45' }, 'Rotate amount must be 90, 180 or 270 degrees (got "45")'],
    ['delete', { pageIndices: '' }, 'Delete page indices are malformed or empty (got "")'],
    ['delete', { pageIndices: '0,two' }, 'malformed or empty'],
    ['delete', { pageIndices: '-1' }, 'malformed or empty'],
    ['split', { pageIndices: '|' }, 'Split page groups are malformed or empty (got "|")'],
    ['split', { pageIndices: '0,1|,' }, 'malformed or empty'],
    ['watermark', { ...IMAGE }, 'Watermark requires a bounding box (or centerOnPage/fitToPageWidth)'],
    ['watermark', { ...IMAGE, centerOnPage: 'True' }, 'Watermark requires a bounding box'],
    ['watermark', { ...IMAGE, boundingBox: '290,10,210,60' }, 'got "290,10,210,60")'],
    ['watermark', { ...IMAGE, boundingBox: '210,10,290' }, 'bounding box is malformed'],
    ['watermark', { ...BOX, opacity: '1.5' }, 'Watermark opacity must be a number between 0 and 1 (got "1.5")'],
    ['watermark', { ...BOX, contentDepth: 'sideways' }, 'Watermark placement "sideways" is not supported'],
    ['watermark', { ...BOX, pageIndices: '0,x' }, 'Watermark page indices are malformed (got "0,x")'],
    ['watermark', { ...BOX, rotation: 'lots' }, 'Watermark rotation must be a number (got "lots")'],
    ['protect', { permissions: 'print' }, 'Protect requires a user password or an owner password'],
    // What a new Protect step holds once a person has typed the password to open.
    [
      'protect',
      { permissions: 'print', userPassword: 'u' },
      'SDK limitation: writing permissions locally requires an owner password',
    ],
    ['protect', { permissions: 'print,teleport', ownerPassword: 'o' }, 'Unknown permission "teleport"'],
    ['unprotect', { password: '' }, 'Unprotect requires a password'],
  ])('%s with %j is refused: %s', (method, values, reason) => {
    // A part of the sentence is enough here; that both functions give the whole of it alike is
    // checked in the helper.
    expect(paramsOrRefusal(method, values)).toContain(reason);
  });
});

describe('local capability', () => {
  // Both limits are inclusive: 150 MB and 100 MB together make exactly 250 MB and pass, and one
  // byte more is refused. An unknown size is reported ahead of one that is too large, as the row
  // with NaN shows.
  it.each<[number | number[], string | undefined]>([
    [LOCAL_MAX_FILE_BYTES, undefined],
    [LOCAL_MAX_FILE_BYTES + 1, 'Input file too large for local execution (max 150 MB per file)'],
    [[LOCAL_MAX_FILE_BYTES, 100 * 1024 * 1024], undefined],
    [[1, LOCAL_MAX_FILE_BYTES, 100 * 1024 * 1024], 'Combined input size too large for local execution (max 250 MB)'],
    [[NaN, LOCAL_MAX_FILE_BYTES + 1], 'Input file size is unknown'],
    [-1, 'Input file size is unknown'],
  ])('of files of %j bytes', (sizes, reason) => {
    expect(canRunLocally(step('merge'), {}, sizes)).toEqual(reason ? { local: false, reason } : { local: true });
  });

  it('is refused for an image that the engine cannot read', () => {
    // The path comes after the spread, so it replaces the usable image that `BOX` brings along.
    const check = (secondFilePath: string) => canRunLocally(step('watermark'), { ...BOX, secondFilePath }, [1, 1]);
    expect(check(' ')).toEqual({ local: false, reason: 'Watermark requires an image file' });
    expect(check('a.webp')).toEqual({ local: false, reason: 'Watermark image type .webp is not supported locally' });
    expect(check('a.bmp')).toEqual({ local: true });
  });

  it('is refused for what only the cloud can do', () => {
    // The unknown size shows the order of the checks: the method is judged first, or the reason
    // would be about the size.
    expect(canRunLocally(step('ocr'), {}, NaN)).toEqual({
      local: false,
      reason: 'OCR requires the cloud text-recognition engine',
    });
    expect(getCloudOnlyReasonForMethod('Teleport')).toBe('No local implementation for "teleport"');
    expect(getCloudOnlyReasonForMethod()).toBe('No local implementation for "(missing method)"');
  });

  it('is the only way for a .bmp watermark', () => {
    // Capitals and the trailing space must not hide the extension. The merge step below has the
    // same kind of path and still isn't affected, because only a watermark's image counts.
    expect(hasNoCloudFallback(step('watermark'), { secondFilePath: '/a/LOGO.BMP ' })).toBe(true);
    expect(hasNoCloudFallback(step('watermark'), IMAGE)).toBe(false);
    expect(hasNoCloudFallback(step('merge'), { secondFilePath: 'a.bmp' })).toBe(false);
  });
});

describe('buildLocalOpRequest', () => {
  it('hands the watermark’s image over as the last input', () => {
    // One path goes in and two come out, the image's trimmed. It travels as an input only and
    // doesn't appear among the parameters.
    expect(buildLocalOpRequest(step('watermark'), BOX, ['/in/a.pdf'], '/out', 'r1')).toEqual({
      requestId: 'r1',
      op: 'watermark',
      inputPaths: ['/in/a.pdf', '/logo.PNG'],
      outputDir: '/out',
      params: { boundingBox: [210, 10, 290, 60] },
    });
  });

  it('refuses what it cannot translate', () => {
    // Returns a function, since `toThrow` has to make the call itself to catch the error. The
    // values are empty, so the watermark lacks its box too, but the missing image is reported
    // first.
    const build = (routed: RoutedStep) => () => buildLocalOpRequest(routed, {}, ['/a'], '/out', 'r');
    expect(build(step('watermark'))).toThrow('Watermark requires an image file (secondFilePath)');
    expect(build(step('ocr'))).toThrow('No local translation for method: ocr');
    expect(build({})).toThrow('No local translation for method: (missing)');
  });
});
