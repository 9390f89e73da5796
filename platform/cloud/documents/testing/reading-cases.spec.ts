/*
 * Hands the list of reading cases to the shared runner.
 */
import { READING_CASES } from './reading-cases';
import { testCases } from './run-cases';

testCases(READING_CASES);
