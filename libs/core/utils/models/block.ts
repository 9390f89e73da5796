/** Every built-in step. Tables about steps are records over this type, so that the compiler lists what a new one needs. */
export type BlockId =
  | 'import-data'
  | 'flatten-pdf'
  | 'optimize-pdf'
  | 'ocr-pdf'
  | 'rotate-pdf'
  | 'delete-pages'
  | 'split-pdf'
  | 'merge-pdfs'
  | 'set-pdf-properties'
  | 'protect-pdf'
  | 'unprotect-pdf'
  | 'watermark-pdf'
  | 'redact-pdf'
  | 'pdf-to-pdfa'
  | 'office-to-pdf'
  | 'pdf-to-office'
  | 'image-to-pdf'
  | 'pdf-to-image'
  | 'misc-to-pdf'
  | 'extract-pii'
  | 'extract-invoice'
  | 'extract-text-bounding-boxes'
  | 'extract-tables'
  | 'extract-form-fields'
  | 'extract-pdf-properties';

/** What a step asks an engine or the cloud to do; several steps share one method. */
export type BlockMethod =
  | 'import-data'
  | 'flatten'
  | 'optimize'
  | 'ocr'
  | 'rotate'
  | 'delete'
  | 'split'
  | 'merge'
  | 'set-properties'
  | 'protect'
  | 'unprotect'
  | 'watermark'
  | 'redact'
  | 'convert'
  | 'pii-bounding-boxes'
  | 'invoices'
  | 'text-bounding-boxes'
  | 'tables'
  | 'forms'
  | 'properties';

/** Groups of cloud endpoints. `rotate-pdf` alone uses the platform family. */
export const ApiFamily = {
  TRANSFORMATIONS: 'transformations',
  PLATFORM_TRANSFORMATIONS: 'platform/transformations',
  CONVERSIONS: 'conversions',
  EXTRACTIONS: 'extractions',
  DATA: 'data',
} as const;
export type ApiFamily = (typeof ApiFamily)[keyof typeof ApiFamily];

export const CreditCostMode = {
  PER_DOCUMENT: 'perDocument',
  PER_PAGE: 'perPage',
  FREE: 'free',
} as const;
export type CreditCostMode = (typeof CreditCostMode)[keyof typeof CreditCostMode];

export const ParameterType = {
  TEXT: 'text',
  PASSWORD: 'password',
  DROPDOWN: 'dropdown',
  /** The chosen options joined by "," in the order of `options`. */
  CHECKBOX_LIST: 'checkboxList',
  INTEGER: 'integer',
  FILE_PICKER: 'filePicker',
  /** The chosen type codes joined by "," in the order of `piiGroups`. */
  PII_TYPE_SELECTOR: 'piiTypeSelector',
} as const;
export type ParameterType = (typeof ParameterType)[keyof typeof ParameterType];

export const StepConsumesType = {
  NOTHING: 'nothing',
  /** Takes the regions that an earlier step found in the same file. */
  BOUNDING_BOXES: 'boundingBoxes',
} as const;
export type StepConsumesType = (typeof StepConsumesType)[keyof typeof StepConsumesType];

export const StepOutputType = {
  FILE: 'file',
  /** Regions only: the document passes on unchanged. */
  BOUNDING_BOXES: 'boundingBoxes',
  /** A data file; it ends the document's path through the workflow. */
  JSON: 'json',
  FILE_AND_BOUNDING_BOXES: 'fileAndBoundingBoxes',
} as const;
export type StepOutputType = (typeof StepOutputType)[keyof typeof StepOutputType];

export const ToolCategory = {
  CONVERT: 'convert',
  ORGANIZE: 'organize',
  PROTECT: 'protect',
  EXTRACT: 'extract',
  REDACT: 'redact',
  OPTIMIZE: 'optimize',
  CUSTOM: 'custom',
  DATA: 'data',
} as const;
export type ToolCategory = (typeof ToolCategory)[keyof typeof ToolCategory];

/** Where a step's answer holds the regions it found; every member is "" for blocks that find none. */
export interface BoundingBoxConfig {
  /** Member names separated by "|", tried in order. */
  readonly responseKey: string;
  /** Member of each region that names its type. */
  readonly typeKey: string;
  /** Parameter whose comma-separated list restricts the regions to those types. */
  readonly typeFilterParam: string;
}

export interface PiiTypeGroup {
  /** Also the key under which step summaries look up their wording. */
  readonly groupLabel: string;
  readonly types: readonly string[];
  /** Position by position with `types`. */
  readonly typeLabels: readonly string[];
}

/** In the shape of the system's open-file dialog. */
export interface FileFilter {
  readonly name: string;
  /** Without the leading dot. */
  readonly extensions: readonly string[];
}

export interface ApiParameter {
  /** Key of the value in a step's `parameterValues`. */
  readonly name: string;
  readonly label: string;
  readonly type: ParameterType;
  /** "" means no default: a new step then has no entry for this parameter. */
  readonly defaultValue: string;
  readonly placeholder?: string;
  readonly options?: readonly string[];
  /** Position by position with `options`. */
  readonly optionLabels?: readonly string[];
  readonly piiGroups?: readonly PiiTypeGroup[];
  readonly description?: string;
  /** The only definition of the accepted extensions, for the dialog and for validation. */
  readonly fileFilters?: readonly FileFilter[];
  /** Lowest value of an integer; 0 when absent. */
  readonly min?: number;
  /** Keeps its default, and is still sent with the request. */
  readonly isHidden: boolean;
}

/** One entry of the step catalogue. */
export interface ApiBlock {
  readonly id: BlockId;
  /** Stored with every step and run, so part of the block's identity: see `FORMER_BLOCK_NAMES` before changing one. */
  readonly name: string;
  readonly category: string;
  readonly toolCategory: ToolCategory;
  /** Several blocks may share one method. */
  readonly method: BlockMethod;
  readonly family: ApiFamily;
  readonly outputType: StepOutputType;
  readonly consumesType: StepConsumesType;
  /** The request carries the file named by the `secondFilePath` parameter after the document. */
  readonly requiresSecondFile: boolean;
  readonly boundingBoxConfig: BoundingBoxConfig;
  readonly parameters: readonly ApiParameter[];
  readonly description: string;
  /** Upper-case format names separated by commas; "" accepts every file. */
  readonly inputTypes: string;
  readonly outputLabel: string;
  readonly useCases: readonly string[];
  readonly creditCostMode: CreditCostMode;
  readonly isAdvanced: boolean;
  readonly isCustom: boolean;
  /** Cloud requests run as polled jobs where the run can do that. */
  readonly preferAsync: boolean;
}

/** Whether a step finds regions, for a Redact step behind it. */
export function findsBoxes(block?: Pick<ApiBlock, 'outputType'>): boolean {
  const { BOUNDING_BOXES, FILE_AND_BOUNDING_BOXES } = StepOutputType;
  return block?.outputType === BOUNDING_BOXES || block?.outputType === FILE_AND_BOUNDING_BOXES;
}
