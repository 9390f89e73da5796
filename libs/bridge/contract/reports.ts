export interface LogLine {
  readonly level: 'debug' | 'info' | 'warn' | 'error';
  readonly message: string;
  readonly data?: unknown;
}

export interface RunLog {
  /** The run's id in History. */
  readonly id: string;
  /** A part of the log. Long logs are sent in several parts. */
  readonly content: string;
  /** Number of characters in all previous parts. */
  readonly from: number;
}

/** The outcome of the reported action; "succeeded" if missing. */
export type AnalyticsEventStatus = 'requested' | 'succeeded' | 'failed' | 'cancelled';

export interface AnalyticsEventMessage {
  /** A name from the catalogue of events; any other event is ignored. */
  readonly name: string;
  readonly state?: AnalyticsEventStatus;
  readonly properties?: Readonly<Record<string, string | number | boolean>>;
}

export interface AnalyticsSessionInfo {
  readonly sessionId: string;
  /** Milliseconds since 1970; null if the time of installation is unknown. */
  readonly installedAt: number | null;
}
