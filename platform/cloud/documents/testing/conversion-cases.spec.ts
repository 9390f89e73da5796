/*
 * Hands the cases for conversions to the shared runner.
 */
import { CONVERSION_CASES } from './conversion-cases';
import { testCases } from './run-cases';

testCases(CONVERSION_CASES);
