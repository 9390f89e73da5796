/*
 * Connects the assistant with the router and the workflows, which it doesn't know itself.
 * Navigation tells the store whether the builder is open; in the other direction, a request
 * counted in the store or an accepted fix leads to the builder. A fix is handed over through
 * `pendingFixAction`, after its workflow has been made the open one.
 */
import { Injectable, computed, effect, inject, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router } from '@angular/router';
import { AssistantHistoryService, AssistantStore } from '@orvend/assistant-data-access';
import type { AssistantFixOffer } from '@orvend/assistant-utils';
import { SettingsStore } from '@orvend/settings-data-access';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { LiveRunNotice, WorkflowStore } from '@orvend/workflow-data-access';
import { INITIAL_RUN_STATE, isLiveStatus } from '@orvend/workflow-utils';

/**
 * Tells the assistant whether the builder is open and which workflows were renamed, opens the builder for it, and knows
 * when its button shows.
 */
@Injectable({ providedIn: 'root' })
export class AssistantHostService {
  private readonly assistant = inject(AssistantStore);
  private readonly chats = inject(AssistantHistoryService);
  private readonly workflows = inject(WorkflowManagerService);
  private readonly runs = inject(WorkflowStore).runs;
  private readonly notice = inject(LiveRunNotice);
  private readonly settings = inject(SettingsStore).settings;
  private readonly router = inject(Router);

  /**
   * A workflow without a run has no entry in the map and counts as being in its initial state.
   */
  readonly isButtonVisible = computed(
    () =>
      this.assistant.builderOpen() &&
      !this.assistant.isOpen() &&
      this.settings().onboardingCompleted &&
      !isLiveStatus((this.runs().get(this.workflows.id()) ?? INITIAL_RUN_STATE).status),
  );

  constructor() {
    this.router.events.pipe(takeUntilDestroyed()).subscribe((event) => {
      if (!(event instanceof NavigationEnd)) return;
      // The address begins with a slash, so the first part is empty: "/build?x=1" splits into "",
      // "build" and "x=1".
      const [, firstSegment] = event.urlAfterRedirects.split(/[/?#]/);
      this.assistant.setBuilderOpen(firstSegment === 'build');
    });
    // Each request counts once: a person who leaves the builder afterwards isn't brought back.
    effect(() => {
      // Only the counter is tracked. If `showBuilder` were tracked too, leaving the builder would
      // change `builderOpen` and run this again.
      if (this.assistant.builderRequests() > 0) untracked(() => this.showBuilder());
    });
    let oldNames = this.workflows.names();
    effect(() => {
      const names = this.workflows.names();
      // The old names are replaced only after the comparison, so each change is told once.
      untracked(() => this.tellRenamed(oldNames, names));
      oldNames = names;
    });
  }

  /** The builder adds the step. When the workflow is gone or at work, the offer stays where it is. */
  acceptFix({ blockName, beforeStepNumber, workflowId }: AssistantFixOffer): void {
    const entry = this.workflows.savedWorkflows().find(({ id }) => id === workflowId);
    if (!entry || this.notice.isInTheWay(workflowId)) return;
    // From here on the offer is used up, so a second click can't add the step twice.
    this.assistant.offerFix(null);
    if (this.workflows.id() !== workflowId) this.workflows.loadFromIndex(entry);
    this.workflows.pendingFixAction.set({
      kind: 'add-step',
      label: `Add ${blockName}`,
      blockName,
      ...(beforeStepNumber !== undefined && { beforeStepNumber }),
    });
    void this.router.navigateByUrl('/build');
  }

  private tellRenamed(oldNames: ReadonlyMap<string, string>, names: ReadonlyMap<string, string>): void {
    for (const [id, name] of names) {
      // A workflow that is new since the last look has no old name and isn't taken for a renamed
      // one.
      const oldName = oldNames.get(id) ?? name;
      if (oldName !== name) void this.chats.renameWorkflow(id, oldName, name);
    }
  }

  private showBuilder(): void {
    if (this.settings().onboardingCompleted && !this.assistant.builderOpen()) void this.router.navigateByUrl('/build');
  }
}
