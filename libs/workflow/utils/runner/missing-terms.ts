import { quotedWords, RunEventType } from '@orvend/core-utils';
import * as z from 'zod';
import type { FileTracker } from './file-tracker';
import type { Run, RunStep } from './run';

const members = z.record(z.string(), z.unknown()).catch({});
/** One entry for each search term, in their order. */
const results = z.array(z.object({ matches: z.array(z.unknown()) })).catch([]);

/** Reports search terms that a document doesn't contain. Nobody would miss them where others were found. */
export function reportMissingTerms(run: Run, step: RunStep, file: FileTracker, payload: unknown): void {
  const answer = members.parse(payload);
  const key = step.block.boundingBoxConfig.responseKey.split('|').find((name) => name in answer) ?? '';
  const found = results.parse(answer[key]);
  const terms = (step.parameterValues['texts'] ?? '').split(',').flatMap((term) => term.trim() || []);
  // Without an answer for each term, nobody can tell which ones are missing.
  if (found.length !== terms.length) return;
  const missing = terms.filter((_, index) => found[index]?.matches.length === 0);
  if (missing.length === 0) return;
  run.emit({
    type: RunEventType.RUN_LOG,
    message: `Step ${step.index + 1}: ${step.block.name} didn't find ${quotedWords(missing)} in ${file.fileName}`,
    notFound: { stepIndex: step.index, fileIndex: file.index, fileName: file.fileName, terms: missing },
  });
}
