/*
 * Hands the cases about letters and fonts to the runner.
 */
import { LETTER_CASES } from './letter-cases';
import { testCases } from './run-cases';

testCases(LETTER_CASES);
