import { afterAll, beforeAll, describe, it } from 'vitest';
import { ARCHIVE_CASES } from '../testing/archive-cases';
import { CONVERSION_CASES } from '../testing/conversion-cases';
import { LETTER_CASES } from '../testing/letter-cases';
import { METHOD_CASES } from '../testing/method-cases';
import { READING_CASES } from '../testing/reading-cases';
import { REDACTION_CASES } from '../testing/redaction-cases';
import { startCases } from '../testing/run-cases';
import type { CaseRunner } from '../testing/run-cases';
import { SLIDE_CASES } from '../testing/slide-cases';

/** `e2e/steps/methods` tries them all and measures each, which takes some minutes. */
const all = process.env['ORVEND_ALL_CASES'] !== undefined;

describe('document methods', () => {
  let cases: CaseRunner;
  beforeAll(async () => {
    cases = await startCases();
  });
  afterAll(() => cases.close());

  const test = all ? it : it.concurrent;
  const wanted = [
    ...[...METHOD_CASES, ...ARCHIVE_CASES, ...REDACTION_CASES],
    ...[...LETTER_CASES, ...CONVERSION_CASES, ...SLIDE_CASES, ...READING_CASES],
  ];
  test.for(wanted.filter(({ isQuick }) => all || isQuick))('$method: $name', (entry) => cases.run(entry));
});
