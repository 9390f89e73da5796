/*
 * Turns a step's parameter values, which are all text, into the JSON that goes with its request.
 * Boxes captured before come first: where the step takes them, they become the redactions and its
 * own values aren't read. Otherwise the block's method picks an encoder from a table, and
 * serialising what it returns drops the undefined members. Placeholders have to be filled in
 * beforehand, since nothing here resolves them.
 */
import type { BlockMethod, ParameterValues, WorkflowStep } from '@orvend/core-utils';
import { StepConsumesType, StepFailureKind } from '@orvend/core-utils';
import { buildDeleteParams, buildSplitParams } from '../../local-engine/operation-params';
import {
  parseDecimal,
  parseDecimals,
  parsePageIndexCsv,
  parseRedactions,
  parseStrictInt,
} from '../../local-engine/parse-values';
import { StepFailureError } from '../failures';
import { pageNumbersError } from '../pages/page-numbers';
import type { CapturedBox } from '../pages/result-boxes';
import { conversionTarget } from './target';

export interface EncodedParams {
  /** "" when the request carries no parameters. */
  readonly json: string;
  /** The boxes went into the request and must not be used again. */
  readonly consumedBoxes: boolean;
}

/** What a step's request says beside its method and files. Fails when a page list or a region can't be read. */
export function buildParamsJson(step: WorkflowStep, pendingBoxes: readonly CapturedBox[]): EncodedParams {
  // An empty list doesn't count as boxes: the step then falls back to the areas in its own values.
  if (step.block.consumesType === StepConsumesType.BOUNDING_BOXES && pendingBoxes.length > 0) {
    const redactions = pendingBoxes.map(({ pageIndex, x, y, width, height }) => ({
      pageIndex,
      boundingBox: [x, y, width, height],
    }));
    return { json: JSON.stringify({ redactions }), consumedBoxes: true };
  }
  const { method } = step.block;
  const encode = ENCODERS[method];
  const json = JSON.stringify(encode(step.parameterValues));
  // An encoder with nothing to say gives "{}", which turns into no parameters at all. A protect
  // step keeps its empty object, even with neither a password nor permissions set.
  return { json: json === '{}' && method !== 'protect' ? '' : json, consumedBoxes: false };
}

/** Members that are undefined aren't sent. Only a missing value takes a default; a blank one is sent as it stands. */
type Encoder = (values: ParameterValues) => object;

/**
 * Typed over the whole of `BlockMethod`, so a new method doesn't compile until it has an entry.
 */
const ENCODERS: Readonly<Record<BlockMethod, Encoder>> = {
  // Here a blank counts as missing, unlike in the destructuring defaults further down: without
  // values, page 0 is turned by 90.
  rotate: (values) => ({
    rotations: [{ page_index: readInteger(values, 'page_index', 0), amount: readInteger(values, 'amount', 90) }],
  }),
  delete: (values) => asConfigured(() => buildDeleteParams(values)),
  split: (values) => ({ pageIndices: asConfigured(() => buildSplitParams(values)).groups }),
  // Empty texts are dropped, but a password isn't trimmed: " o " is sent with its blanks. The
  // permissions "print,,copy" become ["print", "copy"].
  protect: ({ ownerPassword, userPassword, permissions }) => ({
    ownerPassword: ownerPassword || undefined,
    userPassword: userPassword || undefined,
    permissions: permissions ? filledParts(permissions) : undefined,
  }),
  unprotect: ({ password = '' }) => ({ password }),
  redact: encodeManualRedactions,
  'set-properties': ({ title, author, subject, keywords }) => ({
    title: title || undefined,
    author: author || undefined,
    subject: subject || undefined,
    keywords: keywords || undefined,
  }),
  optimize: ({ profile = 'web' }) => ({ profile }),
  ocr: encodeOcr,
  invoices: () => ({}),
  convert: encodeConversion,
  watermark: encodeWatermark,
  // The service names every kind it finds; the run keeps the chosen ones.
  'pii-bounding-boxes': ({ language = 'en' }) => ({ language }),
  'text-bounding-boxes': encodeSearch,
  // `encodeAnything` already copies the page range; the second spread is needed to refuse one that
  // can't be read, such as "4-2".
  tables: (values) => ({ ...encodeAnything(values), ...encodePageRange(values) }),
  merge: encodeAnything,
  flatten: encodeAnything,
  forms: encodeAnything,
  properties: encodeAnything,
  'import-data': encodeAnything,
};

/** Codes of older workflows; the catalogue stores the names themselves. */
const OCR_LANGUAGES: ReadonlyMap<string, string> = new Map([
  ['en', 'english'],
  ['de', 'german'],
  ['fr', 'french'],
  ['es', 'spanish'],
  ['it', 'italian'],
  ['pt', 'portuguese'],
  ['nl', 'dutch'],
  ['ja', 'japanese'],
  ['zh', 'chinese'],
  ['ko', 'korean'],
  ['fi', 'finnish'],
  ['sv', 'swedish'],
  ['da', 'danish'],
  ['no', 'norwegian'],
]);

/**
 * A code such as "de" becomes "german", and a language that isn't in the map goes out as it is. An
 * editable flag that is set to anything but "true" is sent as false.
 */
function encodeOcr(values: ParameterValues): object {
  const { language = 'english', quality = 'high', isOutputPDFEditable, compressionLevel, PDFVersion } = values;
  return {
    language: OCR_LANGUAGES.get(language) ?? language,
    quality,
    isOutputPDFEditable: isOutputPDFEditable === undefined ? undefined : isOutputPDFEditable === 'true',
    compressionLevel: unlessBlank(compressionLevel),
    PDFVersion: unlessBlank(PDFVersion),
    pageIndices: readPages(values),
  };
}

function encodeConversion(values: ParameterValues): object {
  // The page range goes with the other targets; for pdfa it is neither checked nor sent.
  if (conversionTarget(values) !== 'pdfa') return encodePageRange(values);
  const { conformance, imageQuality, copyMetadata } = values;
  return {
    conformance: unlessBlank(conformance),
    imageQuality: parseDecimal(imageQuality ?? ''),
    copyMetadata: copyMetadata === undefined ? undefined : copyMetadata !== 'false',
  };
}

function encodeWatermark(values: ParameterValues): object {
  // A box needs four numbers, so "1,2,3" is left out rather than refused. A rotation of 0 and
  // switches that aren't "true" are left out as well.
  const box = parseDecimals(values['boundingBox'] ?? '');
  return {
    boundingBox: box?.length === 4 ? box : undefined,
    opacity: parseDecimal(values['opacity'] ?? ''),
    rotation: parseDecimal(values['rotation'] ?? '') || undefined,
    contentDepth: unlessBlank(values['contentDepth']),
    centerOnPage: values['centerOnPage'] === 'true' || undefined,
    fitToPageWidth: values['fitToPageWidth'] === 'true' || undefined,
    pageIndices: readPages(values),
  };
}

function encodeManualRedactions({ redactions = '' }: ParameterValues): object {
  // Empty text gives an empty list and sends no areas. One unreadable entry makes the whole list
  // fail, even if the others could be read.
  const entries = parseRedactions(redactions);
  // Left out, an entry would come back as a document that looks redacted.
  if (!entries) throw invalid(`The areas to redact can't be read (got "${redactions}")`);
  return entries.length > 0 ? { redactions: entries } : {};
}

function encodeSearch({ texts = '' }: ParameterValues): object {
  // " a b ,, c" becomes the two queries "a b" and "c": a comma separates, blanks inside a text
  // stay.
  const queries = filledParts(texts).map((text) => ({ text: text.trim() }));
  if (queries.length === 0) throw new Error('Find words to redact requires at least one search string.');
  return { queries };
}

function encodePageRange({ pageRange = '' }: ParameterValues): object {
  // Checked while it is still text, because "3" leaves `encodeAnything` as the number 3, while
  // "2–4" stays a string. A blank range passes and sends nothing.
  const error = pageNumbersError(pageRange);
  if (error !== undefined) throw invalid(error);
  return encodeAnything({ pageRange });
}

/** Every value that isn't blank; whole texts that are numbers go as such. */
function encodeAnything(values: ParameterValues): object {
  // The trimmed text decides whether a value is a number; a value that isn't one keeps its blanks.
  return Object.fromEntries(
    Object.entries(values)
      .filter(([name, value]) => name !== 'secondFilePath' && value.trim() !== '')
      .map(([name, value]) => [name, isPlainNumber(value.trim()) ? Number(value) : value]),
  );
}

/**
 * The round trip through `Number` singles out texts that would change: "042" would lose its zero,
 * "1.0" its decimal and a twenty-digit number its last digits. Those stay strings.
 */
const isPlainNumber = (text: string) => /^-?\d+(\.\d+)?$/.test(text) && String(Number(text)) === text;

/**
 * Tests the trimmed text but answers the value untrimmed.
 */
const unlessBlank = (value?: string) => (value?.trim() ? value : undefined);

const filledParts = (list: string) => list.split(',').filter((part) => part.trim() !== '');

function readInteger(values: ParameterValues, name: string, fallback: number): number {
  const text = unlessBlank(values[name]);
  // The fallback is for a missing or blank value. "two" is refused instead, since the default
  // would change a page that nobody meant.
  const value = text === undefined ? fallback : parseStrictInt(text);
  if (value === undefined) throw invalid(`The value of "${name}" has to be a whole number (got "${text}")`);
  return value;
}

/** Undefined for all pages. */
function readPages({ pageIndices = '' }: ParameterValues): number[] | undefined {
  // An empty list means all pages, so an unreadable one such as "1;2" must not be taken for empty:
  // the step would then reach the whole document.
  const pages = parsePageIndexCsv(pageIndices);
  if (!pages) throw invalid(`The page list can't be read (got "${pageIndices}")`);
  return pages.length > 0 ? pages : undefined;
}

/** What the engine's own request refuses is refused here in the same words. */
function asConfigured<T>(build: () => T): T {
  try {
    return build();
  } catch (error) {
    // Keeps the message alone; whatever was thrown, the kind becomes CONFIG_INVALID.
    throw invalid(error instanceof Error ? error.message : String(error));
  }
}

const invalid = (message: string) => new StepFailureError(StepFailureKind.CONFIG_INVALID, message);
