/*
 * Gives a run each phase in turn and checks that `acknowledge` removes its badge just when that
 * phase has ended.
 */
import { WorkflowRunStatusService } from './workflow-run-status.service';
import type { RunBadgePhase } from './workflow-run-status.service';

describe('WorkflowRunStatusService', () => {
  it.each<[RunBadgePhase, boolean]>([
    ['running', true],
    ['paused', true],
    ['cancelling', true],
    ['completed', false],
    ['failed', false],
    ['cancelled', false],
  ])('a "%s" badge is live: %s, and only an ended one can be acknowledged away', (phase, live) => {
    const service = new WorkflowRunStatusService();
    service.set('a', { phase, stepIndex: 2, stepCount: 5 });
    // A second live run shows that removing `a` keeps the others, since `clear` copies the map
    // without that one id.
    service.set('b', { phase: 'running', stepIndex: 0, stepCount: 1 });

    expect(service.isRunning('a')).toBe(live);
    service.acknowledge('a');
    expect(service.badgeFor('a')?.phase).toBe(live ? phase : undefined);
    expect(service.isRunning('b')).toBe(true);
  });
});
