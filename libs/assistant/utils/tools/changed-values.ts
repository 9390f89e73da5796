/*
 * Turns the difference between two states of a workflow into "old → new" phrases joined with " ·
 * ". Each change is matched with its catalogue parameter, which decides whether the value may be
 * shown and how its stored code is put into words. Steps that fail isKnownStep are dropped from
 * both sides, so their changes go unreported.
 */
import type { ApiParameter } from '@orvend/core-utils';
import { getFileName, ParameterType } from '@orvend/core-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { diffBuilderSteps, fromPageIndices, fromSplitRanges, isKnownStep } from '@orvend/workflow-utils';

interface WorkflowState {
  readonly name: string;
  readonly steps: readonly OpenedStep[];
}

/** The values that a tool has changed, in the person's words: "Name, Email Address → Age"; "" when there are none. */
export function describeChangedValues(before: WorkflowState, after: WorkflowState): string {
  const { parameterChanges } = diffBuilderSteps(before.steps.filter(isKnownStep), after.steps.filter(isKnownStep));
  return [
    ...(before.name === after.name ? [] : [change(before.name, after.name)]),
    ...parameterChanges.flatMap(({ step, paramName, before: old, after: now }) => {
      const parameter = step.block.parameters.find(({ name }) => name === paramName);
      // A setting that the catalogue doesn't know could be a password.
      if (!parameter || parameter.isHidden) return [];
      // Says whether a password is set now, without either value.
      if (parameter.type === ParameterType.PASSWORD) return now ? 'new password' : 'no password';
      return change(valueInWords(parameter, old), valueInWords(parameter, now));
    }),
  ].join(' · ');
}

const change = (before: string, after: string): string => `${before || 'nothing'} → ${after || 'nothing'}`;

/** Stored as numbers that nobody types: pages from 0, and places in points. */
const CODED: Readonly<Record<string, (value: string) => string>> = {
  // A "|" marks split ranges, which have their own converter.
  pageIndices: (value) =>
    value.includes('|') ? fromSplitRanges(value).join(' | ') : `pages ${fromPageIndices(value)}`,
  // A negative index means all pages: "-1" gives "all pages" and "0" gives "page 1".
  page_index: (value) => (Number(value) < 0 ? 'all pages' : `page ${Number(value) + 1}`),
  boundingBox: (value) => `place ${value}`,
  texts: (value) => value.replaceAll(',', ', '),
};

function valueInWords({ name, type, options, optionLabels, piiGroups }: ApiParameter, value: string): string {
  if (!value) return '';
  if (type === ParameterType.FILE_PICKER) return getFileName(value);
  const coded = CODED[name];
  if (coded) return coded(value);
  // Codes and labels pair up by position, so both lists must keep the same order. A code without a
  // label is shown as it is.
  const [codes, labels] = piiGroups
    ? [piiGroups.flatMap((group) => group.types), piiGroups.flatMap((group) => group.typeLabels)]
    : [options ?? [], optionLabels ?? []];
  if (codes.length === 0) return value;
  return value
    .split(',')
    .map((code) => labels[codes.indexOf(code.trim())] ?? code.trim())
    .join(', ');
}
