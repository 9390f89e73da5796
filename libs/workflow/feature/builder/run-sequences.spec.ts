/*
 * Plays random sequences of what a person can do with two workflows, while folder, dialog and
 * watch requests stay open until something answers them. They wait in one queue, and some of the
 * actions answer from it, so that answers come late, out of order or as errors. The checks come
 * only after the remaining questions are answered and the runs completed.
 */
import { TestBed } from '@angular/core/testing';
import type { WatchFolderConfig } from '@orvend/bridge-contract';
import { AuthStore } from '@orvend/settings-data-access';
import { WorkflowRunService } from '@orvend/workflow-data-access';
import * as fc from 'fast-check';
import { SIGNED_IN, SIGNED_OUT } from '../../../bridge/data-access/testing/main-process';
import { FixActions } from './fix-actions';
import { RunAnswers } from './run-answers';
import { RunBanner } from './run-banner';
import { RunControl } from './run-control';
import { RunMode } from './run-mode';
import { RunPreflight } from './run-preflight';
import { settle } from './testing/builder-desk';
import { RunDesk, readyEntry } from './testing/run-desk';
import { WorkflowFolders } from './workflow-folders';

const MB = 1024 * 1024;
/**
 * 'good' and 'bad' both resolve the request, with the first or the second value given to `later`;
 * 'failure' rejects it.
 */
type Outcome = 'good' | 'bad' | 'failure';

/** A person whose computer answers late or with an error. Each folder's name contains the id of its workflow. */
class Unlucky {
  /** The open questions, oldest first. */
  readonly questions: ((outcome: Outcome) => void)[] = [];
  /** The watches in the main process after the latest request, by workflow id. */
  readonly watched = new Map<string, WatchFolderConfig>();
  /** Ids of workflows whose last watch request failed, so that the state of the watch is unknown. */
  readonly uncertain = new Set<string>();
  readonly attempts = vi.spyOn(RunPreflight.prototype, 'start');
  /**
   * Makes each picked folder's name new, as in /picked-a-1 and /picked-a-2, so that a watch left
   * on an earlier folder shows up.
   */
  private picks = 0;

  readonly desk: RunDesk = new RunDesk({
    'folder:exists': () => this.later(true, false),
    'folder:list-supported': (folder) => this.later([`${folder}/a.pdf`, `${folder}/b.pdf`], []),
    'folder:file-sizes': () => this.later([1, 1], [200 * MB, 1]),
    'dialog:open-folder': () => this.later(`/picked-${this.desk.manager.id()}-${++this.picks}`, null),
    'watch:save': (watch) => {
      // Noted when the request is made, not when it is answered, so late answers don't change
      // which watch counts as the latest.
      this.watched.set(watch.id, watch);
      return this.later('started', 'failed', watch.id);
    },
    'watch:remove': (id) => {
      this.watched.delete(id);
      return this.later(undefined, undefined, id);
    },
  });

  readonly actions: Readonly<Record<string, () => unknown>> = {
    run: () => this.desk.get(RunControl).run(),
    stop: () => this.desk.get(RunControl).stop(),
    runTheRest: () => this.desk.get(RunControl).runTheRest({ fileNames: ['b.pdf'] }),
    skip: () => this.desk.get(RunControl).skipFiles(['a.pdf']),
    keep: () =>
      this.desk.get(FixActions).perform({ kind: 'keep-as-is', label: '', choice: 'results-in-source-folder' }),
    openA: () => this.desk.open('a'),
    openB: () => this.desk.open('b'),
    leave: () => this.desk.leave(),
    pickDocuments: () => this.desk.get(WorkflowFolders).browse('documents'),
    pickResults: () => this.desk.get(WorkflowFolders).browse('results'),
    automatic: () => this.desk.get(RunMode).set('auto'),
    manual: () => this.desk.get(RunMode).set('manual'),
    toggle: () => this.desk.get(RunMode).toggleWatch(),
    signOut: () => TestBed.inject(AuthStore).setStatus(SIGNED_OUT),
    signIn: () => TestBed.inject(AuthStore).setStatus(SIGNED_IN),
    close: () => this.desk.get(RunBanner).close(),
    comeBack: () => this.desk.get(RunAnswers).forgetSizes(),
    endRun: () => this.desk.runs.forEach(({ events }) => events.complete()),
    good: () => this.questions.shift()?.('good'),
    bad: () => this.questions.shift()?.('bad'),
    fail: () => this.questions.shift()?.('failure'),
    // Takes the newest question, so that its answer overtakes the older ones.
    lastGood: () => this.questions.pop()?.('good'),
  };

  private later<T>(good: T, bad: T, watchId?: string): Promise<T> {
    return new Promise((resolve, reject) => {
      this.questions.push((outcome) => {
        if (outcome !== 'failure') resolve(outcome === 'good' ? good : bad);
        else reject(new Error('EIO'));
        // The id stays in the set for the rest of the sequence, even if a later request succeeds.
        if (outcome === 'failure' && watchId !== undefined) this.uncertain.add(watchId);
      });
    });
  }
}

describe('whatever happens in whatever order', () => {
  it('each attempt ends once, and no workflow gets what belongs to another', async () => {
    const names = Object.keys(new Unlucky().actions);
    await fc.assert(
      fc.asyncProperty(fc.array(fc.constantFrom(...names), { minLength: 5, maxLength: 40 }), async (sequence) => {
        // Has to come before the new instance, which sets the spy on the shared prototype.
        // Otherwise calls from earlier sequences would count as attempts of this one.
        vi.restoreAllMocks();
        const unlucky = new Unlucky();
        const { desk, questions, attempts } = unlucky;
        await desk.load(readyEntry('a'), readyEntry('b'));
        desk.open('a');
        for (const name of sequence) {
          // Not awaited, since an action may be waiting for a question that only a later action
          // answers.
          unlucky.actions[name]?.();
          await settle();
        }
        // An answer may lead to another question, so this goes on until none is left.
        while (questions.length > 0) {
          questions.shift()?.('good');
          await settle();
        }
        desk.runs.forEach(({ events }) => events.complete());
        await settle();

        // An attempt either starts a run or reports one refusal: with three attempts and one run,
        // two `RunBlocked` events are due. An attempt that ended silently or twice would break the
        // sum.
        expect(desk.runs.length + desk.reported('RunBlocked').length).toBe(attempts.mock.calls.length);
        for (const id of ['a', 'b']) {
          expect(TestBed.inject(WorkflowRunService).isLive(id)).toBe(false);
          const entry = desk.stored(id)!;
          // Both folders must carry the workflow's own id. For a, `/picked-a-1,/picked-a-2`
          // matches, while `/picked-a-1,/picked-b-2` doesn't.
          expect([entry.sourceFolder, entry.destFolder].join()).toMatch(new RegExp(`^/\\w+-${id}.*,/\\w+-${id}`));
          const watched = unlucky.watched.get(id);
          if (unlucky.uncertain.has(id)) continue;
          expect([watched?.watchPath, watched?.destPath]).toEqual(
            entry.watchEnabled ? [entry.sourceFolder, entry.destFolder] : [undefined, undefined],
          );
        }
        for (const { request } of desk.runs) {
          // The results folder tells whose run it is: `/picked-b-3` gives b, and then the step's
          // profile and the source files must be b's too.
          const [, id] = /-([ab])/.exec(request.destDir) ?? [];
          expect(request.steps[0]?.parameterValues['profile']).toBe(id);
          expect(request.sourceFiles.every((file) => file.includes(`-${id}`))).toBe(true);
        }
      }),
      { numRuns: 100 },
    );
  });
});
