import { Injectable, inject } from '@angular/core';
import type { AnalyticsEventName, AnalyticsEventStatus } from '@orvend/core-utils';
import { BridgeService } from './bridge.service';

/** Absent entries are dropped, so that optional values can be passed as they are. */
export type AnalyticsProperties = Record<string, string | number | boolean | undefined>;

/** Tells the main process what happened; never waits and never fails its caller. */
@Injectable({ providedIn: 'root' })
export class AnalyticsService {
  private readonly bridge = inject(BridgeService);

  /** A status is for the names that carry an outcome; without one the event counts as succeeded. */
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
