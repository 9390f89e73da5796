/*
 * Turns the text values of a workflow step into typed parameters for the local engine, and decides
 * which method names count as local. A name must pass isLocalOp before it can pick its builder
 * from PARAMS_BUILDERS. The builders read text through the parse functions, which answer undefined
 * for what they can't read, and turn that into an Error. canRunLocally runs a builder just to
 * learn that message, and requestFor runs the same one for the real request, so both accept the
 * same values.
 */
import type { ParameterValues } from '@orvend/core-utils';
import { parseBoundingBox, parseDecimal, parsePageIndexCsv, parseSplitGroups, parseStrictInt } from './parse-values';
import type {
  LocalDeleteParams,
  LocalOpName,
  LocalOpParamsByName,
  LocalPermission,
  LocalProtectParams,
  LocalRotateParams,
  LocalSplitParams,
  LocalUnprotectParams,
  LocalWatermarkParams,
} from './protocol';
import { LOCAL_PERMISSIONS } from './protocol';

// Each builder turns a step's values into the parameters of its operation, or throws with a sentence for the person.
// Only a missing value takes a default, the cloud request's own; a blank one is read as it stands.

export function buildRotateParams(values: ParameterValues): LocalRotateParams {
  const page = values['page_index'] ?? '0';
  const pageIndex = parseStrictInt(page);
  // -1 passes as the mark for all pages, while "-2", "1.5" and a blank text are refused. No upper
  // bound is checked, as the page count isn't known here.
  if (pageIndex === undefined || pageIndex < -1) {
    throw new Error(`Rotate page index must be -1 (all pages) or a 0-based page index (got "${page}")`);
  }
  const degrees = values['amount'] ?? '90';
  const amount = parseStrictInt(degrees);
  if (amount !== 90 && amount !== 180 && amount !== 270) {
    throw new Error(`Rotate amount must be 90, 180 or 270 degrees (got "${degrees}")`);
  }
  return { pageIndex, amount };
}

export function buildDeleteParams(values: ParameterValues): LocalDeleteParams {
  const pages = values['pageIndices'] ?? '0';
  const pageIndices = parsePageIndexCsv(pages);
  // The parser gives undefined for a bad entry but an empty list for "" or ","; the length test
  // refuses both.
  if (!pageIndices?.length) throw new Error(`Delete page indices are malformed or empty (got "${pages}")`);
  return { pageIndices };
}

export function buildSplitParams(values: ParameterValues): LocalSplitParams {
  // The default reads as [[0, 1], [2, 3]], one group for each output file. "0||2" gives [[0],
  // [2]], but "0|,|2" is refused because a group of nothing but commas has no page.
  const pages = values['pageIndices'] ?? '0,1|2,3';
  const groups = parseSplitGroups(pages);
  if (!groups) throw new Error(`Split page groups are malformed or empty (got "${pages}")`);
  return { groups };
}

/** Leaves out every value that equals what the engine takes anyway. */
export function buildWatermarkParams(values: ParameterValues): LocalWatermarkParams {
  const placement = {
    ...(values['centerOnPage'] === 'true' && { centerOnPage: true }),
    ...(values['fitToPageWidth'] === 'true' && { fitToPageWidth: true }),
  };
  const box = readWatermarkBox(values);
  // A placement flag can stand in for an absent box, not for a malformed one, which has already
  // thrown.
  if (!box && Object.keys(placement).length === 0) {
    throw new Error('Watermark requires a bounding box (or centerOnPage/fitToPageWidth)');
  }
  const opacity = readOpacity(values);
  const contentDepth = readContentDepth(values);
  const pageIndices = readWatermarkPages(values);
  const rotation = readRotation(values);
  // withStamps uses a result only if it has both boundingBox and pageIndices, so a place without
  // pages yields no stamp.
  return {
    ...placement,
    ...(box && { boundingBox: box }),
    ...(opacity !== 1 && { opacity }),
    ...(contentDepth === 'below_existing' && { contentDepth }),
    ...(pageIndices.length > 0 && { pageIndices }),
    ...(rotation !== 0 && { rotation }),
  };
}

/**
 * Missing and blank both become "", so optional watermark values take their default in either
 * case.
 */
const trimmed = (values: ParameterValues, name: string) => values[name]?.trim() ?? '';

function readWatermarkBox(values: ParameterValues): [number, number, number, number] | undefined {
  const text = trimmed(values, 'boundingBox');
  if (!text) return undefined;
  const box = parseBoundingBox(text);
  if (box) return box;
  throw new Error(
    `Watermark bounding box is malformed (expected "x0,y0,x1,y1" with x1 > x0 and y1 > y0, got "${text}")`,
  );
}

function readOpacity(values: ParameterValues): number {
  const text = trimmed(values, 'opacity');
  const opacity = text ? parseDecimal(text) : 1;
  // Text after the number is ignored: "0.5x" passes as 0.5, while "50%" reads as 50 and is
  // refused.
  if (opacity !== undefined && opacity >= 0 && opacity <= 1) return opacity;
  throw new Error(`Watermark opacity must be a number between 0 and 1 (got "${text}")`);
}

function readContentDepth(values: ParameterValues): 'above_existing' | 'below_existing' {
  const text = trimmed(values, 'contentDepth') || 'above_existing';
  if (text === 'above_existing' || text === 'below_existing') return text;
  throw new Error(`Watermark placement "${text}" is not supported`);
}

function readWatermarkPages(values: ParameterValues): number[] {
  const text = trimmed(values, 'pageIndices');
  const pages = parsePageIndexCsv(text);
  // A blank text gives an empty list, which is truthy and passes; the builder then leaves
  // pageIndices out.
  if (pages) return pages;
  throw new Error(`Watermark page indices are malformed (got "${text}")`);
}

function readRotation(values: ParameterValues): number {
  const text = trimmed(values, 'rotation');
  const rotation = text ? parseDecimal(text) : 0;
  if (rotation !== undefined) return rotation;
  throw new Error(`Watermark rotation must be a number (got "${text}")`);
}

export function buildProtectParams(values: ParameterValues): LocalProtectParams {
  // Passwords are not trimmed, since spaces may belong to them.
  const userPassword = values['userPassword'] ?? '';
  const ownerPassword = values['ownerPassword'] ?? '';
  if (!userPassword && !ownerPassword) throw new Error('Protect requires a user password or an owner password');

  const names = trimmed(values, 'permissions')
    .split(',')
    .map((name) => name.trim())
    .filter((name) => name !== '');
  // Checked before the names are looked up, so an unknown permission without an owner password
  // reports the password.
  if (names.length > 0 && !ownerPassword) {
    throw new Error('SDK limitation: writing permissions locally requires an owner password');
  }
  const permissions = names.map(readPermission);
  return {
    ...(userPassword && { userPassword }),
    ...(ownerPassword && { ownerPassword }),
    ...(permissions.length > 0 && { permissions }),
  };
}

function readPermission(name: string): LocalPermission {
  // Matching is exact, so "Print" is refused; a name given twice stays twice.
  const permission = LOCAL_PERMISSIONS.find((known) => known === name);
  if (permission) return permission;
  throw new Error(`Unknown permission "${name}" cannot be applied locally`);
}

export function buildUnprotectParams(values: ParameterValues): LocalUnprotectParams {
  const password = values['password'];
  if (!password) throw new Error('Unprotect requires a password');
  return { password };
}

/** For every operation, what turns a step's values into its parameters. */
export const PARAMS_BUILDERS: {
  readonly [Op in LocalOpName]: (values: ParameterValues) => LocalOpParamsByName[Op];
} = {
  rotate: buildRotateParams,
  delete: buildDeleteParams,
  split: buildSplitParams,
  merge: () => ({}),
  flatten: () => ({}),
  watermark: buildWatermarkParams,
  protect: buildProtectParams,
  unprotect: buildUnprotectParams,
};

/**
 * Looks at own keys only, so an inherited name such as "toString" doesn't pass. Case counts:
 * "Rotate" is not local.
 */
export const isLocalOp = (method: string): method is LocalOpName => Object.hasOwn(PARAMS_BUILDERS, method);

/**
 * The filter drops nothing; it narrows the keys from string to LocalOpName.
 */
export const LOCAL_OP_NAMES = Object.keys(PARAMS_BUILDERS).filter(isLocalOp);
