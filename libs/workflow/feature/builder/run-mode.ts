import { Injectable, inject } from '@angular/core';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import type { WorkflowMode } from '@orvend/shared-utils';
import { FolderWatches, WATCH_DEBOUNCE_MS, hasOneFolder } from './folder-watches';
import { OpenWorkflow } from './open-workflow';
import { RunReadiness } from './run-readiness';

/**
 * How the open workflow is meant to run, and whether it does so by itself right now. The two are told apart: an
 * automatic workflow whose switch is off is paused, not manual.
 */
@Injectable()
export class RunMode {
  private readonly workflow = inject(OpenWorkflow);
  private readonly readiness = inject(RunReadiness);
  private readonly watches = inject(FolderWatches);
  private readonly analytics = inject(AnalyticsService);

  /** An automatic workflow watches only once it is switched on. */
  set(mode: WorkflowMode): void {
    if (mode === this.workflow.mode() || !this.workflow.mayChange()) return;
    this.workflow.ensureListed();
    const entry = this.workflow.entry();
    if (mode === 'auto') this.workflow.changeEntry({ mode });
    else if (entry) void this.watches.makeManual(entry);
  }

  toggleWatch(): void {
    const isOn = this.workflow.isWatching();
    this.report(!isOn);
    if (!isOn && !this.readiness.canWatch()) return;
    this.workflow.ensureListed();
    const entry = this.workflow.entry();
    if (entry) void (isOn ? this.watches.switchOff(entry) : this.watches.switchOn(entry));
  }

  /** Also what can't happen then. */
  private report(enabled: boolean): void {
    this.analytics.track(AnalyticsEventName.WatchToggled, {
      workflow_id: this.workflow.id(),
      enabled,
      watch_available: this.readiness.canWatch(),
      watch_paused: this.readiness.isWatchPaused(),
      folders_conflict: hasOneFolder({
        sourceFolder: this.workflow.sourceFolder(),
        destFolder: this.workflow.destFolder(),
      }),
      debounce_ms: WATCH_DEBOUNCE_MS,
      step_count: this.workflow.steps().length,
    });
  }
}
