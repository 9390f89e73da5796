import type { BlockMethod, ParameterValues } from '@orvend/core-utils';
import { isLocalOp, PARAMS_BUILDERS } from './operation-params';
import type { LocalOpName } from './protocol';
import type { RoutedStep } from './step-method';
import { methodOf, watermarkImagePath } from './step-method';

/** Whether a step can run on this computer, and if not, a sentence that says why. */
export type LocalCapability = { readonly local: true } | { readonly local: false; readonly reason: string };

const MIB = 1024 * 1024;

/** The engine applies the same two limits to every request. */
export const LOCAL_MAX_FILE_BYTES = 150 * MIB;
export const LOCAL_MAX_OP_BYTES = 250 * MIB;

const WATERMARK_IMAGES: readonly string[] = ['png', 'jpg', 'jpeg', 'gif', 'tif', 'tiff', 'bmp', 'svg'];

/** No block of the catalogue has the last method. */
type CloudOnlyMethod = Exclude<BlockMethod, LocalOpName> | 'internal-pii-and-layout';

const REASONS: Readonly<Record<CloudOnlyMethod, string>> = {
  'set-properties': 'Setting PDF metadata is not supported by the local engine',
  optimize: 'Optimization profiles require the cloud optimizer',
  ocr: 'OCR requires the cloud text-recognition engine',
  redact: 'Redaction requires the cloud redaction engine',
  'internal-pii-and-layout': 'Quorel redaction requires the cloud AI redaction engine',
  convert: 'Format conversions require the cloud conversion engine',
  'pii-bounding-boxes': 'PII detection requires the cloud AI models',
  invoices: 'Invoice extraction requires the cloud AI models',
  'text-bounding-boxes': 'Text bounding-box extraction requires the cloud extraction engine',
  tables: 'Table extraction requires the cloud extraction engine',
  forms: 'Form-field extraction requires the cloud extraction engine',
  properties: 'Property extraction requires the cloud extraction engine',
  'import-data': 'Import data is not a PDF operation',
};
/** Read with any method, which may be unknown. */
const CLOUD_ONLY_REASONS: ReadonlyMap<string, string> = new Map(Object.entries(REASONS));

/** Why a method never runs locally; undefined for those that can. */
export function getCloudOnlyReasonForMethod(method?: string | null): string | undefined {
  const name = method?.toLowerCase() ?? '';
  if (isLocalOp(name)) return undefined;
  return CLOUD_ONLY_REASONS.get(name) ?? `No local implementation for "${name || '(missing method)'}"`;
}

export function getCloudOnlyReason(step: RoutedStep): string | undefined {
  return getCloudOnlyReasonForMethod(methodOf(step));
}

/**
 * Whether this step can run locally on these files. `fileSizeBytes` holds the size of everything the operation would
 * read; a size that could not be learned is passed as NaN.
 */
export function canRunLocally(
  step: RoutedStep,
  resolvedParams: ParameterValues,
  fileSizeBytes: number | readonly number[],
): LocalCapability {
  const sizes = typeof fileSizeBytes === 'number' ? [fileSizeBytes] : fileSizeBytes;
  const reason = getCloudOnlyReason(step) ?? refuseSizes(sizes) ?? refuseValues(methodOf(step), resolvedParams);
  return reason === undefined ? { local: true } : { local: false, reason };
}

function refuseSizes(sizes: readonly number[]): string | undefined {
  let total = 0;
  for (const size of sizes) {
    if (!Number.isFinite(size) || size < 0) return 'Input file size is unknown';
    if (size > LOCAL_MAX_FILE_BYTES) {
      return `Input file too large for local execution (max ${LOCAL_MAX_FILE_BYTES / MIB} MB per file)`;
    }
    total += size;
  }
  return total > LOCAL_MAX_OP_BYTES
    ? `Combined input size too large for local execution (max ${LOCAL_MAX_OP_BYTES / MIB} MB)`
    : undefined;
}

/** Builds the parameters as the request would, so that an accepted step always has a valid request. */
function refuseValues(method: string, values: ParameterValues): string | undefined {
  if (!isLocalOp(method)) return undefined;
  if (method === 'watermark') {
    const image = watermarkImagePath(values);
    if (!image) return 'Watermark requires an image file';
    const extension = imageExtension(image);
    if (!WATERMARK_IMAGES.includes(extension)) return `Watermark image type .${extension} is not supported locally`;
  }
  try {
    PARAMS_BUILDERS[method](values);
    return undefined;
  } catch (error) {
    return error instanceof Error ? error.message : String(error);
  }
}

function imageExtension(path: string): string {
  return path.slice(path.lastIndexOf('.') + 1).toLowerCase();
}

/** The cloud refuses .bmp watermarks, so such a step has nowhere else to go when it fails here. */
export function hasNoCloudFallback(step: RoutedStep, resolvedParams: ParameterValues): boolean {
  return methodOf(step) === 'watermark' && imageExtension(watermarkImagePath(resolvedParams)) === 'bmp';
}
