import { Problem } from '../http';

/** An error answer in the documents service's form: `title` names the kind, `detail` is for the person. */
export function refusal(status: number, type: string, title: string, detail: string): Problem {
  return new Problem(status, { type, title, status, detail });
}

export const invalidRequest = (detail: string): Problem => refusal(400, 'InvalidRequest', 'Invalid request', detail);

export const notFound = (): Problem =>
  refusal(404, 'NotFound', 'Not found', 'There is nothing at this address, or no longer.');

/** Why work was stopped before its end. */
export const canceled = (detail: string): Problem => refusal(409, 'Canceled', 'The work was stopped', detail);
