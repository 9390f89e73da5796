/** A network drive that wakes its disks needs some ten seconds; one that is gone may never answer. */
const PATIENCE_MS = 15_000;

export class SilentDriveError extends Error {
  constructor() {
    super('The drive does not answer');
  }
}

let givenUp = 0;

/** Calls that nobody waits for any more, and that hold a thread each. */
export const callsGivenUp = (): number => givenUp;

/** Fails when the system doesn't answer a call. */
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

/** For what can't be looked at. A silent drive is another matter: the next question would wait for it as well. */
export function orNull(error: unknown): null {
  if (error instanceof SilentDriveError) throw error;
  return null;
}
