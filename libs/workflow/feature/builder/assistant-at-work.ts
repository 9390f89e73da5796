import { Injectable, computed, effect, inject, untracked } from '@angular/core';
import { AssistantHandOffService, AssistantStore } from '@orvend/assistant-data-access';
import { AnalyticsService } from '@orvend/bridge-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { stepBlockers } from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';

/** The assistant doesn't say how many steps it is going to add. */
const AWAITED_STEPS = 2;

/** Tells the assistant which workflow is open, and shows on the page what it adds. */
@Injectable()
export class AssistantAtWork {
  private readonly assistant = inject(AssistantStore);
  private readonly handOffs = inject(AssistantHandOffService);
  private readonly workflow = inject(OpenWorkflow);
  private readonly manager = inject(WorkflowManagerService);
  private readonly analytics = inject(AnalyticsService);

  readonly awaitedSteps = computed(() => {
    const isBuilding =
      this.assistant.isWorkingOnActive() &&
      !this.assistant.isAsking() &&
      this.assistant.activeWorkflowId() === this.workflow.id();
    return isBuilding && !this.workflow.isRunning() ? AWAITED_STEPS : 0;
  });

  /** The first step of the last turn that lacks what only the person has, such as a password. */
  readonly unfinishedStepId = this.workflow.whileOpen<string | null>(null);
  /** The steps before the turn that is running; undefined while none is. */
  private idsBefore: ReadonlySet<string> | undefined;

  constructor() {
    effect(() => {
      const isWorking = this.assistant.isWorkingOnActive();
      untracked(() => this.onTurn(isWorking));
    });
    effect(() => {
      const id = this.workflow.id();
      untracked(() => this.assistant.setActiveWorkflow(id));
    });
    effect(() => {
      const prompt = this.manager.pendingAssistantPrompt();
      // Before that, the builder still shows the steps of the previous workflow.
      if (prompt !== null && this.workflow.isLoaded()) untracked(() => this.takePrompt(prompt));
    });
  }

  open(): void {
    this.assistant.open();
  }

  private onTurn(isWorking: boolean): void {
    const steps = this.workflow.steps();
    const { idsBefore } = this;
    this.idsBefore = isWorking ? new Set(steps.map(({ id }) => id)) : undefined;
    const open = stepBlockers(steps, this.workflow.isAutomatic()).map(({ stepIndex }) => steps[stepIndex]?.id ?? '');
    this.unfinishedStepId.set((!isWorking && idsBefore && open.find((id) => !idsBefore.has(id))) || null);
  }

  /** What was typed on Home is the first message of the workflow that was begun with it. */
  private takePrompt(prompt: string): void {
    this.manager.pendingAssistantPrompt.set(null);
    this.open();
    this.analytics.track(AnalyticsEventName.AssistantMessageSent, {
      send_method: 'home_prompt',
      draft_length: prompt.length,
      conversation_message_count: 0,
      turn_index: 0,
    });
    void this.handOffs.say(this.workflow.id(), prompt);
  }
}
