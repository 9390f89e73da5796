import type { OpenedStep } from './opened-step';
import { isKnownStep } from './opened-step';

/** The parameters that name a file which a step reads beside the documents. */
const FILE_PARAMETERS = ['dataSourcePath', 'secondFilePath'] as const;

/** What has to be there when a run starts. A path that comes from a data row is known only then. */
export function stepFilesOf(steps: readonly OpenedStep[]): string[] {
  return steps.filter(isKnownStep).flatMap(({ parameterValues }) =>
    FILE_PARAMETERS.flatMap((name) => {
      const path = parameterValues[name]?.trim();
      return path && !path.includes('{{') ? path : [];
    }),
  );
}
