/*
 * Checks the template lists against the step catalogue and the release filter. The first two tests
 * cover every template, offered or not, so a mistake in a hidden one still shows.
 */
import { describe, expect, it } from 'vitest';
import { getBlockByMethod } from '../tool-catalog';
import { ALL_CURATED_WORKFLOW_TEMPLATES } from './curated-templates';
import {
  ALL_EXISTING_WORKFLOW_TEMPLATES,
  CURATED_WORKFLOW_TEMPLATES,
  filterOfferedTemplates,
  WORKFLOW_TEMPLATES,
} from './workflow-templates';

const ALL = [...ALL_EXISTING_WORKFLOW_TEMPLATES, ...ALL_CURATED_WORKFLOW_TEMPLATES];

describe('workflow templates', () => {
  it('set only values that their steps understand', () => {
    for (const step of ALL.flatMap((template) => template.steps)) {
      const block = getBlockByMethod(step.blockMethod, step.blockName);
      for (const [name, value] of Object.entries(step.parameterValues)) {
        const parameter = block?.parameters.find((candidate) => candidate.name === name);
        // A parameter's choices are its options or, failing that, the types of all its PII groups;
        // with neither, any text passes.
        const choices = parameter?.options ?? parameter?.piiGroups?.flatMap((group) => group.types);
        expect(parameter, `${step.blockName}: ${name}`).toBeDefined();
        // Joined values are checked one by one: `print,copy,print-hq` must give three known
        // choices.
        if (choices) expect(choices).toEqual(expect.arrayContaining(value.split(',')));
      }
    }
  });

  it('share neither steps nor values, ids nor names', () => {
    const steps = ALL.flatMap((template) => template.steps);
    // A set compares objects by identity, so two steps with equal values still count as two, while
    // one record used twice makes the set smaller.
    expect(new Set(steps.map((step) => step.parameterValues)).size).toBe(steps.length);
    expect(new Set(ALL.map((template) => template.id)).size).toBe(ALL.length);
    expect(new Set(ALL.map((template) => template.name)).size).toBe(ALL.length);
  });

  it('disappear as a whole when one of their steps is not offered', () => {
    const names = WORKFLOW_TEMPLATES.map((template) => template.name);
    expect(names).toContain('Merge & Protect');
    expect(names).not.toContain('Extract Tables');
    expect(CURATED_WORKFLOW_TEMPLATES.map((template) => template.name)).toEqual([
      'Archive invoices',
      'Compress and combine',
      'Make scans searchable',
      'Share safely',
      'Brand and protect',
    ]);
    // With data steps enabled nothing is hidden, so the filter must return the full list in the
    // same order.
    expect(filterOfferedTemplates(ALL, true)).toEqual(ALL);
  });

  it('are judged by what a former step name means now', () => {
    const [template] = ALL;
    const withStep = (blockMethod: string, blockName: string) => [
      { ...template!, steps: [{ blockMethod, blockName, parameterValues: {} }] },
    ];
    expect(filterOfferedTemplates(withStep('tables', 'Extract Tables'))).toEqual([]);
    // A name that matches no block gives `undefined`, and the filter keeps such a template.
    expect(filterOfferedTemplates(withStep('tables', 'Never A Step'))).toHaveLength(1);
  });
});
