import { Injectable, inject } from '@angular/core';
import type { AnalyticsEventName, AnalyticsEventStatus } from '@orvend/core-utils';
import { BridgeService } from './bridge.service';

/** Properties with the value undefined are left out of the event. */
export type AnalyticsProperties = Record<string, string | number | boolean | undefined>;

/** Sends usage events to the main process. It never delays its caller or throws. */
@Injectable({ providedIn: 'root' })
export class AnalyticsService {
  private readonly bridge = inject(BridgeService);

  /** `status` is for events that have an outcome; without it the event counts as succeeded. */
  track(name: AnalyticsEventName, properties?: AnalyticsProperties, status?: AnalyticsEventStatus): void {
    if (!this.bridge.isDesktopShell()) return;
    try {
      const known = Object.entries(properties ?? {}).flatMap(([key, value]) =>
        value === undefined ? [] : [[key, value] as const],
      );
      this.bridge.send('analytics:event', {
        name,
        ...(status && { state: status }),
        ...(known.length > 0 && { properties: Object.fromEntries(known) }),
      });
    } catch (error) {
      void this.reportLoss(name, error);
    }
  }

  private async reportLoss(name: AnalyticsEventName, thrown: unknown): Promise<void> {
    const error = thrown instanceof Error ? thrown.message : String(thrown);
    try {
      await this.bridge.invoke('log:line', { level: 'warn', message: 'Analytics send failed', data: { name, error } });
    } catch {
      // If logging fails as well, there is no other place to report the error.
    }
  }
}
