export type NotificationKind = 'error' | 'warning' | 'success' | 'info';

export interface NotificationAction {
  readonly label: string;
  readonly run: () => void;
}

export interface NotifyOptions {
  /** Stays until the person or the code removes it. */
  readonly sticky?: boolean;
  readonly action?: NotificationAction;
}

/** How libraries below the toast queue reach it. */
export interface AppNotifier {
  /** Returns the toast's id. */
  notify(kind: NotificationKind, message: string, options?: NotifyOptions): string;
}
