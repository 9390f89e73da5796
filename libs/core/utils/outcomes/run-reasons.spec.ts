/*
 * Checks how reason ids and the facts known of a run become the texts and fix buttons that a user
 * sees. Some tests go through every id, so a newly added reason is covered without a change here;
 * others pin the wording and the fix of single reasons. Facts are left out on purpose in several
 * places, because each wording has to read well without them.
 */
import { describe, expect, it } from 'vitest';
import type { RunReasonId } from './run-reasons';
import { describeRunReason, isInformationalReason, isSkipReason, RUN_REASON_IDS } from './run-reasons';

describe('run reasons', () => {
  it('never show a fact that is missing', () => {
    // No facts are passed, so each reason must fall back on general words; the pattern also
    // catches a variable's braces left in the text.
    for (const id of RUN_REASON_IDS) {
      const { title, explanation, then, fix } = describeRunReason(id);
      expect(title && explanation).toBeTruthy();
      expect([title, explanation, then ?? '', fix?.label ?? ''].join()).not.toMatch(/undefined|NaN|\{\{/);
    }
  });

  it('count as a skip, or as nothing worth an alarm, only where they are', () => {
    // The ids come in the order in which the reasons are declared. A reason that joins either
    // group has to be added here.
    expect(RUN_REASON_IDS.filter(isSkipReason)).toEqual(['format-not-supported', 'nothing-to-redact']);
    expect(RUN_REASON_IDS.filter(isInformationalReason)).toEqual(['nothing-to-redact']);
  });

  it('name the step, and open it at the right place', () => {
    expect(describeRunReason('password-protected', { stepNumber: 2 })).toMatchObject({
      explanation: "Step 2 can't change protected files.",
      fix: { kind: 'add-step', label: 'Add Unprotect PDF', blockName: 'Unprotect PDF', beforeStepNumber: 2 },
    });
    // Steps count from 1, so 0 is treated like an unknown step and the fix names none.
    expect(describeRunReason('wrong-password', { stepNumber: 0 }).fix).toEqual({
      kind: 'open-setting',
      label: 'Change the password',
      field: 'password',
    });
    expect(describeRunReason('nothing-to-redact', { stepNumber: 2 }).fix).toEqual({
      kind: 'open-setting',
      label: 'Check what step 2 looks for',
      stepNumber: 2,
    });
  });

  it('suggest a converter where there is one', () => {
    const facts = { stepNumber: 2, formatLabel: 'Word' };
    expect(describeRunReason('format-not-supported', { ...facts, converterName: 'Word to PDF' })).toMatchObject({
      title: "Skipped: step 2 can't open Word files",
      then: 'Add "Word to PDF" first to include them.',
      fix: { kind: 'add-step', label: 'Add "Word to PDF" first', blockName: 'Word to PDF', beforeStepNumber: 2 },
    });
    // Without a converter the `then` key must be absent altogether, not merely undefined.
    const without = describeRunReason('format-not-supported', facts);
    expect(without).not.toHaveProperty('then');
    expect(without.fix).toEqual({ kind: 'show-in-folder', label: 'Show in folder' });
  });

  it('name the row and the variable only together', () => {
    // A row number alone isn't enough: the title then falls back to the general sentence.
    const title = (facts: object) => describeRunReason('unresolved-variable', facts).title;
    expect(title({ rowNumber: 12, variableName: 'email' })).toBe('Row 12 has no value for {{email}}');
    expect(title({ rowNumber: 12 })).toBe('A row has no value for one of the variables');
  });

  it('read like the fallback when a newer version stored them', () => {
    // "constructor" is a name that every plain object inherits, so a simple lookup would find a
    // function that is no reason. The unknown id itself is kept in the view.
    for (const id of ['from-the-future', 'constructor'] as unknown as RunReasonId[]) {
      expect(describeRunReason(id, { fileCount: 3 })).toEqual({
        ...describeRunReason('ostrel-failed', { fileCount: 3 }),
        id,
      });
    }
  });
});
