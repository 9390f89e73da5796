import { inject, Injectable } from '@angular/core';
import { BridgeService } from '@orvend/bridge-data-access';
import { readableError } from './error-text';

/** Saves what the maker's support needs to know. */
@Injectable({ providedIn: 'root' })
export class DiagnosticsService {
  private readonly bridge = inject(BridgeService);

  /** Lets the person choose a place, and answers in a sentence how it went. */
  async export(): Promise<string> {
    try {
      const path = await this.bridge.invoke('diagnostics:export');
      return path ? `Diagnostics saved to ${path}` : 'Diagnostics export was cancelled.';
    } catch (error) {
      return `Could not export diagnostics: ${readableError(error)}`;
    }
  }
}
