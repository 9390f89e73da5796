import { DestroyRef, Injectable, computed, inject } from '@angular/core';
import { AnalyticsService, DialogService } from '@orvend/bridge-data-access';
import { NotificationStore } from '@orvend/core-data-access';
import type { ParameterValues, WorkflowStep } from '@orvend/core-utils';
import { AnalyticsEventName, stepGoneMessage } from '@orvend/core-utils';
import { ConfirmService } from '@orvend/shared-ui';
import { StepUndoService, WorkflowStore } from '@orvend/workflow-data-access';
import type { OpenedStep } from '@orvend/workflow-utils';
import {
  isKnownStep,
  isRedactLostWithout,
  pairedStepRoles,
  parameterChangedPayload,
  stepName,
} from '@orvend/workflow-utils';
import { OpenWorkflow } from './open-workflow';
import { WorkflowPersistence } from './workflow-persistence';

const PDF_FILES = [{ name: 'PDF Files', extensions: ['pdf'] }];

/** What the settings window shows. */
interface SettingsTarget {
  /** As it was when the window opened. */
  readonly step: WorkflowStep;
  /** For a new step: adds it to the workflow with the saved settings. */
  readonly add?: (step: WorkflowStep) => void;
}

/** Every change that the person makes to the steps: each is told by a toast, and can be taken back there. */
@Injectable()
export class StepEditing {
  private readonly workflow = inject(OpenWorkflow);
  private readonly persistence = inject(WorkflowPersistence);
  private readonly store = inject(WorkflowStore);
  private readonly lastChange = inject(StepUndoService);
  private readonly notifications = inject(NotificationStore);
  private readonly questions = inject(ConfirmService);
  private readonly dialogs = inject(DialogService);
  private readonly analytics = inject(AnalyticsService);

  private readonly target = this.workflow.whileOpen<SettingsTarget | undefined>(undefined);
  /** The step in the settings window, as it was when the window opened. */
  readonly opened = computed(() => this.target()?.step);

  constructor() {
    // An Undo in the assistant's panel also has to remove the last run's result and store the workflow.
    inject(DestroyRef).onDestroy(this.lastChange.onUndo(() => this.settle()));
  }

  /** During a run the settings can be viewed, but not changed. */
  openSettings(index: number): void {
    const step = this.workflow.steps()[index];
    if (!step) return;
    this.workflow.selectedIndex.set(index);
    this.target.set(isKnownStep(step) ? { step } : undefined);
  }

  /** Opens the settings of a step that isn't in the workflow yet; `add` is called when they are saved. */
  openNew(step: WorkflowStep, add: (step: WorkflowStep) => void): void {
    this.target.set({ step, add });
  }

  closeSettings(): void {
    this.target.set(undefined);
  }

  /** Takes over what was changed in the window; whatever else has changed since it opened stays. */
  saveSettings(values: ParameterValues): void {
    const target = this.target();
    if (!target || !this.workflow.mayChange()) return;
    this.closeSettings();
    const { step: opened, add } = target;
    if (add) {
      add({ ...opened, parameterValues: values });
      return;
    }
    const stepIndex = this.workflow.steps().findIndex(({ id }) => id === opened.id);
    const changed = Object.entries(values).filter(([name, value]) => value !== (opened.parameterValues[name] ?? ''));
    // The assistant may have removed it while the window was open.
    if (stepIndex < 0 && changed.length > 0) this.notifications.notify('warning', stepGoneMessage(opened.block.name));
    this.change(`Changed ${opened.block.name}`, () => {
      for (const [name, value] of changed) this.changeValue(stepIndex, name, value);
    });
  }

  /** The file for a parameter of the step in the window; nothing when cancelled. */
  async pickFile(parameterName: string): Promise<string | undefined> {
    const parameter = this.opened()?.block.parameters.find(({ name }) => name === parameterName);
    if (!this.workflow.mayChange()) return undefined;
    // A picker that fails has picked nothing.
    const files = await this.dialogs.openFiles(parameter?.fileFilters ?? PDF_FILES).catch(() => []);
    return files[0];
  }

  /** A Redact PDF step that only this Find step serves is removed with it, after the person has confirmed. */
  async remove(index: number): Promise<void> {
    const steps = this.workflow.steps();
    const takesRedact = pairedStepRoles(steps).get(index) === 'find' && isRedactLostWithout(steps, index);
    const removed = steps.slice(index, index + (takesRedact ? 2 : 1));
    if (removed.length === 0 || !this.workflow.mayChange()) return;
    if (takesRedact && !(await this.confirmPair(removed.map(stepName)))) return;
    // By now the steps may have moved, or be those of another workflow.
    const left = this.workflow.steps().filter((step) => !removed.some(({ id }) => id === step.id));
    if (left.length + removed.length !== this.workflow.steps().length || !this.workflow.mayChange()) return;
    this.change(`Removed ${removed.map(stepName).join(' and ')}`, () => this.store.replaceSteps(left, 'edit'));
  }

  /** Moves `count` steps together; `to` is their place among the others. */
  move(from: number, to: number, count = 1): void {
    const step = this.workflow.steps()[from];
    if (!step || !this.workflow.mayChange()) return;
    this.change(`Moved ${count > 1 ? 'Find and redact' : stepName(step)}`, () => {
      this.store.moveStep(from, to, count);
      this.workflow.selectedIndex.set(to);
    });
  }

  /** However many steps it touches, one Undo takes it back. */
  change(label: string, change: () => void): void {
    const before = this.workflow.steps();
    change();
    const entry = this.lastChange.record(label, before, this.workflow.steps());
    if (!entry) return;
    this.settle();
    const toast = this.notifications.notify('info', label, {
      action: { label: 'Undo', run: () => this.undo(entry.id, toast) },
    });
  }

  private changeValue(stepIndex: number, paramName: string, after: string): void {
    const before = this.stepAt(stepIndex)?.parameterValues[paramName] ?? '';
    this.store.changeStepParameter(stepIndex, paramName, after);
    const step = this.stepAt(stepIndex);
    if (!step || before === after) return;
    const change = { stepIndex, step, paramName, before, after };
    this.analytics.track(
      AnalyticsEventName.StepParameterChanged,
      parameterChangedPayload({ workflowId: this.workflow.id(), change, source: 'user' }),
    );
  }

  private stepAt(index: number): WorkflowStep | undefined {
    const step: OpenedStep | undefined = this.workflow.steps()[index];
    return step && isKnownStep(step) ? step : undefined;
  }

  private confirmPair([find, redact]: readonly string[]): Promise<boolean> {
    return this.questions.confirm({
      title: 'Remove both steps?',
      message: `${redact} blacks out what ${find} finds, so on its own it has nothing to work on and the workflow will not run. Both steps will be removed.`,
      confirmLabel: 'Remove both',
      destructive: true,
    });
  }

  /** May be called by a toast after the page was left. */
  private undo(changeId: string, toast: string): void {
    if (!this.workflow.mayChange()) return;
    const result = this.lastChange.undo(changeId);
    this.notifications.dismiss(toast);
    if (result === 'undone') this.settle();
    else this.notifications.notify('warning', "Can't undo: the workflow has changed since.");
  }

  private settle(): void {
    this.workflow.forgetFinishedRun();
    this.persistence.save();
  }
}
