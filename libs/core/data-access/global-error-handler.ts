import { Injectable, Injector, inject } from '@angular/core';
import type { ErrorHandler } from '@angular/core';
import { AnalyticsService, BridgeService } from '@orvend/bridge-data-access';
import { AnalyticsEventName, cleanErrorText, fileWriteReason } from '@orvend/core-utils';
import { NotificationStore } from './notification-store';

/** Begins every line that the page's frame logs through the main process. */
export const PAGE_LOG_TAG = '[Wizard] ';
const SOURCE = 'renderer:wizard';

const MAX_NOTIFICATION_MESSAGE_LENGTH = 200;

/** Takes every error that nothing else caught, so it must not fail itself. */
@Injectable()
export class GlobalErrorHandler implements ErrorHandler {
  private readonly bridge = inject(BridgeService);
  // This handler is created before most services exist.
  private readonly injector = inject(Injector);

  handleError(error: unknown): void {
    console.error(error);
    const message = messageOf(error);
    attempt(() => this.log(message, error));
    attempt(() =>
      this.injector.get(AnalyticsService).track(AnalyticsEventName.RendererErrored, {
        source: SOURCE,
        // Never the message or the stack: both are full of paths.
        error_name: error instanceof Error ? error.name : typeof error,
      }),
    );
    attempt(() => this.injector.get(NotificationStore).notify('error', toUserMessage(message, fileWriteReason(error))));
  }

  private log(message: string, error: unknown): void {
    const stack = error instanceof Error ? error.stack : undefined;
    const data = {
      source: SOURCE,
      version: this.bridge.version(),
      platform: this.bridge.platform,
      ...(stack !== undefined && { stack }),
    };
    this.bridge.invoke('log:line', { level: 'error', message: PAGE_LOG_TAG + message, data }).catch(() => {
      // The error is in the console already.
    });
  }
}

export function toUserMessage(message: string, reason = fileWriteReason(message)): string {
  if (reason) return `Something couldn't be saved. ${reason}`;
  const text = cleanErrorText(message) || 'An unexpected error occurred';
  const shown =
    text.length > MAX_NOTIFICATION_MESSAGE_LENGTH ? `${text.slice(0, MAX_NOTIFICATION_MESSAGE_LENGTH)}…` : text;
  return `Unexpected error: ${shown}`;
}

function messageOf(error: unknown): string {
  if (error instanceof Error) return error.message;
  try {
    return String(error);
  } catch {
    return typeof error;
  }
}

function attempt(step: () => void): void {
  try {
    step();
  } catch {
    // The console and the log have the error; the next step must still run.
  }
}
