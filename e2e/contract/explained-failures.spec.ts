import { describeRunReason, RUN_REASON_IDS } from '@orvend/core-utils';
import { expect, it } from 'vitest';
import { explainRun } from '../../platform/cloud/assistant/run-problems';

it('has each reason why documents fail explained by the assistant on this machine', () => {
  const unexplained = RUN_REASON_IDS.map((id) => describeRunReason(id).title).filter((title) => {
    const { text } = explainRun(`- 1 file failed at step 1 (OCR): ${title}.`, {});
    return text === `1 file: ${title}.`;
  });
  // Here the recorded message says what is wrong.
  expect(unexplained).toEqual([describeRunReason('step-refused').title]);
});
