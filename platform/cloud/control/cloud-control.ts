import type { IncomingMessage, ServerResponse } from 'node:http';

/** The kinds of requests that the log distinguishes and for which faults can be ordered. */
export type Exchange =
  | 'identity.discovery'
  | 'identity.keys'
  | 'identity.authorization'
  | 'identity.token'
  | 'identity.revocation'
  | 'identity.redirect-page'
  | 'documents.health'
  | 'documents.submit'
  | 'documents.poll'
  | 'documents.result'
  | 'documents.download'
  | 'assistant.messages'
  | 'assistant.status'
  | 'usage-events.batch'
  | 'other';

export interface LoggedRequest {
  exchange: Exchange;
  method: string;
  /** Path and query. */
  url: string;
  /** Names in lower case. */
  headers: Record<string, string>;
  /** What a service read from the body: form fields, the parts of a document request, or JSON; else its text. */
  body?: unknown;
  /** Null until the request is answered. */
  status: number | null;
  /** Milliseconds since the epoch. */
  receivedAt: number;
}

export type Misbehaviour =
  /** Answers with this instead of the service; wrong headers are possible, such as a false `content-length`. */
  | { kind: 'answer'; status: number; headers?: Record<string, string>; body?: string | object }
  /** Takes the request and never answers. */
  | { kind: 'silence' }
  /** Closes the connection without an answer. */
  | { kind: 'hang-up' }
  /** Answers as usual, but late. */
  | { kind: 'delay'; ms: number }
  /** Answers as usual, and closes the connection after so many bytes of the body. */
  | { kind: 'cut'; afterBytes: number }
  /** Only for `documents.submit` with `Prefer: respond-async`. */
  | ({ kind: 'job' } & JobBehaviour);

/** Writes the whole answer itself. Functions can't be sent, so only tests in the services' own process can use it. */
export type OwnAnswer = (response: ServerResponse, request: IncomingMessage) => unknown;

export interface JobBehaviour {
  /** The job reports progress for at least this long. */
  takesMs?: number;
  /** `Location` of the 202; null leaves it out. */
  statusLocation?: string | null;
  /** The address of the result that the finished job reports; null leaves it out. */
  resultLocation?: string | null;
  /** How the job reports its end: with a redirect and a snapshot (the default), only a redirect, or only a snapshot. */
  end?: 'redirect' | 'bare-redirect' | 'snapshot';
  /** Ends like this instead of doing the work. */
  outcome?: 'failed' | 'canceled';
  /** Answers 200 with the result instead of 202. */
  answersAtOnce?: boolean;
}

export interface Strikes {
  /** How many requests are affected; without it, all of them until `behave` is called. */
  times?: number;
  /** How many requests pass before the first is hit. */
  after?: number;
}

/**
 * One answer of the assistant: its lines as they go over the wire, or an error answer. After its lines it may fall
 * silent with the connection open, or lose the connection.
 */
export type ScriptedAnswer =
  | { lines: (object | string)[]; pauseMs?: number; ending?: 'silence' | 'cut' }
  | { status: number; body?: string | { status: number; type: string; title: string } };

export interface Person {
  name: string;
  email: string;
}

export interface Tokens {
  accessToken: string;
  refreshToken: string;
}

/** What tests can ask of the services and change in them, from the same process or another one. */
export interface CloudControl {
  /** The latest requests, oldest first; `exchange` picks one kind. */
  requests(exchange?: Exchange): Promise<LoggedRequest[]>;
  forgetRequests(): Promise<void>;
  /** Orders a fault. Of several faults for a request, the one that was ordered first applies. */
  misbehave(exchange: Exchange | 'all', how: Misbehaviour, strikes?: Strikes): Promise<void>;
  /** Removes all faults and the remaining answers of the assistant. */
  behave(): Promise<void>;
  /** Makes the assistant give these answers, one for each request, before it works by itself again. */
  scriptAssistant(answers: ScriptedAnswer[]): Promise<void>;
  /** The stored batches of usage events, oldest first. */
  usageBatches(): Promise<unknown[]>;
  /** Signs a person in without a browser. */
  tokensFor(person: Person): Promise<Tokens>;
  /** Every access token given out so far is refused from now on; refresh tokens stay good. */
  expireAccessTokens(): Promise<void>;
  /** Whether a refresh token is neither used up nor revoked. */
  acceptsRefreshToken(refreshToken: string): Promise<boolean>;
}

export interface InProcessControl extends CloudControl {
  misbehave(exchange: Exchange | 'all', how: Misbehaviour | OwnAnswer, strikes?: Strikes): Promise<void>;
}
