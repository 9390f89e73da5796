/*
 * Translates the step catalogue into the compact description that the service plans workflows
 * with. Steps that aren't offered are removed first, then each remaining block is converted on its
 * own, except that steps consuming boxes also need the output labels of the steps that find them.
 * Formats are plain strings, and two steps fit together when an output of one equals an input of
 * the other, so the spelling on both sides has to agree. Rules that the catalogue doesn't hold are
 * kept in the id lists below.
 */
import type { ApiBlock, BlockId, ApiParameter, ParameterType } from '@orvend/core-utils';
import { DATA_STEPS_ENABLED, findsBoxes, isStepOffered, StepConsumesType, StepOutputType } from '@orvend/core-utils';

/** A step of the catalogue as the service is told about it. What would say nothing is left out. */
export interface AssistantWireBlock {
  readonly id: string;
  readonly name: string;
  readonly category: string;
  readonly description: string;
  /** Formats that the step accepts. A step can follow another one if one of its `outputs` equals an entry here. */
  readonly inputs: readonly string[];
  readonly outputs: readonly string[];
  /** Where in a workflow the step has to stand. */
  readonly placement?: 'first' | 'last';
  readonly cardinality?: 'many-to-one' | 'one-to-many';
  readonly maxOccurrences?: number;
  /** Instructions that the other members can't express. */
  readonly guidance?: string;
  readonly params?: readonly AssistantWireBlockParam[];
}

export interface AssistantWireBlockParam {
  readonly name: string;
  readonly label: string;
  readonly type: string;
  readonly allowed?: readonly { readonly value: string; readonly label: string }[];
  readonly default?: string;
}

const PDF = 'PDF';

/**
 * Takes precedence over what the block itself says about its output.
 */
const OUTPUT_OVERRIDES_BY_ID: ReadonlyMap<BlockId, readonly string[]> = new Map([
  ['import-data', ['Data-driven files']],
]);
/** These steps create files that aren't PDFs. */
const LEAVES_PDF_IDS: readonly BlockId[] = ['pdf-to-office', 'pdf-to-image'];
/**
 * Steps that have to start a workflow. This list wins over the reasons for "last" in
 * `placementOf`.
 */
const FIRST_BLOCK_IDS: readonly BlockId[] = ['import-data', 'office-to-pdf', 'image-to-pdf', 'misc-to-pdf'];
/** Nothing can follow these steps, although their results are PDFs. */
const LAST_BLOCK_IDS: readonly BlockId[] = ['split-pdf'];
const MANY_TO_ONE_IDS: readonly BlockId[] = ['merge-pdfs'];
const ONE_TO_MANY_IDS: readonly BlockId[] = ['import-data', 'split-pdf'];
const SINGLE_USE_IDS: readonly BlockId[] = ['import-data', 'merge-pdfs'];

const GUIDANCE_BY_ID: ReadonlyMap<BlockId, string> = new Map([
  [
    'import-data',
    'One output is produced per row. Column headers become {{variables}} usable in any downstream step parameter, including passwords. A naming template is required, e.g. "{{Name}}/{{Name}}".',
  ],
  ['protect-pdf', 'At least one password parameter must be set or the workflow will not run.'],
  [
    'redact-pdf',
    'Place a detection step (extract-pii or extract-text-bounding-boxes) immediately before this step; the detected regions are piped in automatically.',
  ],
]);

/**
 * The record has to cover every `ParameterType`, so a new type doesn't compile until it has a word
 * here.
 */
const TYPE_WORDS: Readonly<Record<ParameterType, string>> = {
  text: 'text',
  password: 'password',
  dropdown: 'choice',
  checkboxList: 'comma-separated list',
  integer: 'integer',
  filePicker: 'file path',
  piiTypeSelector: 'comma-separated PII types',
};

/** The steps that the assistant may build from. It can neither suggest nor add any other. */
export function buildAssistantBlocks(
  catalog: readonly ApiBlock[],
  dataStepsEnabled = DATA_STEPS_ENABLED,
): AssistantWireBlock[] {
  const offered = catalog.filter(({ id, isCustom }) => !isCustom && isStepOffered(id, dataStepsEnabled));
  // Collected from the offered steps alone, so that no step lists an input that comes from a step
  // the assistant isn't told about.
  const boxLabels = offered.filter((block) => findsBoxes(block)).map(({ outputLabel }) => outputLabel);
  return offered.map((block) => wireBlock(block, boxLabels));
}

function wireBlock(block: ApiBlock, boxLabels: readonly string[]): AssistantWireBlock {
  const { id, name, category, description } = block;
  const outputs = outputsOf(block);
  const placement = placementOf(block, outputs);
  const cardinality = cardinalityOf(id);
  const guidance = GUIDANCE_BY_ID.get(id);
  // Hidden parameters are not described. If none is left, `params` is omitted altogether.
  const params = block.parameters.filter(({ isHidden }) => !isHidden).map(wireParameter);
  return {
    id,
    name,
    category,
    description,
    inputs: [...formatsOf(block), ...(block.consumesType === StepConsumesType.BOUNDING_BOXES ? boxLabels : [])],
    outputs,
    ...(placement && { placement }),
    ...(cardinality && { cardinality }),
    ...(SINGLE_USE_IDS.includes(id) && { maxOccurrences: 1 }),
    ...(guidance && { guidance }),
    ...(params.length > 0 && { params }),
  };
}

/**
 * Splits the comma-separated list: "PDF, DOCX," gives "PDF" and "DOCX", and an empty text gives no
 * formats.
 */
function formatsOf({ inputTypes }: ApiBlock): string[] {
  return inputTypes
    .split(',')
    .map((format) => format.trim())
    .filter(Boolean);
}

function outputsOf(block: ApiBlock): readonly string[] {
  const { id, outputType, outputLabel } = block;
  const override = OUTPUT_OVERRIDES_BY_ID.get(id);
  if (override) return override;
  // Tested before the general rule because such a step has two outputs: the document passes
  // through as a PDF, and the boxes go along under the step's label. A step labelled "Regions"
  // gives "PDF" and "Regions", so it can be followed by steps that take either.
  if (findsBoxes(block)) return [PDF, outputLabel];
  // A step that produces a file counts as giving a PDF unless it is listed as leaving that format.
  // Otherwise its label stands for the output, and the missing PDF makes `placementOf` answer
  // "last".
  return [outputType === StepOutputType.FILE && !LEAVES_PDF_IDS.includes(id) ? PDF : outputLabel];
}

function placementOf(block: ApiBlock, outputs: readonly string[]): AssistantWireBlock['placement'] {
  // Has to come first: "import-data" puts out "Data-driven files" and no PDF, so the test below
  // would place it last.
  if (FIRST_BLOCK_IDS.includes(block.id)) return 'first';
  // Nothing can take in data, images or Office documents.
  return LAST_BLOCK_IDS.includes(block.id) || !outputs.includes(PDF) ? 'last' : undefined;
}

function cardinalityOf(id: BlockId): AssistantWireBlock['cardinality'] {
  // No id is in both lists, so the order of the two tests doesn't matter. Steps in neither list
  // get no cardinality.
  if (MANY_TO_ONE_IDS.includes(id)) return 'many-to-one';
  return ONE_TO_MANY_IDS.includes(id) ? 'one-to-many' : undefined;
}

/**
 * Labels are paired with options by position, and an option without a label shows its value:
 * options "a" and "b" with the single label "First" become "First" and "b". An empty default is
 * left out.
 */
function wireParameter(parameter: ApiParameter): AssistantWireBlockParam {
  const { name, label, type, defaultValue, options = [], optionLabels = [] } = parameter;
  return {
    name,
    label,
    type: TYPE_WORDS[type],
    ...(options.length > 0 && {
      allowed: options.map((value, index) => ({ value, label: optionLabels[index] ?? value })),
    }),
    ...(defaultValue && { default: defaultValue }),
  };
}
