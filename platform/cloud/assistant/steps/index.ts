/*
 * Joins the rows of the separate tables into one flat list and finds a row in it by its id.
 */
import { CONVERT_ROWS } from './convert-rows';
import { OPTIMIZE_ROWS } from './optimize-rows';
import { ORGANIZE_ROWS } from './organize-rows';
import { PROTECT_ROWS } from './protect-rows';
import { REDACT_ROWS } from './redact-rows';
import type { StepRow } from './step-row';

export type { StepRow, Values } from './step-row';

export const STEP_ROWS: readonly StepRow[] = [
  OPTIMIZE_ROWS,
  ORGANIZE_ROWS,
  PROTECT_ROWS,
  REDACT_ROWS,
  CONVERT_ROWS,
].flat();

/**
 * Undefined for an unknown id; if two tables shared an id, the earlier table's row would win.
 */
export const rowOf = (id: string): StepRow | undefined => STEP_ROWS.find((row) => row.id === id);

/** What finds the places that Redact blacks out. */
export const FINDERS: readonly string[] = ['extract-pii', 'extract-text-bounding-boxes'];
