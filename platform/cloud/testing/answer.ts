import type { Misbehaviour, OwnAnswer } from '..';

export type Answer = Misbehaviour | OwnAnswer;

/** What most tests answer: a status, a body (JSON unless it is a text) and headers. */
export const answer = (status: number, body: string | object = '', headers: Record<string, string> = {}): Answer => ({
  kind: 'answer',
  status,
  body,
  headers,
});

/** Takes the request and says nothing. */
export const silence: Answer = { kind: 'silence' };
