import { DestroyRef, Injectable, inject } from '@angular/core';
import { AnalyticsService } from '@orvend/bridge-data-access';
import type { ApiBlock, WorkflowStep } from '@orvend/core-utils';
import { AnalyticsEventName, getBlockById } from '@orvend/core-utils';
import { WorkflowStore } from '@orvend/workflow-data-access';
import type { StepAddMethod, StepPair } from '@orvend/workflow-utils';
import {
  buildDefaultParams,
  mustBeLastStep,
  pairFromDragId,
  stepAddedPayload,
  stepHasSettings,
} from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';
import { StepEditing } from './step-editing';

/** How long a step stands out that was added without its settings window. */
const JUST_ADDED_MS = 1600;

/** A new step with its default settings. */
export const newStep = (block: ApiBlock): WorkflowStep => ({
  id: crypto.randomUUID(),
  block,
  parameterValues: buildDefaultParams(block),
});

/** Adds steps from the library to the open workflow. */
@Injectable()
export class StepAdding {
  private readonly workflow = inject(OpenWorkflow);
  private readonly editing = inject(StepEditing);
  private readonly store = inject(WorkflowStore);
  private readonly analytics = inject(AnalyticsService);

  readonly isLibraryOpen = this.workflow.whileOpen(false);
  readonly highlightedStepId = this.workflow.whileOpen<string | null>(null);
  private highlightTimer: ReturnType<typeof setTimeout> | undefined;

  /**
   * The step before which the next one goes that is picked; undefined for the end. An index wouldn't do, since the
   * assistant may add steps while the library or the settings are open.
   */
  private readonly nextStepId = this.workflow.whileOpen<string | undefined>(undefined);
  /** How the library was opened, for analytics. */
  private entry: 'gallery' | 'empty_state_cta' = 'gallery';

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.highlightTimer));
  }

  openLibrary(insertIndex: number): void {
    if (!this.workflow.mayChange()) return;
    this.entry = 'gallery';
    this.nextStepId.set(this.idAt(insertIndex));
    this.isLibraryOpen.set(true);
  }

  openLibraryForFirstStep(): void {
    if (!this.workflow.mayChange()) return;
    this.entry = 'empty_state_cta';
    this.nextStepId.set(undefined);
    this.isLibraryOpen.set(true);
    const properties = { workflow_id: this.workflow.id(), cta: 'add_first_step' };
    this.analytics.track(AnalyticsEventName.BuilderEmptyCtaClicked, properties);
  }

  closeLibrary(): void {
    this.isLibraryOpen.set(false);
  }

  pick(block: ApiBlock): void {
    this.request(block.name, [block], this.nextStepId(), 'click');
  }

  pickPair({ name, find, then }: StepPair): void {
    this.request(name, [find, then], this.nextStepId(), 'click');
  }

  /** `payload` is a block's id, or a prefix and the id of a pair. Anything else is ignored. */
  drop(payload: string, index: number): void {
    const pair = pairFromDragId(payload);
    const block = getBlockById(payload);
    if (pair) this.request(pair.name, [pair.find, pair.then], this.idAt(index), 'drag');
    else if (block) this.request(block.name, [block], this.idAt(index), 'drag');
  }

  /** Adds a step without opening its settings. */
  add(step: WorkflowStep, index: number): void {
    this.insert(step.block.name, [step], index, 'click');
  }

  /** If the first step has settings, nothing is added before the person saves them. */
  private request(name: string, blocks: readonly ApiBlock[], nextId: string | undefined, method: StepAddMethod): void {
    const [first, ...others] = blocks;
    // The second half of a double click comes from a library that has closed already.
    if (!first || !this.isLibraryOpen() || !this.workflow.mayChange()) return;
    this.closeLibrary();
    const add = (step: WorkflowStep) => {
      const steps = this.workflow.steps();
      const place = mustBeLastStep(first) ? -1 : steps.findIndex(({ id }) => id === nextId);
      this.insert(name, [step, ...others.map(newStep)], place < 0 ? steps.length : place, method);
    };
    const step = newStep(first);
    if (stepHasSettings(first)) {
      this.editing.openNew(step, add);
    } else {
      add(step);
      this.highlight(step);
    }
  }

  private idAt(index: number): string | undefined {
    return this.workflow.steps()[index]?.id;
  }

  private insert(name: string, added: readonly WorkflowStep[], index: number, addMethod: StepAddMethod): void {
    if (!this.workflow.mayChange()) return;
    this.editing.change(`Added ${name}`, () => {
      added.forEach((step, i) => this.store.addStep(step, index + i));
      this.workflow.selectedIndex.set(index);
    });
    const workflowId = this.workflow.id();
    const stepCountAfter = this.workflow.steps().length;
    added.forEach((step, i) => {
      const insertIndex = index + i;
      const event = stepAddedPayload({ workflowId, step, insertIndex, stepCountAfter, addMethod, source: 'user' });
      this.analytics.track(AnalyticsEventName.WorkflowStepAdded, event);
      if (stepCountAfter === 1) {
        this.analytics.track(AnalyticsEventName.WorkflowFirstStepAdded, { ...event, entry: this.entry });
      }
    });
  }

  private highlight({ id }: WorkflowStep): void {
    clearTimeout(this.highlightTimer);
    this.highlightedStepId.set(id);
    this.highlightTimer = setTimeout(() => this.highlightedStepId.set(null), JUST_ADDED_MS);
  }
}
