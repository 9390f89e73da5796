import { Injectable, effect, inject, untracked } from '@angular/core';
import { NotificationStore, SignInService } from '@orvend/core-data-access';
import type { RunFixAction } from '@orvend/core-utils';
import { ApiFamily, getBlockByName } from '@orvend/core-utils';
import { AuthService, AuthStore, DiagnosticsService } from '@orvend/settings-data-access';
import { WorkflowManagerService } from '@orvend/shared-utils';
import { moveForFix, pairedStepRoles, stepNeedsPassword } from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';
import { RunControl } from './run-control';
import { StepAdding, newStep } from './step-adding';
import { StepEditing } from './step-editing';
import { WorkflowFolders } from './workflow-folders';

type MoveStep = Extract<RunFixAction, { readonly kind: 'move-step' }>;
type AddStep = Extract<RunFixAction, { readonly kind: 'add-step' }>;
type RunTheRest = Extract<RunFixAction, { readonly kind: 'run-the-rest' }>;

/** Does what a fix button says, wherever it was pressed. */
@Injectable()
export class FixActions {
  private readonly workflow = inject(OpenWorkflow);
  private readonly steps = inject(StepEditing);
  private readonly adding = inject(StepAdding);
  private readonly folders = inject(WorkflowFolders);
  private readonly control = inject(RunControl);
  private readonly auth = inject(AuthService);
  private readonly signIns = inject(SignInService);
  private readonly session = inject(AuthStore);
  private readonly diagnostics = inject(DiagnosticsService);
  private readonly notifications = inject(NotificationStore);

  /** The last action that changed the steps. Its button stays until the next frame, and may be pressed again. */
  private done: RunFixAction | undefined;

  constructor() {
    // An action that was chosen on another page, which then opened the workflow here.
    const { pendingFixAction } = inject(WorkflowManagerService);
    effect(() => {
      const fix = pendingFixAction();
      if (!fix || !this.workflow.isLoaded()) return;
      untracked(() => {
        pendingFixAction.set(null);
        this.perform(fix);
      });
    });
  }

  perform(fix: RunFixAction): void {
    if (fix === this.done) return;
    const before = this.workflow.steps();
    this.carryOut(fix);
    if (this.workflow.steps() !== before) this.done = fix;
  }

  private carryOut(fix: RunFixAction): void {
    switch (fix.kind) {
      case 'open-setting':
        if (fix.stepNumber !== undefined) this.steps.openSettings(this.placeOfSettings(fix.stepNumber - 1));
        break;
      case 'choose-file':
        this.steps.openSettings(this.workflow.steps().findIndex(({ block }) => block?.family === ApiFamily.DATA));
        break;
      case 'choose-folder':
        this.folders.browse(fix.target === 'output' ? 'results' : 'documents');
        break;
      case 'show-in-folder':
        // The button belongs to a failed document, which is still in the documents folder.
        void this.folders.show('documents');
        break;
      case 'sign-in':
        void this.signIns.signIn();
        break;
      case 'move-step':
        this.moveStep(fix);
        break;
      case 'add-step':
        this.addStep(fix);
        break;
      case 'run-the-rest':
        void this.runTheRest(fix);
        break;
      case 'skip-files':
        this.control.skipFiles(fix.fileNames);
        break;
      case 'keep-as-is':
        this.control.accept(fix.choice);
        break;
      case 'export-diagnostics':
        void this.diagnostics.export().then((outcome) => this.notifications.notify('info', outcome));
        break;
      case 'add-credits':
        // No button on this page offers it.
        break;
    }
  }

  private async runTheRest(fix: RunTheRest): Promise<void> {
    if (fix.signsIn === 'anew') {
      const workflowId = this.workflow.id();
      // Otherwise the browser would sign in with the same account, without a question.
      await this.auth.logout();
      if (this.workflow.id() !== workflowId) return;
    }
    this.control.runTheRest(fix);
    // The run waits for it.
    if (fix.signsIn && !this.session.isSignedIn()) void this.signIns.signIn();
  }

  /** The settings for Redact PDF are those of the Find step before it, since it has none of its own. */
  private placeOfSettings(index: number): number {
    return pairedStepRoles(this.workflow.steps()).get(index) === 'redact' ? index - 1 : index;
  }

  private moveStep(fix: MoveStep): void {
    const move = moveForFix(this.workflow.steps(), fix);
    if (move) this.steps.move(move.from, move.to, move.count);
  }

  private addStep({ blockName, beforeStepNumber }: AddStep): void {
    if (blockName === undefined) {
      this.adding.openLibraryForFirstStep();
      return;
    }
    if (!this.workflow.mayChange()) return;
    const block = getBlockByName(blockName);
    if (!block) {
      this.notifications.notify('warning', `"${blockName}" isn't in the step library.`);
      return;
    }
    const count = this.workflow.steps().length;
    const index = Math.min(Math.max((beforeStepNumber ?? count + 1) - 1, 0), count);
    const step = newStep(block);
    this.adding.add(step, index);
    // Without it the step does nothing, and its card doesn't say so.
    if (stepNeedsPassword(step, block)) this.steps.openSettings(index);
  }
}
