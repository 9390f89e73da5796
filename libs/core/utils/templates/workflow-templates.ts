import { DATA_STEPS_ENABLED, isStepOffered } from '../constants/release-flags';
import type { WorkflowDocument } from '../models/workflow';
import { getBlockByMethod } from '../tool-catalog/block-lookup';
import { ADVISORY_TEMPLATES } from './advisory-templates';
import { AUDIT_TEMPLATES } from './audit-templates';
import { ALL_CURATED_WORKFLOW_TEMPLATES } from './curated-templates';
import { DEALS_TEMPLATES } from './deals-templates';
import { GENERAL_TEMPLATES } from './general-templates';
import { LEGAL_TEMPLATES } from './legal-templates';
import { RISK_TEMPLATES } from './risk-templates';
import { TAX_TEMPLATES } from './tax-templates';

export const ALL_EXISTING_WORKFLOW_TEMPLATES: readonly WorkflowDocument[] = [
  ...GENERAL_TEMPLATES,
  ...AUDIT_TEMPLATES,
  ...TAX_TEMPLATES,
  ...ADVISORY_TEMPLATES,
  ...LEGAL_TEMPLATES,
  ...RISK_TEMPLATES,
  ...DEALS_TEMPLATES,
];

/** One step that is not offered hides its whole template: nobody gets a template with a step missing. */
export function filterOfferedTemplates(
  templates: readonly WorkflowDocument[],
  dataStepsEnabled = DATA_STEPS_ENABLED,
): readonly WorkflowDocument[] {
  return templates.filter((template) =>
    template.steps.every(({ blockMethod, blockName }) => {
      const block = getBlockByMethod(blockMethod, blockName);
      return !block || isStepOffered(block.id, dataStepsEnabled);
    }),
  );
}

/** For Home and the Workflows page, in the order in which people see them. */
export const CURATED_WORKFLOW_TEMPLATES = filterOfferedTemplates(ALL_CURATED_WORKFLOW_TEMPLATES);

/** For the step library. */
export const WORKFLOW_TEMPLATES = filterOfferedTemplates([
  ...ALL_EXISTING_WORKFLOW_TEMPLATES,
  ...ALL_CURATED_WORKFLOW_TEMPLATES,
]);
