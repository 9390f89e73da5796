import { Injectable, inject, signal } from '@angular/core';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import type { NotificationAction, NotificationKind, NotifyOptions } from '@orvend/core-utils';

/** How long a toast that isn't sticky stays. */
export const NOTIFICATION_AUTO_DISMISS_MS = 6000;
/** The most toasts at a time; only sticky ones may exceed it. */
export const NOTIFICATION_MAX_VISIBLE = 5;

export interface AppNotification {
  readonly id: string;
  readonly kind: NotificationKind;
  readonly message: string;
  readonly sticky: boolean;
  /** Milliseconds since the epoch. */
  readonly createdAt: number;
  readonly action?: NotificationAction | undefined;
}

/**
 * The window's one queue of toasts. At most one shows for each kind and message, and at most one has a button: the
 * newest. Whoever offers an action removes its toast once the action has succeeded.
 */
@Injectable({ providedIn: 'root' })
export class NotificationStore {
  private readonly analytics = inject(AnalyticsService);
  private readonly visible = signal<readonly AppNotification[]>([]);
  /** One for each visible toast that isn't sticky. */
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();
  private lastId = 0;

  /** Oldest first. */
  readonly notifications = this.visible.asReadonly();

  /** A problem that offers an action stays until it is answered, unless the caller decides. Returns the toast's id. */
  notify(kind: NotificationKind, message: string, options: NotifyOptions = {}): string {
    const { action, sticky = !!action && (kind === 'error' || kind === 'warning') } = options;
    const shown = this.visible().find((toast) => toast.kind === kind && toast.message === message);
    const id = shown
      ? this.merge(shown, { sticky: shown.sticky || sticky, action: action ?? shown.action })
      : this.append({ id: this.nextId(), kind, message, sticky, createdAt: Date.now(), action });
    // The usage event leaves out the message, which holds names and paths.
    this.analytics.track(AnalyticsEventName.ToastShown, {
      type: kind,
      sticky,
      message_id: id,
      deduped: shown !== undefined,
    });
    return id;
  }

  dismiss(id: string): void {
    this.stopTimer(id);
    if (this.visible().some((toast) => toast.id === id)) {
      this.visible.update((toasts) => toasts.filter((toast) => toast.id !== id));
    }
  }

  clear(): void {
    for (const id of this.timers.keys()) {
      this.stopTimer(id);
    }
    this.visible.set([]);
  }

  /** The toast stays, so that a failed action can be tried again. */
  runAction(id: string): void {
    const toast = this.visible().find((candidate) => candidate.id === id);
    if (!toast?.action) return;
    this.analytics.track(AnalyticsEventName.ToastActionClicked, {
      message_id: id,
      type: toast.kind,
      action: toast.action.label,
    });
    toast.action.run();
  }

  private append(toast: AppNotification): string {
    if (toast.action) {
      this.dismissActionToasts();
    }
    const oldest = this.visible().find(({ sticky }) => !sticky);
    if (oldest && this.visible().length >= NOTIFICATION_MAX_VISIBLE) {
      this.dismiss(oldest.id);
    }
    this.visible.update((toasts) => [...toasts, toast]);
    this.restartTimer(toast);
    return toast.id;
  }

  /** A repeat never weakens a toast; one that gains a button is announced again, under a new id. */
  private merge(shown: AppNotification, change: Pick<AppNotification, 'sticky' | 'action'>): string {
    let merged = { ...shown, ...change };
    if (merged.action && !shown.action) {
      this.stopTimer(shown.id);
      this.dismissActionToasts();
      merged = { ...merged, id: this.nextId(), createdAt: Date.now() };
    }
    if (merged.sticky !== shown.sticky || merged.action !== shown.action) {
      this.visible.update((toasts) => toasts.map((toast) => (toast === shown ? merged : toast)));
    }
    this.restartTimer(merged);
    return merged.id;
  }

  private dismissActionToasts(): void {
    for (const { id, action } of this.visible()) {
      if (action) {
        this.dismiss(id);
      }
    }
  }

  private restartTimer({ id, sticky }: AppNotification): void {
    this.stopTimer(id);
    if (!sticky) {
      this.timers.set(
        id,
        setTimeout(() => this.dismiss(id), NOTIFICATION_AUTO_DISMISS_MS),
      );
    }
  }

  private stopTimer(id: string): void {
    clearTimeout(this.timers.get(id));
    this.timers.delete(id);
  }

  private nextId(): string {
    return `notification-${++this.lastId}`;
  }
}
