/** On the banner of a finished run. */
export function retryLabel(fileCount?: number): string {
  if (fileCount === undefined) return 'Retry';
  return fileCount === 1 ? 'Retry this file' : `Retry the ${fileCount} files`;
}

/** On a group of problem files, whose heading already carries the count. */
export function retryGroupLabel(fileCount?: number): string {
  if (fileCount === undefined) return 'Retry';
  return fileCount === 1 ? 'Retry this one' : `Retry these ${fileCount}`;
}

export function runTheRestLabel(remainingCount?: number): string {
  return remainingCount === undefined ? 'Run the rest' : `Run the other ${remainingCount}`;
}

/** At the head of a run's details. A run that stopped early also left documents it never reached. */
export function runAgainLabel(fileCount: number, allFailed: boolean): string {
  if (!allFailed) return runTheRestLabel(fileCount);
  return fileCount === 1 ? 'Run again for the failed file' : `Run again for ${fileCount} failed`;
}
