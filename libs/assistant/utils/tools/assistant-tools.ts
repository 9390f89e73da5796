import type { LlmToolDefinition } from '@orvend/bridge-contract';
import { DATA_STEPS_ENABLED, MERGE_ORDER_REVIEW_ENABLED, PAUSE_FOR_REVIEW_ENABLED } from '@orvend/core-utils';
import { ALL_ASSISTANT_TOOLS, PAUSE_ONLY } from './tool-definitions';
import { DATA_TOOLS, REVIEW_TOOL } from './tool-names';

/** The tools for a build with these features. Their descriptions don't mention disabled features. */
export function assistantToolsFor(
  dataStepsEnabled = DATA_STEPS_ENABLED,
  pauseForReviewEnabled = PAUSE_FOR_REVIEW_ENABLED,
  mergeOrderReviewEnabled = MERGE_ORDER_REVIEW_ENABLED,
): readonly LlmToolDefinition[] {
  return ALL_ASSISTANT_TOOLS.flatMap((tool) => {
    if (DATA_TOOLS.has(tool.name)) return dataStepsEnabled ? tool : [];
    if (tool.name !== REVIEW_TOOL) return tool;
    if (!pauseForReviewEnabled) return [];
    return mergeOrderReviewEnabled ? tool : PAUSE_ONLY;
  });
}

/** Created once, since every request sends the same tools. */
export const ASSISTANT_TOOLS = assistantToolsFor();
