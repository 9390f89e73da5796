/*
 * Decides by hand whether a stored value has the shape of a file result, so that stored-runs.ts
 * can test long lists without a schema. The main check looks at the outer members and hands
 * `failure` and `skip` to a checker of their own.
 */
import type { RunFileFailure, RunFileResult, RunFileSkip } from '@orvend/core-utils';

export function isFileResult(value: unknown): value is RunFileResult {
  if (!isObject(value)) return false;
  const { fileIndex, fileName, outcome, outputPaths, outputCount, failure, skip } = value;
  // Texts are tested by type alone, so an unknown `outcome` passes. One entry that fails makes
  // `every` in stored-runs.ts reject the whole list.
  return (
    isNumber(fileIndex) &&
    isText(fileName) &&
    isText(outcome) &&
    Array.isArray(outputPaths) &&
    outputPaths.every(isText) &&
    (outputCount === undefined || isNumber(outputCount)) &&
    (failure === undefined || isFailure(failure)) &&
    (skip === undefined || isSkip(skip))
  );
}

function isFailure(value: unknown): value is RunFileFailure {
  if (!isObject(value)) return false;
  const { stepIndex, stepName, kind, reasonId, error, serviceSentence } = value;
  return isNumber(stepIndex) && [stepName, kind, reasonId ?? '', error, serviceSentence ?? ''].every(isText);
}

function isSkip(value: unknown): value is RunFileSkip {
  if (!isObject(value)) return false;
  const { stepIndex, stepName, kind, reasonId, reason } = value;
  return isNumber(stepIndex ?? 0) && [stepName ?? '', kind ?? '', reasonId ?? '', reason].every(isText);
}

const isObject = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null;
const isText = (value: unknown): value is string => typeof value === 'string';
const isNumber = (value: unknown): value is number => typeof value === 'number';
