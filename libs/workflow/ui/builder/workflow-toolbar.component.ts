import type { ElementRef } from '@angular/core';
import {
  ChangeDetectionStrategy,
  Component,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import type { RunFixAction } from '@orvend/core-utils';
import { IconComponent, PageHeaderComponent, SwitchComponent, WorkflowMenuComponent } from '@orvend/shared-ui';
import type { WorkflowMenuAction } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faPlay, faStop } from '@orvend/shared-utils';
import type { RunChecks } from '@orvend/workflow-utils';
import { RunChecklistComponent } from './run-checklist/run-checklist.component';
import { runsOnMac } from './runs-on-mac';
import { WorkflowNameComponent } from './workflow-name.component';

const CORNER_MS = 250;

export type WorkflowToolbarTone = 'success' | 'neutral' | 'warning' | 'error' | 'info';

/** The builder's header: the open workflow's name and status, and the one control that runs it. */
@Component({
  selector: 'orvend-workflow-toolbar',
  templateUrl: './workflow-toolbar.component.html',
  styleUrl: './workflow-toolbar.component.scss',
  host: { '(document:keydown.escape)': 'onEscape()' },
  imports: [
    FaToSvgIconPipe,
    IconComponent,
    MatTooltip,
    PageHeaderComponent,
    RunChecklistComponent,
    SwitchComponent,
    WorkflowMenuComponent,
    WorkflowNameComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WorkflowToolbarComponent {
  /** Empty or absent when no workflow is open. */
  readonly workflowName = input<string>();
  readonly workflowId = input('');
  readonly statusLabel = input('Needs setup');
  readonly statusTone = input<WorkflowToolbarTone>('warning');
  /** Only used in tooltips, like `destFolder`, `isValid` and `hasSteps`. */
  readonly sourceFolder = input('');
  readonly destFolder = input('');
  /** The documents folder is gone, or holds nothing that a run can read. */
  readonly sourceUnreadable = input(false);
  readonly isRunning = input(false);
  readonly isValid = input(true);
  readonly hasSteps = input(false);
  /** Whether the workflow is set to run automatically. */
  readonly automatic = input(false);
  readonly watchOn = input(false);
  readonly watchAvailable = input(false);
  /** The first thing that blocks a run. */
  readonly blockerHint = input('');
  readonly hasBlockers = input(false);
  readonly checks = input<RunChecks>({ blockers: [], worthChecking: [], choices: [] });
  /** Holds the checklist open: a run waits for an answer. */
  readonly checklistOpen = input(false);

  readonly runClicked = output();
  readonly stopClicked = output();
  readonly watchToggled = output();
  readonly exportClicked = output();
  readonly deleteClicked = output();
  readonly workflowsClicked = output();
  readonly nameChanged = output<string>();
  readonly checklistFix = output<RunFixAction>();

  private readonly injector = inject(Injector);
  private readonly name = viewChild(WorkflowNameComponent);
  private readonly control = viewChild.required<ElementRef<HTMLElement>>('control');

  protected readonly icons = { run: faPlay, stop: faStop };
  private readonly runShortcut = runsOnMac() ? '⌘+Enter' : 'Ctrl+Enter';

  protected readonly canRun = computed(() => !this.hasBlockers() && !this.isRunning());
  protected readonly runTooltip = computed(() =>
    this.canRun() ? `Run workflow (${this.runShortcut})` : this.firstMissing() || 'Run workflow',
  );
  protected readonly canSwitch = computed(() => this.watchOn() || this.watchAvailable());
  protected readonly switchTooltip = computed(() => {
    if (this.watchOn()) return 'Switch off to pause automatic runs';
    return this.canSwitch()
      ? 'Switch on to run this workflow whenever new files arrive'
      : this.firstMissing() || 'Not ready to run automatically yet';
  });

  /** The checklist is there while it has something to say and there is a run to start. */
  protected readonly hasChecklist = computed(() => {
    const { blockers, choices } = this.checks();
    return !this.isRunning() && blockers.length + choices.length > 0;
  });
  private readonly pinned = linkedSignal<boolean, boolean>({
    source: this.hasChecklist,
    computation: (hasChecklist, before) => hasChecklist && before?.value === true,
  });
  /** Closed by hand, it opens again when the next attempt to run is held. */
  private readonly held = linkedSignal(() => !this.isRunning() && this.checklistOpen());
  private readonly hovered = signal(false);
  private leaving: ReturnType<typeof setTimeout> | undefined;
  protected readonly isChecklistShown = computed(
    () => [this.pinned(), this.held(), this.hovered()].includes(true) && this.hasChecklist(),
  );

  constructor() {
    // Run and Stop replace each other, so the new button takes over the focus of the one that was pressed.
    effect(() => {
      this.isRunning();
      if (this.control().nativeElement.contains(document.activeElement)) {
        afterNextRender(() => this.focusControl(), { injector: this.injector });
      }
    });
    // After the banner's offer to run automatically was accepted, its button is gone and the focus goes to the switch.
    let wasManual = false;
    effect(() => {
      const isNew = wasManual && this.automatic();
      wasManual = !this.automatic();
      if (!isNew) return;
      afterNextRender(() => document.activeElement === document.body && this.focusControl(), {
        injector: this.injector,
      });
    });
  }

  /** Closes the checklist with a delay, since the pointer may leave the area briefly on its way from the button. */
  protected onPointer(isInside: boolean): void {
    clearTimeout(this.leaving);
    if (isInside) this.hovered.set(true);
    else this.leaving = setTimeout(() => this.hovered.set(false), CORNER_MS);
  }

  protected onRun(): void {
    this.togglePin();
    if (this.canRun()) this.runClicked.emit();
  }

  /** The second half of a double click on Run isn't meant for the button that took its place. */
  protected onStop({ detail }: MouseEvent): void {
    if (detail < 2) this.stopClicked.emit();
  }

  protected togglePin(): void {
    this.pinned.update((pinned) => !pinned && this.hasChecklist());
    this.held.set(this.checklistOpen());
    if (!this.pinned()) this.hovered.set(false);
  }

  protected onFix(action: RunFixAction): void {
    this.pinned.set(false);
    this.hovered.set(false);
    this.focusControl();
    this.checklistFix.emit(action);
  }

  protected onEscape(): void {
    if (!this.isChecklistShown()) return;
    if (this.control().nativeElement.contains(document.activeElement)) this.focusControl();
    this.pinned.set(false);
    this.held.set(false);
    this.hovered.set(false);
  }

  protected onMenu(action: WorkflowMenuAction): void {
    if (action === 'rename') this.name()?.startRename();
    if (action === 'export') this.exportClicked.emit();
    if (action === 'delete' && !this.isRunning()) this.deleteClicked.emit();
  }

  private focusControl(): void {
    this.control().nativeElement.querySelector('button')?.focus();
  }

  private firstMissing(): string {
    if (!this.sourceFolder()) return 'Choose the folder with your documents first';
    const goneFolder = this.checks().blockers.find(({ id }) => id === 'documents-folder-missing');
    if (goneFolder) return goneFolder.title;
    if (this.sourceUnreadable()) return 'The documents folder has no files Ostrel Orvend can read';
    if (!this.hasSteps()) return 'Add a step first';
    if (!this.destFolder()) return 'Choose where to save results first';
    return this.isValid() ? '' : this.blockerHint() || 'Fix the issues on the steps first';
  }
}
