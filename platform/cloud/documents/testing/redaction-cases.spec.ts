/*
 * Hands the list of redaction cases to the shared runner.
 */
import { REDACTION_CASES } from './redaction-cases';
import { testCases } from './run-cases';

testCases(REDACTION_CASES);
