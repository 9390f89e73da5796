import * as z from 'zod';

type Members = Readonly<Record<string, unknown>>;

/** The cloud's description of a failure; its members stand at the top or under `error`. */
export interface Problem {
  readonly type: unknown;
  readonly top: Members;
  readonly error: Members;
}

const MEMBERS = z.record(z.string(), z.unknown()).catch({});

/** Undefined for a body that isn't JSON. */
export function readProblem(body: string): Problem | undefined {
  let json: unknown;
  try {
    json = JSON.parse(body);
  } catch {
    return undefined;
  }
  const top = MEMBERS.parse(json);
  const error = MEMBERS.parse(top['error']);
  return { type: top['type'] ?? error['type'], top, error };
}
