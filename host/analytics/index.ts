export { forwardAuthTransition } from './auth-events';
export { AnalyticsEventName } from './event-names';
export { reportOnboardingAbandoned } from './onboarding-abandoned';
export { toAnalyticsPrincipal } from './principal';
export { analytics, configureAnalytics, drainAnalyticsSpool, flushAnalyticsToDisk } from './process-analytics';
export { parseRendererEvent } from './renderer-event';
export { reportableSettingKeys } from './reported-settings';
export { AnalyticsEventState } from './wire-format';
