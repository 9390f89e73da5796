import { Injectable, inject } from '@angular/core';
import { AnalyticsService, BridgeService } from '@orvend/bridge-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { diffBuilderSteps, isKnownStep, parameterChangedPayload, stepAddedPayload } from '@orvend/workflow-utils';
import type { Turn } from './turn';

const NO_STOP_REASON = 'unknown';

/** The usage events of the assistant's turns: names, counts and ids, never what somebody typed. */
@Injectable({ providedIn: 'root' })
export class TurnReports {
  private readonly analytics = inject(AnalyticsService);
  private readonly bridge = inject(BridgeService);

  trackToolCall(toolName: string, ok: boolean, isAsync: boolean, startedAt: number): void {
    this.analytics.track(AnalyticsEventName.AssistantToolInvoked, {
      tool_name: toolName,
      ok,
      duration_ms: Date.now() - startedAt,
      is_async: isAsync,
    });
  }

  trackBuilderMutations(workflowId: string, before: readonly OpenedStep[], after: readonly OpenedStep[]): void {
    const { added, parameterChanges } = diffBuilderSteps(before.filter(isKnownStep), after.filter(isKnownStep));
    for (const addition of added) {
      const properties = stepAddedPayload({
        ...addition,
        workflowId,
        stepCountAfter: after.length,
        addMethod: 'assistant',
        source: 'assistant',
      });
      this.analytics.track(AnalyticsEventName.WorkflowStepAdded, properties);
      if (before.length === 0 && addition.insertIndex === 0) {
        this.analytics.track(AnalyticsEventName.WorkflowFirstStepAdded, { ...properties, entry: 'assistant' });
      }
    }
    for (const change of parameterChanges) {
      const properties = parameterChangedPayload({ workflowId, change, source: 'assistant' });
      this.analytics.track(AnalyticsEventName.StepParameterChanged, properties);
    }
  }

  /** Called when the person presses Stop, even if the turn still has something to finish. */
  trackStop({ startedAt, hadOutput, toolCallCount }: Turn): void {
    this.analytics.track(AnalyticsEventName.AssistantStopped, {
      elapsed_ms: Date.now() - startedAt,
      had_partial_output: hadOutput,
      tool_call_count: toolCallCount,
    });
  }

  /** For a turn that was neither stopped nor failed; those are reported where that happens. */
  trackTurnEnd(
    { startedAt, requestCount, toolCallCount }: Turn,
    stopReason: string | null,
    isExhausted: boolean,
  ): void {
    const counts = { iteration_count: requestCount, tool_call_count: toolCallCount };
    this.analytics.track(AnalyticsEventName.AssistantResponseCompleted, {
      stop_reason: stopReason ?? NO_STOP_REASON,
      duration_ms: Date.now() - startedAt,
      ...counts,
    });
    if (isExhausted) this.analytics.track(AnalyticsEventName.AssistantLoopExhausted, counts);
  }

  /** Runs an action whose failure must not end the turn, and only logs the error. */
  attempt(messageOfFailure: string, action: () => void): void {
    try {
      action();
    } catch (thrown) {
      const error = thrown instanceof Error ? thrown.message : String(thrown);
      this.bridge.invoke('log:line', { level: 'warn', message: messageOfFailure, data: { error } }).catch(() => {
        // Without the log there is no other place to report the error.
      });
    }
  }
}
