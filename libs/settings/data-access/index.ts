export type {
  VerifyResult,
  WatchCatchupItem,
  WatchFolderStatus,
  WatchSaveOutcome,
  WatchTriggeredEvent,
} from '@orvend/bridge-contract';
export { AuthStore } from './auth-store';
export type { VerifyState } from './auth-store';
export { AuthService } from './auth.service';
export { DiagnosticsService } from './diagnostics.service';
export { readableError } from './error-text';
export { SettingsStore } from './settings-store';
export { SettingsService } from './settings.service';
export type { PreferenceKey } from './settings.service';
export { WatchFolderService } from './watch-folder.service';
