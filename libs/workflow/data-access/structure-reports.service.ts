import { Injectable, inject } from '@angular/core';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { structureSnapshot } from '@orvend/workflow-utils';

/** For steps that somebody has put together outside the builder, which reports only what changes in it. */
@Injectable({ providedIn: 'root' })
export class StructureReports {
  private readonly analytics = inject(AnalyticsService);

  report(workflowId: string, steps: readonly OpenedStep[]): void {
    this.analytics.track(AnalyticsEventName.WorkflowStructureSaved, structureSnapshot(workflowId, steps).properties);
  }
}
