/*
 * Extends the builder's desk with the services for running a workflow, a signed-in person and a
 * runner that processes nothing. A started run is recorded with its request and a subject for its
 * events, and stays open until a test passes it to finish, which sends the completion event and
 * waits for its effects. The main process has default answers under which a ready workflow can
 * run, and a test can replace each of them through the constructor.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import type { RunFolderCheck } from '@orvend/bridge-contract';
import { NotificationStore } from '@orvend/core-data-access';
import type { RunCompletedEvent, RunEvent } from '@orvend/core-utils';
import { AuthStore } from '@orvend/settings-data-access';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { RUNNER_FACTORY } from '@orvend/workflow-data-access';
import type { RunRequest } from '@orvend/workflow-utils';
import { Subject } from 'rxjs';
import type { Answers } from '../../../../bridge/data-access/testing/main-process';
import { SIGNED_IN } from '../../../../bridge/data-access/testing/main-process';
import { AssistantAtWork } from '../assistant-at-work';
import { FixActions } from '../fix-actions';
import { RunAnswers } from '../run-answers';
import { RunControl } from '../run-control';
import { RunMode } from '../run-mode';
import { RunPreflight } from '../run-preflight';
import { RunReadiness } from '../run-readiness';
import { RunReviews } from '../run-reviews';
import { WorkflowFolders } from '../workflow-folders';
import { WorkflowMenu } from '../workflow-menu';
import { BuilderDesk, entryOf, settle } from './builder-desk';

/**
 * The good case, from which tests change single facts by spreading it. Its two supported files
 * agree with the two paths that the desk lists for a folder.
 */
export const FOLDERS_ARE_THERE: RunFolderCheck = {
  source: { exists: true, supported: 2, unsupported: 0 },
  destExists: true,
  destReadable: true,
  sameFolder: false,
};

interface TestRun {
  readonly request: RunRequest;
  readonly events: Subject<RunEvent>;
}

/** A workflow that can run: each of its folders is named after it. */
export const readyEntry = (id: string, more: Partial<SavedWorkflowEntry> = {}): SavedWorkflowEntry =>
  entryOf(id, { sourceFolder: `/in-${id}`, destFolder: `/out-${id}`, mode: 'manual', ...more });

/** The complete builder for a person who is signed in. Tests decide when each run ends. */
export class RunDesk extends BuilderDesk {
  /**
   * The field is set after the base constructor has returned. That is early enough, because the
   * list is read when the page is entered, which then creates the services in this order.
   */
  protected override readonly services = [
    ...BuilderDesk.services,
    RunAnswers,
    RunReadiness,
    WorkflowFolders,
    RunPreflight,
    RunControl,
    FixActions,
    RunMode,
    RunReviews,
    WorkflowMenu,
    AssistantAtWork,
  ];

  /** All runs in the order in which they started. */
  readonly runs: readonly TestRun[];

  /**
   * A local array, because `this` can't be used before `super` returns. The runner keeps adding to
   * this same array, so runs started later show up in the public field.
   */
  constructor(answers: Answers = {}) {
    const runs: TestRun[] = [];
    const run = (request: RunRequest) => {
      const events = new Subject<RunEvent>();
      runs.push({ request, events });
      return events;
    };
    // The answers of a test are spread last and so win over the defaults. A null folder means that
    // the dialog was cancelled, and the catch-all route lets a navigation to any path succeed.
    super(
      {
        'folder:exists': true,
        'folder:check-run': FOLDERS_ARE_THERE,
        'folder:list-supported': (folder) => [`${folder}/a.pdf`, `${folder}/b.pdf`],
        'folder:file-sizes': ({ names }) => names.map(() => 1000),
        'dialog:open-folder': null,
        'watch:save': 'started',
        ...answers,
      },
      provideRouter([{ path: '**', children: [] }]),
      { provide: RUNNER_FACTORY, useValue: () => ({ run }) },
    );
    this.runs = runs;
    TestBed.inject(AuthStore).setStatus(SIGNED_IN);
  }

  /**
   * By default all requested files succeed: a request with two files reports 2 succeeded and 0
   * failed. Fields in `outcome` replace these one by one without adjusting the others, so a test
   * with a failed file has to give both counts.
   */
  async finish({ events, request }: TestRun, outcome: Partial<RunCompletedEvent> = {}): Promise<void> {
    const succeededFiles = request.sourceFiles.length;
    const timestampUtc = new Date().toISOString();
    events.next({ type: 'runCompleted', timestampUtc, succeededFiles, failedFiles: 0, cancelled: false, ...outcome });
    events.complete();
    await settle();
  }

  /** The properties of all analytics events with this name. */
  reported(name: string): Record<string, unknown>[] {
    const events = this.main.sent('analytics:event') as { name: string; properties: Record<string, unknown> }[];
    return events.filter((event) => event.name === name).map(({ properties }) => properties);
  }

  get toasts(): string[] {
    return TestBed.inject(NotificationStore)
      .notifications()
      .map(({ message }) => message);
  }
}
