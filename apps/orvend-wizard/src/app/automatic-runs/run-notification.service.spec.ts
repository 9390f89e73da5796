/*
 * Plays whole automatic runs through a test window and reads what reaches the main process as a
 * notice. A pushed watch event starts a run, finishing it lets LostConnectionService settle its
 * files, and only then does RunNotificationService send its message. The fake main process
 * collects these messages, so they add up within a test. The last test goes the other way: the
 * main process asks for a run, and the router has to follow.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { ConnectivityStore } from '@orvend/core-data-access';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { WorkflowRunService } from '@orvend/workflow-data-access';
import { beforeEach, describe, expect, it } from 'vitest';
import { TestWindow, watchOf, workflow } from './testing/test-window';

describe('the notice of a finished run', () => {
  let window: TestWindow;
  beforeEach(async () => {
    const watchFolders = [watchOf('a', { destPath: '/results/Processed/' })];
    window = await TestWindow.open({ savedWorkflows: [workflow('a')], watchFolders });
  });

  const notices = () => window.main.sent('notification:run-finished');
  const runAutomatically = async (fileCount: number) => {
    const files = Array.from({ length: fileCount }, (_, i) => `/in-a/${i}.pdf`);
    const event = { configId: 'a', watchPath: '/in-a', workflowId: 'a', workflowName: '', files };
    window.main.push('watch:triggered', { ...event, destPath: '/results/Processed/' });
    await window.settle();
    return window.runs.at(-1)!;
  };

  it('counts the documents and names the folder', async () => {
    await window.finish(await runAutomatically(4), { '/in-a/2.pdf': 'damaged-file' });
    expect(notices()).toEqual([
      {
        runId: window.rows[0]?.id,
        workflowName: 'Flow a',
        total: 4,
        succeeded: 3,
        failed: 1,
        outputFolderName: 'Processed',
        visible: false,
      },
    ]);
  });

  // The row counts this document as failed and unchanged, 0 saved and 1 failed, while the notice
  // counts it as succeeded. With one document saved there, no reason line is added.
  it('calls no run failed that found nothing to redact', async () => {
    await window.finish(await runAutomatically(1), { '/in-a/0.pdf': 'nothing-to-redact' });
    expect(notices()).toMatchObject([{ total: 1, succeeded: 1, failed: 0 }]);
    expect(window.rows).toMatchObject([{ succeeded: 0, failed: 1, unchanged: 1 }]);
  });

  it('says in one line why nothing was saved', async () => {
    await window.finish(await runAutomatically(1), { '/in-a/0.pdf': 'password-protected' });
    await window.finish(await runAutomatically(1), {}, { succeededFiles: 0 });
    const last = await runAutomatically(1);
    // Without an answer from the cloud this counts as an outage, and a run is told of even when
    // all its files wait. Otherwise a run whose only file runs again at once would send no notice,
    // as 1 of 1 files is left.
    window.main.answer('auth:verify-connection', { success: false, answered: false, error: null });
    TestBed.inject(ConnectivityStore).reportUnreachable();
    await window.finish(last, { '/in-a/0.pdf': 'ostrel-failed' });
    expect(notices()).toMatchObject([
      { reasonLine: 'Files are password protected.' },
      { reasonLine: '' },
      { reasonLine: "Couldn't reach Ostrel." },
    ]);
  });

  it('tells whether the builder shows the run already', async () => {
    const workflows = TestBed.inject(WorkflowManagerService);
    const visible: unknown[] = [];
    for (const [url, open, isActive] of [
      ['/build', 'a', true],
      ['/build', 'a', false],
      ['/build', 'b', true],
      ['/history', 'a', true],
    ] as const) {
      await TestBed.inject(Router).navigateByUrl(url);
      const run = await runAutomatically(1);
      // Set only after the run has started, because visibility is judged when the run ends. All
      // three must agree: the builder's address, the open workflow and its being active.
      workflows.id.set(open);
      workflows.isActive.set(isActive);
      await window.finish(run);
      visible.push((notices().at(-1) as { visible: boolean }).visible);
    }
    expect(visible).toEqual([true, false, false, false]);
  });

  it('is sent for automatic runs alone, and leads to its run', async () => {
    const runs = TestBed.inject(WorkflowRunService);
    runs.reserveStart('a');
    runs.start({
      workflowId: 'a',
      workflowName: 'Flow a',
      steps: [],
      sourceFiles: ['/in-a/1.pdf'],
      sourceFolder: '/in-a',
      destFolder: '/out-a',
      baseUrl: '',
      creditsEstimate: 0,
      startedAt: new Date().toISOString(),
      trigger: 'assistant',
    });
    await window.finish(window.runs[0]!);
    expect(notices()).toEqual([]);

    const router = TestBed.inject(Router);
    // An empty id must leave the router where it is.
    window.main.push('run:open', '');
    await window.settle();
    expect(router.url).not.toContain('history');
    window.main.push('run:open', 'run-9');
    // Polled because the service doesn't wait for its own navigation.
    await expect.poll(() => router.url).toBe('/history/run-9');
  });
});
