import { Injectable, signal } from '@angular/core';

export type RunBadgePhase = 'running' | 'paused' | 'cancelling' | 'completed' | 'failed' | 'cancelled';

export interface RunBadge {
  readonly phase: RunBadgePhase;
  /** Counted from 0. */
  readonly stepIndex: number;
  readonly stepCount: number;
}

export function isTerminalPhase(phase: RunBadgePhase): boolean {
  return phase === 'completed' || phase === 'failed' || phase === 'cancelled';
}

/**
 * The state of each workflow's run, for components that don't use the workflow store. After a run its badge stays until
 * the person has seen it.
 */
@Injectable({ providedIn: 'root' })
export class WorkflowRunStatusService {
  private readonly badges = signal<ReadonlyMap<string, RunBadge>>(new Map());

  badgeFor(workflowId: string): RunBadge | undefined {
    return this.badges().get(workflowId);
  }

  isRunning(workflowId: string): boolean {
    const badge = this.badgeFor(workflowId);
    return badge !== undefined && !isTerminalPhase(badge.phase);
  }

  set(workflowId: string, badge: RunBadge): void {
    this.badges.update((badges) => new Map(badges).set(workflowId, badge));
  }

  clear(workflowId: string): void {
    if (this.badges().has(workflowId)) {
      this.badges.update((badges) => new Map([...badges].filter(([id]) => id !== workflowId)));
    }
  }

  /** Removes the badge of a finished run, which the person has seen. The badge of a live run stays. */
  acknowledge(workflowId: string): void {
    if (!this.isRunning(workflowId)) {
      this.clear(workflowId);
    }
  }
}
