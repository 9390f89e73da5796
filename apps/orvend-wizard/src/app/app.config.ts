/*
 * Sets up the application without zone.js and connects the tokens of the shared libraries to
 * services of this app. Workflows thus load and save through the bridge, and export and import go
 * to `WorkflowPortService`, while the libraries know only the tokens. `useExisting` shares the one
 * instance that others inject too, so a notice sent through `APP_NOTIFIER` lands in the same store
 * that the window shows.
 */
import { LiveAnnouncer } from '@angular/cdk/a11y';
import {
  ErrorHandler,
  inject,
  provideBrowserGlobalErrorListeners,
  provideZonelessChangeDetection,
} from '@angular/core';
import type { ApplicationConfig } from '@angular/core';
import { TitleStrategy, provideRouter, withHashLocation } from '@angular/router';
import { BridgeService } from '@orvend/bridge-data-access';
import { GlobalErrorHandler, NotificationStore } from '@orvend/core-data-access';
import { APP_NOTIFIER, WORKFLOW_EXPORT_HANDLER, WORKFLOW_IMPORT_HANDLER, WORKFLOW_STORAGE } from '@orvend/shared-utils';
import type { SavedWorkflowEntry, WorkflowStorage } from '@orvend/shared-utils';
import { appRoutes } from './app.routes';
import { PageTitleStrategy } from './page-title-strategy';
import { PatientAnnouncer } from './patient-announcer';
import { WorkflowPortService } from './workflow-port/workflow-port.service';

export const appConfig: ApplicationConfig = {
  providers: [
    provideZonelessChangeDetection(),
    provideRouter(appRoutes, withHashLocation()),
    { provide: TitleStrategy, useExisting: PageTitleStrategy },
    { provide: LiveAnnouncer, useClass: PatientAnnouncer },
    // Brings rejections that nobody handled to the error handler.
    provideBrowserGlobalErrorListeners(),
    { provide: ErrorHandler, useClass: GlobalErrorHandler },
    { provide: APP_NOTIFIER, useExisting: NotificationStore },
    { provide: WORKFLOW_STORAGE, useFactory: workflowStorage },
    { provide: WORKFLOW_EXPORT_HANDLER, useFactory: exportHandler },
    { provide: WORKFLOW_IMPORT_HANDLER, useFactory: importHandler },
  ],
};

/**
 * Angular calls the factory without arguments, so the default value injects the service while that
 * is still allowed.
 */
function workflowStorage(bridge = inject(BridgeService)): WorkflowStorage {
  return {
    load: async () => {
      const stored = await bridge.invoke('settings:get', 'savedWorkflows');
      // Anything but a list counts as nothing stored.
      return Array.isArray(stored) ? stored : null;
    },
    // The stored object becomes a map of its keys; a missing one gives an empty map, never null.
    loadLatePasswords: async () =>
      new Map(Object.entries((await bridge.invoke('settings:get', 'latePasswords')) ?? {})),
    save: (savedWorkflows) => bridge.invoke('settings:set', { savedWorkflows }),
  };
}

function exportHandler(port = inject(WorkflowPortService)) {
  return (entry: SavedWorkflowEntry) => port.exportWorkflow(entry);
}

function importHandler(port = inject(WorkflowPortService)) {
  return () => port.importWorkflow();
}
