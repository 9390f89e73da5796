import type { IncomingMessage, ServerResponse } from 'node:http';

/** The exchanges that the log names and that can be told to misbehave. */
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
  /** Null until it was answered, and for good when it never was. */
  status: number | null;
  /** Milliseconds since the epoch. */
  receivedAt: number;
}

export type Misbehaviour =
  /** Answers with this instead; give a wrong `content-length`, a foreign `location` or a web page as you like. */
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

/** Writes the whole answer itself. A function can't travel, so only tests in the services' own process have it. */
export type OwnAnswer = (response: ServerResponse, request: IncomingMessage) => unknown;

export interface JobBehaviour {
  /** The job reports progress for at least this long. */
  takesMs?: number;
  /** `Location` of the 202; null leaves it out. */
  statusLocation?: string | null;
  /** Where the finished job says its result is; null leaves it out. */
  resultLocation?: string | null;
  /** How the status address tells the end: a redirect with a snapshot (as usual), one without, or a snapshot alone. */
  end?: 'redirect' | 'bare-redirect' | 'snapshot';
  /** Ends like this instead of doing the work. */
  outcome?: 'failed' | 'canceled';
  /** Answers 200 with the result instead of 202. */
  answersAtOnce?: boolean;
}

export interface Strikes {
  /** How many requests it hits; all of them until `behave` when left out. */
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

/** What a test may see of the services and do to them, in process and from outside alike. */
export interface CloudControl {
  /** The latest requests, oldest first; `exchange` picks one kind. */
  requests(exchange?: Exchange): Promise<LoggedRequest[]>;
  forgetRequests(): Promise<void>;
  /** Rules are asked in the order given; the first that still strikes wins. */
  misbehave(exchange: Exchange | 'all', how: Misbehaviour, strikes?: Strikes): Promise<void>;
  /** Drops every rule and what is left of the assistant's script. */
  behave(): Promise<void>;
  /** The assistant gives these answers, one for each request, before it thinks for itself again. */
  scriptAssistant(answers: ScriptedAnswer[]): Promise<void>;
  /** Bodies of the batches of usage events kept so far, oldest first. */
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
