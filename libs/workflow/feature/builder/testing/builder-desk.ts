import { EnvironmentInjector, createEnvironmentInjector } from '@angular/core';
import type { EnvironmentProviders, Provider, Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import type { PersistedStep, WorkflowDocument, WorkflowStep } from '@orvend/core-utils';
import { getBlockById } from '@orvend/core-utils';
import type { SavedWorkflowEntry, WorkflowStorage } from '@orvend/shared-utils';
import { WORKFLOW_STORAGE, WorkflowManagerService } from '@orvend/shared-utils';
import { WorkflowStore } from '@orvend/workflow-data-access';
import type { Answers } from '../../../../bridge/data-access/testing/main-process';
import { MainProcess } from '../../../../bridge/data-access/testing/main-process';
import { DataFile } from '../data-file';
import { FinishedRun } from '../finished-run';
import { OpenWorkflow } from '../open-workflow';
import { RecordedRuns } from '../recorded-runs';
import { RunBanner } from '../run-banner';
import { StepAdding } from '../step-adding';
import { StepEditing } from '../step-editing';
import { WorkflowFacts } from '../workflow-facts';
import { WorkflowPersistence } from '../workflow-persistence';

const LONG_AGO = '2020-01-01T00:00:00.000Z';

/** A step that tests recognize by `mark`, which is stored in one of its parameters. */
export const storedStep = (mark: string): PersistedStep => ({
  blockMethod: 'optimize',
  blockName: 'Optimize PDF',
  parameterValues: { profile: mark },
});

export function newStep(mark: string, blockId = 'optimize-pdf'): WorkflowStep {
  const block = getBlockById(blockId);
  if (!block) throw new Error(`There is no block "${blockId}"`);
  return { id: crypto.randomUUID(), block, parameterValues: { profile: mark } };
}

export const documentOf = (id: string, ...steps: readonly PersistedStep[]): WorkflowDocument => ({
  id,
  name: id,
  description: '',
  steps,
  schemaVersion: 3,
  createdAt: LONG_AGO,
  updatedAt: LONG_AGO,
});

export const entryOf = (id: string, more: Partial<SavedWorkflowEntry> = {}): SavedWorkflowEntry => ({
  id,
  name: id,
  stepCount: 1,
  lastSavedAt: LONG_AGO,
  document: documentOf(id, storedStep(id)),
  ...more,
});

/** The application's window for tests, with its settings file. The builder's page can be entered and left. */
export class BuilderDesk {
  /** The list of workflows as it stands in the settings file. */
  disk: readonly SavedWorkflowEntry[] = [];
  /** What the key store gives once it is open. */
  latePasswords: Promise<ReadonlyMap<string, string>> = Promise.resolve(new Map());
  readonly main: MainProcess;
  readonly manager: WorkflowManagerService;
  readonly store: WorkflowStore;
  private page: EnvironmentInjector | undefined;

  protected static readonly services: readonly Type<unknown>[] = [
    WorkflowPersistence,
    OpenWorkflow,
    WorkflowFacts,
    StepEditing,
    StepAdding,
    DataFile,
    RecordedRuns,
    FinishedRun,
    RunBanner,
  ];
  protected readonly services = BuilderDesk.services;

  constructor(answers: Answers = {}, ...providers: readonly (Provider | EnvironmentProviders)[]) {
    this.main = new MainProcess(answers);
    const storage: WorkflowStorage = {
      load: () => Promise.resolve(this.disk),
      loadLatePasswords: () => this.latePasswords,
      save: (entries) => {
        this.disk = structuredClone(entries);
        return Promise.resolve();
      },
    };
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({ providers: [{ provide: WORKFLOW_STORAGE, useValue: storage }, ...providers] });
    this.manager = TestBed.inject(WorkflowManagerService);
    this.store = TestBed.inject(WorkflowStore);
  }

  async load(...entries: SavedWorkflowEntry[]): Promise<this> {
    this.disk = entries;
    await this.manager.loadIndex();
    return this;
  }

  /** Shows the builder, unless it is there already. */
  enter(): EnvironmentInjector {
    if (this.page) return this.page;
    const page = createEnvironmentInjector([...this.services], TestBed.inject(EnvironmentInjector));
    this.services.forEach((service) => page.get(service));
    this.page = page;
    return page;
  }

  leave(): void {
    this.page?.destroy();
    this.page = undefined;
  }

  get isOnPage(): boolean {
    return this.page !== undefined;
  }

  /** Returns a service of the builder's page. */
  get<T>(service: Type<T>): T {
    return this.enter().get(service);
  }

  /** Opens a workflow like a click in the list of workflows. */
  open(id: string): void {
    const entry = this.manager.savedWorkflows().find((candidate) => candidate.id === id);
    if (!entry) throw new Error(`There is no workflow "${id}"`);
    this.manager.loadFromIndex(entry);
    this.enter();
    TestBed.tick();
  }

  /** The stored row of a workflow. */
  stored(id = this.manager.id()): SavedWorkflowEntry | undefined {
    return this.disk.find((entry) => entry.id === id);
  }
}

export const marksOf = (entry?: SavedWorkflowEntry) =>
  entry?.document?.steps.map((step) => step.parameterValues['profile'] ?? '');

/** Waits until answers from the main process have arrived and their effects have run. */
export async function settle(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve));
  TestBed.tick();
}
