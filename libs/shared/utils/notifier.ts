import { InjectionToken } from '@angular/core';
import type { AppNotifier } from '@orvend/core-utils';

/** Lets libraries below the stores raise toasts; without a binding they show nothing. */
export const APP_NOTIFIER = new InjectionToken<AppNotifier>('AppNotifier');
