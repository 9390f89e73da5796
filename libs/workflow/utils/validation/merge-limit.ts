/** The cloud refuses to merge more documents than this. */
export const MAX_MERGE_FILES = 25;

/** "has" before a run, "had" after one. */
export function mergeLimitMessage(fileCount: number, tense: 'has' | 'had'): string {
  return `Merges up to ${MAX_MERGE_FILES} files. This folder ${tense} ${fileCount}.`;
}
