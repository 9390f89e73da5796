export interface LogLine {
  readonly level: 'debug' | 'info' | 'warn' | 'error';
  readonly message: string;
  readonly data?: unknown;
}

export interface RunLog {
  /** The run's id in the history. */
  readonly id: string;
  /** A long log comes in parts, one after the other. */
  readonly content: string;
  /** How many characters the parts before it had. */
  readonly from: number;
}

/** The outcome of what an event reports; without one it counts as succeeded. */
export type AnalyticsEventStatus = 'requested' | 'succeeded' | 'failed' | 'cancelled';

export interface AnalyticsEventMessage {
  /** One of the catalogue; events of other names are not counted. */
  readonly name: string;
  readonly state?: AnalyticsEventStatus;
  readonly properties?: Readonly<Record<string, string | number | boolean>>;
}

export interface AnalyticsSessionInfo {
  readonly sessionId: string;
  /** Unix milliseconds; null when the installation's identifier doesn't tell. */
  readonly installedAt: number | null;
}
