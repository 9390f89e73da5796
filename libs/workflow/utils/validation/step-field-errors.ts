/*
 * Finds what is wrong with the settings of one step, parameter by parameter, before anything runs.
 * stepFieldErrors looks up the rules for a block id in a table and collects the messages; the
 * functions below the table judge page lists, split ranges and naming templates. Values are the
 * stored strings, in which pages count from 0. Two small questions about a block, whether it has
 * settings and whether it must come last, are answered from its catalog entry alone.
 */
import type { ApiBlock, BlockId, ParameterValues } from '@orvend/core-utils';
import { StepOutputType } from '@orvend/core-utils';
import { parsePageIndexCsv, parseSplitGroups, parseStrictInt } from '../local-engine/parse-values';
import { PAGE_ERROR_MESSAGES, pageNumbersError } from '../runner/pages/page-numbers';
import { hasUnresolved } from '../runner/request/template-variables';
import { isBlank, unreadablePage } from './step-values';

export const FIELD_ERROR_MESSAGES = {
  pagesEmpty: 'Type at least one page number.',
  /** For a field that was set to certain pages, with none typed. */
  pagesOrAllEmpty: 'Type the pages, or choose All pages.',
  onePageEmpty: 'Type one page number, like 1.',
  rangeEmpty: 'Type a range, like 1–3.',
  permissionsNeedPassword: 'Permissions need a password for permissions. Set one, or clear the permissions.',
  watermarkNeedsImage: 'Choose an image for the watermark.',
  piiNeedsType: 'Choose at least one type of information.',
  wordsEmpty: 'Add at least one word or phrase.',
  dataFileEmpty: 'Choose a CSV or JSON file.',
  namingEmpty: 'Type how each file should be named.',
  namingOutsideFolder: 'Use a name inside the results folder, without “..” or a leading /.',
} as const;

/** Whether there is anything to fill in before such a step is added. */
export function stepHasSettings({ parameters }: Pick<ApiBlock, 'parameters'>): boolean {
  // Hidden parameters don't count: a block that has nothing else is treated like one without
  // parameters.
  return parameters.some(({ isHidden }) => !isHidden);
}

/** Nothing that such a step makes could go on to another one. */
export function mustBeLastStep({ method, outputType }: Pick<ApiBlock, 'method' | 'outputType'>): boolean {
  return method === 'split' || outputType === StepOutputType.JSON;
}

/** What is wrong with a step's settings, by parameter; who needs a single reason takes the first. */
export function stepFieldErrors({ id }: Pick<ApiBlock, 'id'>, values: ParameterValues): ReadonlyMap<string, string> {
  // A Map keeps the order of insertion, so the order of the rules decides which error is the
  // first. For watermark-pdf with no image and the pages "1;2", that is the missing image.
  const errors = new Map<string, string>();
  for (const [name, judge] of FIELD_RULES[id] ?? []) {
    // A missing value reaches the rule as "". A rule that has to tell missing from blank must look
    // into values itself, as the one for rotate-pdf does.
    const error = judge(values[name] ?? '', values);
    if (error !== undefined) errors.set(name, error);
  }
  return errors;
}

type FieldRule = readonly [name: string, judge: (value: string, values: ParameterValues) => string | undefined];

/**
 * These names and ifBlank must stay above FIELD_RULES, which reads them while the module loads.
 * The function declarations further down are hoisted and can stand anywhere.
 */
const {
  pagesEmpty,
  onePageEmpty,
  rangeEmpty,
  permissionsNeedPassword,
  watermarkNeedsImage,
  piiNeedsType,
  wordsEmpty,
  dataFileEmpty,
  namingEmpty,
  namingOutsideFolder,
} = FIELD_ERROR_MESSAGES;

const ifBlank = (error: string) => (value: string) => (value.trim() ? undefined : error);

/**
 * A block without an entry has no errors here. Where a rule ignores its first argument, the
 * verdict hangs on a default or on a second parameter: permissions without an owner password are
 * reported under ownerPassword, the field to fill in.
 */
const FIELD_RULES: Readonly<Partial<Record<BlockId, readonly FieldRule[]>>> = {
  'delete-pages': [['pageIndices', pagesToDeleteError]],
  'rotate-pdf': [['page_index', (_, values) => pageToRotateError(values['page_index'] ?? '-1')]],
  'split-pdf': [['pageIndices', splitError]],
  'protect-pdf': [
    [
      'ownerPassword',
      (_, values) =>
        isBlank(values, 'ownerPassword') && !isBlank(values, 'permissions') ? permissionsNeedPassword : undefined,
    ],
  ],
  'watermark-pdf': [
    ['secondFilePath', ifBlank(watermarkNeedsImage)],
    ['pageIndices', (value) => (hasUnresolved(value) ? undefined : unreadablePageError(value))],
  ],
  'extract-pii': [['piiTypes', ifBlank(piiNeedsType)]],
  'extract-text-bounding-boxes': [['texts', ifBlank(wordsEmpty)]],
  'import-data': [
    ['dataSourcePath', ifBlank(dataFileEmpty)],
    ['namingTemplate', namingError],
  ],
  'pdf-to-image': [['pageRange', pageNumbersError]],
  'extract-tables': [['pageRange', pageNumbersError]],
};

function pagesToDeleteError(value: string): string | undefined {
  // The parser gives an empty list when nothing is typed and undefined when an entry is
  // unreadable. So " , " ends in pagesEmpty, while "0, 2-4" goes on to the search for the bad
  // entry.
  return parsePageIndexCsv(value)?.length === 0 ? pagesEmpty : unreadablePageError(value);
}

function unreadablePageError(list: string): string | undefined {
  // The list is searched entry by entry, so that the message can quote just the one that fails.
  const page = unreadablePage(list);
  return page === undefined ? undefined : PAGE_ERROR_MESSAGES.notAPageNumber(page);
}

function pageToRotateError(value: string): string | undefined {
  const page = parseStrictInt(value);
  // -1 is the lowest value allowed and also what a missing page_index counts as. "-2" and a blank
  // both give the error.
  return page === undefined || page < -1 ? onePageEmpty : undefined;
}

function splitError(value: string): string | undefined {
  // What a variable stands for is known only in the run.
  if (hasUnresolved(value) || parseSplitGroups(value)) return undefined;
  // Reached only when the groups can't be read. "0|1,x" is cut into "0" and "1,x", and the message
  // quotes "x". In " | " no entry is unreadable, only empty, so the answer is rangeEmpty.
  return value.split('|').map(unreadablePageError).find(Boolean) ?? rangeEmpty;
}

function namingError(template: string): string | undefined {
  const name = template.trim();
  if (!name) return namingEmpty;
  // Only a whole segment ".." is refused: "a/.." fails, "Acme..Ltd/{{Name}}" passes. The trimming
  // above makes sure that leading blanks don't hide a "/" or "..".
  return name.startsWith('/') || name.split('/').includes('..') ? namingOutsideFolder : undefined;
}
