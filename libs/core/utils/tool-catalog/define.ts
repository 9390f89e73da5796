/*
 * Builds complete step descriptions from short definitions. A block list calls defineBlocks with
 * one category and its definitions, whose fields come from parameter or choice, and gets whole
 * ApiBlock objects back. What a caller states wins over the shared defaults at each stage.
 */
import type { ApiBlock, ApiParameter, BoundingBoxConfig, ToolCategory } from '../models/block';

export const NO_BBOX: BoundingBoxConfig = { responseKey: '', typeKey: '', typeFilterParam: '' };

const USUAL = {
  consumesType: 'nothing',
  requiresSecondFile: false,
  boundingBoxConfig: NO_BBOX,
  parameters: [],
  isAdvanced: false,
  isCustom: false,
  preferAsync: false,
} satisfies Partial<ApiBlock>;

type Usual = keyof typeof USUAL;
type Definition = Omit<ApiBlock, Usual | 'category' | 'toolCategory'> & Partial<Pick<ApiBlock, Usual>>;

/** Fills in what most blocks have in common. */
export function defineBlocks(toolCategory: ToolCategory, definitions: readonly Definition[]): readonly ApiBlock[] {
  const category = toolCategory.charAt(0).toUpperCase() + toolCategory.slice(1);
  // The definition is spread last, so a block that sets preferAsync to true keeps it. Blocks that
  // set no parameters or boundingBoxConfig share the same array and object from USUAL, so changing
  // one in place would change them all.
  return definitions.map((definition) => ({ ...USUAL, category, toolCategory, ...definition }));
}

type ParameterDetails = Omit<Partial<ApiParameter>, 'name' | 'label' | 'type' | 'options' | 'optionLabels'>;

export function parameter(
  type: ApiParameter['type'],
  name: string,
  label: string,
  details: ParameterDetails = {},
): ApiParameter {
  return { name, label, type, defaultValue: '', isHidden: false, ...details };
}

/** A parameter whose value is one or more of the given [value, label] pairs. */
export function choice(
  type: 'dropdown' | 'checkboxList',
  name: string,
  label: string,
  defaultValue: string,
  choices: readonly (readonly [value: string, label: string])[],
  details: ParameterDetails = {},
): ApiParameter {
  return {
    ...parameter(type, name, label, { defaultValue, ...details }),
    options: choices.map(([value]) => value),
    optionLabels: choices.map(([, text]) => text),
  };
}
