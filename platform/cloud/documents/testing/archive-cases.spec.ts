/*
 * Hands the cases for archive files to the shared runner.
 */
import { ARCHIVE_CASES } from './archive-cases';
import { testCases } from './run-cases';

testCases(ARCHIVE_CASES);
