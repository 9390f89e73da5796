import type { ApiBlock } from '../models/block';
import { CONVERT_BLOCKS } from './convert-blocks';
import { DATA_BLOCKS } from './data-blocks';
import { EXTRACT_BLOCKS } from './extract-blocks';
import { OPTIMIZE_BLOCKS } from './optimize-blocks';
import { ORGANIZE_BLOCKS } from './organize-blocks';
import { PROTECT_BLOCKS } from './protect-blocks';
import { REDACT_BLOCKS } from './redact-blocks';

/** Every built-in step. Lookups return the first match in this order. */
export const TOOL_CATALOG: readonly ApiBlock[] = [
  ...DATA_BLOCKS,
  ...OPTIMIZE_BLOCKS,
  ...ORGANIZE_BLOCKS,
  ...PROTECT_BLOCKS,
  ...REDACT_BLOCKS,
  ...CONVERT_BLOCKS,
  ...EXTRACT_BLOCKS,
];
