import { Injectable, inject } from '@angular/core';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import type { WorkflowMode } from '@orvend/shared-utils';
import { FolderWatches, WATCH_DEBOUNCE_MS, hasOneFolder } from '@orvend/workflow-data-access';
import { OpenWorkflow } from './open-workflow';
import { RunAnswers } from './run-answers';
import { RunReadiness } from './run-readiness';
import { WorkflowFacts } from './workflow-facts';

/**
 * Whether the open workflow is manual or automatic, and whether its folder is being watched. These differ: an automatic
 * workflow that isn't watching is paused, not manual.
 */
@Injectable()
export class RunMode {
  private readonly workflow = inject(OpenWorkflow);
  private readonly facts = inject(WorkflowFacts);
  private readonly answers = inject(RunAnswers);
  private readonly readiness = inject(RunReadiness);
  private readonly watches = inject(FolderWatches);
  private readonly analytics = inject(AnalyticsService);

  /** Choosing "automatic" doesn't start the watching; `toggleWatch` does. */
  set(mode: WorkflowMode): void {
    if (mode === this.workflow.mode() || !this.workflow.mayChange()) return;
    // A run that waits for the person to sign in is no longer wanted.
    this.facts.runStop.set(undefined);
    this.answers.clear();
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

  /** Reports every attempt to switch, including those that are refused. */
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
