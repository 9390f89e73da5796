/*
 * Hands the cases for the document methods to the runner.
 */
import { METHOD_CASES } from './method-cases';
import { testCases } from './run-cases';

testCases(METHOD_CASES);
