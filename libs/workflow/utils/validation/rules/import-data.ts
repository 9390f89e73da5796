/*
 * Judges the first Import data step and, on its behalf, the variables that the other steps use.
 * The step's own settings come first in the result, then one finding for each other step that
 * names an unknown column, and last the warning about many rows. Rules that don't apply leave
 * undefined in the list.
 */
import { IssueLevel } from '@orvend/core-utils';
import { templateTokens } from '../data-columns';
import type { OpenedStep } from '../opened-step';
import { stepName } from '../opened-step';
import { isBlank } from '../step-values';
import type { Finding, JudgedStep } from './rule';
import { error, hasMethod, warning } from './rule';

/** More rows make for a long and costly run. */
const MANY_ROWS = 100;

/** For the first Import data step: its own settings, and the variables of the whole workflow. */
export function validateImportData({ step, index, steps, context }: JudgedStep): (Finding | undefined)[] {
  const values = step.parameterValues;
  const template = values['namingTemplate'] ?? '';
  const { sourceFileNames, dataRowCount = 0 } = context;
  // Columns that aren't known stay undefined and switch off the variable checks. An empty list is
  // different: it becomes an empty set, and then every variable counts as unknown.
  const columns = context.dataColumns && new Set(context.dataColumns);
  const unknown = columns ? unknownVariables(template, columns) : '';
  return [
    error(index !== 0, 'Import data must be the first step in the workflow.'),
    error(isBlank(values, 'dataSourcePath'), 'Import data needs a data source file (CSV or JSON).'),
    error(
      sourceFileNames.length > 1 && !steps.some(hasMethod('merge')),
      'Import data without a Merge step requires exactly one source file (the template).',
    ),
    error(isBlank(values, 'namingTemplate'), 'An output naming template is required.'),
    error(leavesFolder(template.trim()), 'Naming template must not contain path traversal segments or absolute paths.'),
    error(unknown !== '', `Naming template references unknown variable(s): ${unknown}.`),
    ...(columns ? unknownVariablesOfSteps(steps, columns) : []),
    warning(
      dataRowCount > MANY_ROWS,
      `The data source has ${dataRowCount} rows — this will make many API calls and may take a long time.`,
    ),
  ];
}

function leavesFolder(template: string): boolean {
  // The pattern catches a leading slash or backslash, with or without a drive letter, as in
  // "C:\out". The split catches "a/../b", but lets "a..b" pass, since only a whole segment counts.
  return /^([a-z]:)?[/\\]/i.test(template) || template.split(/[/\\]/).some((name) => name === '.' || name === '..');
}

/** One finding for each step, about the first of its values that names what isn't a column. */
function unknownVariablesOfSteps(steps: readonly OpenedStep[], columns: ReadonlySet<string>): Finding[] {
  return steps.flatMap((step, stepIndex) => {
    // The naming template of a data step has its own message above.
    if (step.block?.method === 'import-data') return [];
    const unknown = Object.values(step.parameterValues)
      .map((value) => unknownVariables(value, columns))
      .find(Boolean);
    const message = `Step "${stepName(step)}" references unknown variable(s): ${unknown}.`;
    // The explicit index puts the finding on the step that holds the text, not on the Import data
    // step being judged.
    return unknown ? { level: IssueLevel.ERROR, message, stepIndex } : [];
  });
}

/** As they would be typed. */
function unknownVariables(text: string, columns: ReadonlySet<string>): string {
  // Names must match a column exactly, case included. With the one column "client",
  // "{{client}}-{{vat}}" gives "{{vat}}"; a text without unknown names gives an empty string,
  // which callers take as no problem.
  return templateTokens(text)
    .filter((name) => !columns.has(name))
    .map((name) => `{{${name}}}`)
    .join(', ');
}
