/* eslint-disable -- goes away with the module that it stands in for */
import type { AuthStatus } from '../auth';

/** Stands in for `host/analytics`: a client that is switched off. */
export enum AnalyticsEventName {
  /**
   * Each value equals its member's name, so the text that arrives at run time reads the same as
   * the code.
   */
  ApplicationLaunched = 'ApplicationLaunched',
  ApplicationQuit = 'ApplicationQuit',
  RendererCrashed = 'RendererCrashed',
  MainProcessErrored = 'MainProcessErrored',
  SettingChanged = 'SettingChanged',
  SettingsResetToDefaults = 'SettingsResetToDefaults',
  WatchTriggered = 'WatchTriggered',
  Onboarding = 'Onboarding',
  Run = 'Run',
  ApiCallFailed = 'ApiCallFailed',
  AssistantErrored = 'AssistantErrored',
}
export interface AnalyticsClient {
  appLaunched(sinceLaunchMs: number): Promise<void>;
  track(name: AnalyticsEventName, properties?: Record<string, unknown>, state?: number): Promise<void>;
  setPrincipal(principal: object | undefined): void;
  readonly session: { sessionId: string; installedAt: number | null };
}

/**
 * One object without state serves all callers. Its promises are already resolved, so code that
 * awaits them goes on without delay or failure.
 */
const client: AnalyticsClient = {
  appLaunched: () => Promise.resolve(),
  track: () => Promise.resolve(),
  setPrincipal: () => undefined,
  session: { sessionId: '', installedAt: null },
};

export const analytics = (): AnalyticsClient => client;
export const drainAnalyticsSpool = (): void => undefined;
export const flushAnalyticsToDisk = (): void => undefined;
/**
 * Undefined is also what setPrincipal accepts for nobody, so the result can be passed straight on.
 */
export const toAnalyticsPrincipal = (_: AuthStatus): object | undefined => undefined;
export const forwardAuthTransition = (_previous: AuthStatus, _next: AuthStatus, _client: AnalyticsClient): void =>
  undefined;
export const reportOnboardingAbandoned = (
  _completed: boolean,
  _lastStepIndex: number | null,
  _client: AnalyticsClient,
): void => undefined;
/**
 * Empty whatever keys come in, so a caller that loops over the result reports no setting.
 */
export const reportableSettingKeys = (_: readonly string[]): string[] => [];
/**
 * Null for every input, valid or not; callers have to check for it before they read a name.
 */
export const parseRendererEvent = (
  _: unknown,
): { name: AnalyticsEventName; state?: number; properties?: Record<string, unknown> } | null => null;
