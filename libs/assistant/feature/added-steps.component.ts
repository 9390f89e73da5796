/*
 * Draws the card for the steps that one assistant turn added, and lets the person take them back.
 * The heading and the step icons follow from the part input alone. Whether undo is offered also
 * depends on the builder, the run status and the undo service, which is asked with the part's undo
 * id.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { AssistantStore } from '@orvend/assistant-data-access';
import type { AssistantStepsPart } from '@orvend/assistant-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, WorkflowManagerService, faCircleCheckOutline, getStepIconByName } from '@orvend/shared-utils';
import { StepUndoService, WorkflowStore } from '@orvend/workflow-data-access';
import { INITIAL_RUN_STATE, isLiveStatus } from '@orvend/workflow-utils';

/** The steps that a turn added, and the way back as long as nothing else has changed. */
@Component({
  selector: 'orvend-added-steps',
  templateUrl: './added-steps.component.html',
  styleUrl: './chat-card.scss',
  host: { class: 'card' },
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AddedStepsComponent {
  readonly part = input.required<AssistantStepsPart>();

  private readonly assistant = inject(AssistantStore);
  private readonly changes = inject(StepUndoService);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly runs = inject(WorkflowStore).runs;

  /**
   * Any length but 1 takes the plural, so 3 steps give "ADDED 3 STEPS".
   */
  protected readonly heading = computed(() => {
    const { length } = this.part().steps;
    return length === 1 ? 'ADDED 1 STEP' : `ADDED ${length} STEPS`;
  });
  protected readonly steps = computed(() =>
    this.part().steps.map((step) => ({ ...step, icon: getStepIconByName(step.name) })),
  );
  protected readonly checkIcon = faCircleCheckOutline;

  /** Undo needs the builder, where the change is visible and gets stored, and a workflow that isn't running. */
  protected readonly canUndo = computed(
    () => this.assistant.builderOpen() && !this.isRunning() && this.changes.canUndo(this.part().undoId),
  );

  /**
   * Only the workflow changes here. The card's list comes from the part and so stays as it is.
   */
  protected undo(): void {
    this.changes.undo(this.part().undoId);
  }

  /**
   * A workflow with no entry in the run map is judged by the initial run state.
   */
  private isRunning(): boolean {
    return isLiveStatus((this.runs().get(this.workflows.id()) ?? INITIAL_RUN_STATE).status);
  }
}
