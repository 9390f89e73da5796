/** A network drive that has to start its disks needs some ten seconds; a disconnected one may never answer. */
const PATIENCE_MS = 15_000;

export class SilentDriveError extends Error {
  constructor() {
    super('The drive does not answer');
  }
}

let givenUp = 0;

/** The number of calls that were given up and still hold a thread each. */
export const callsGivenUp = (): number => givenUp;

/** Fails when a call to the file system takes too long. */
export async function inTime<T>(call: Promise<T>, patienceMs = PATIENCE_MS): Promise<T> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => {
      givenUp++;
      const comeBack = (): void => {
        givenUp--;
      };
      call.then(comeBack, comeBack);
      reject(new SilentDriveError());
    }, patienceMs);
  });
  try {
    return await Promise.race([call, late]);
  } finally {
    clearTimeout(timer);
  }
}

/** Turns an error into null, except that of a silent drive: there the next question would only wait as well. */
export function orNull(error: unknown): null {
  if (error instanceof SilentDriveError) throw error;
  return null;
}
