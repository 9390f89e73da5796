import { Injectable, computed, effect, inject, untracked } from '@angular/core';
import { AssistantStore } from '@orvend/assistant-data-access';
import { OpenWorkflow } from './open-workflow';

/** The assistant doesn't say how many steps it is going to add. */
const AWAITED_STEPS = 2;

/** Keeps the assistant on the open workflow, and its place free while it builds there. */
@Injectable()
export class AssistantAtWork {
  private readonly assistant = inject(AssistantStore);
  private readonly workflow = inject(OpenWorkflow);

  readonly awaitedSteps = computed(() => {
    const isBuilding =
      this.assistant.isWorkingOnActive() &&
      !this.assistant.isAsking() &&
      this.assistant.activeWorkflowId() === this.workflow.id();
    return isBuilding && !this.workflow.isRunning() ? AWAITED_STEPS : 0;
  });

  constructor() {
    effect(() => {
      const id = this.workflow.id();
      untracked(() => this.assistant.setActiveWorkflow(id));
    });
  }
}
