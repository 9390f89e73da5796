/*
 * Hands the cases of placed text to the shared runner.
 */
import { PLACED_CASES } from './placed-cases';
import { testCases } from './run-cases';

testCases(PLACED_CASES);
