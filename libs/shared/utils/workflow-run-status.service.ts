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
 * How each workflow's run is going, for views that don't read the workflow store. The badge of an ended run stays until
 * somebody has seen it.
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

  /** Removes the badge of an ended run; a live one stays. */
  acknowledge(workflowId: string): void {
    if (!this.isRunning(workflowId)) {
      this.clear(workflowId);
    }
  }
}
