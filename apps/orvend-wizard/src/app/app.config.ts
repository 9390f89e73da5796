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
import { APP_NOTIFIER, WORKFLOW_STORAGE } from '@orvend/shared-utils';
import type { WorkflowStorage } from '@orvend/shared-utils';
import { appRoutes } from './app.routes';
import { PageTitleStrategy } from './page-title-strategy';

export const appConfig: ApplicationConfig = {
  providers: [
    provideZonelessChangeDetection(),
    provideRouter(appRoutes, withHashLocation()),
    { provide: TitleStrategy, useExisting: PageTitleStrategy },
    // Brings rejections that nobody handled to the error handler.
    provideBrowserGlobalErrorListeners(),
    { provide: ErrorHandler, useClass: GlobalErrorHandler },
    { provide: APP_NOTIFIER, useExisting: NotificationStore },
    { provide: WORKFLOW_STORAGE, useFactory: workflowStorage },
  ],
};

function workflowStorage(bridge = inject(BridgeService)): WorkflowStorage {
  return {
    load: () => bridge.invoke('settings:get', 'savedWorkflows'),
    save: (savedWorkflows) => bridge.invoke('settings:set', { savedWorkflows }),
  };
}
