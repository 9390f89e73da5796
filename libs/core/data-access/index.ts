export type { AppNotifier, NotificationKind, NotifyOptions } from '@orvend/core-utils';
export { ConnectivityStore, OFFLINE_STRIKES } from './connectivity-store';
export { GlobalErrorHandler, PAGE_LOG_TAG } from './global-error-handler';
export { NOTIFICATION_AUTO_DISMISS_MS, NOTIFICATION_MAX_VISIBLE, NotificationStore } from './notification-store';
export type { AppNotification } from './notification-store';
export { SignInService } from './sign-in.service';
export { ThemeService } from './theme.service';
