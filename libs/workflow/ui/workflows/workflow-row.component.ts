import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { ConfirmService, SwitchComponent, WorkflowMenuComponent } from '@orvend/shared-ui';
import type { WorkflowMenuAction } from '@orvend/shared-ui';
import { ClockService, deriveWorkflowStatus, formatRelativeTime, workflowModeOf } from '@orvend/shared-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';

export interface WorkflowRowOpenEvent {
  readonly entry: SavedWorkflowEntry;
  readonly openMethod: 'click' | 'keyboard';
}

export interface WorkflowRowAutomaticEvent {
  readonly entry: SavedWorkflowEntry;
  /** Whether the workflow shall run automatically. */
  readonly enabled: boolean;
}

export interface WorkflowRowRenameEvent {
  readonly entry: SavedWorkflowEntry;
  /** The new name, trimmed and different from the old one. */
  readonly name: string;
}

const HELD_BACK =
  'Automatic runs are paused — this workflow has steps that need the Ostrel cloud and cannot run in Local only mode.';

/**
 * A saved workflow in a list. It confirms deletion and renaming by itself, and leaves the action to the host. What
 * isn't part of the entry, such as the last run, is an input.
 */
@Component({
  selector: 'orvend-workflow-row',
  templateUrl: './workflow-row.component.html',
  styleUrl: './workflow-row.component.scss',
  host: { role: 'listitem', '[class.columns]': 'columns()', '(click)': 'onRowClick($event)' },
  imports: [MatTooltip, SwitchComponent, WorkflowMenuComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WorkflowRowComponent {
  readonly entry = input.required<SavedWorkflowEntry>();
  /** Name, status and time start at the same place in every row. */
  readonly columns = input(false);
  readonly lastRunAt = input<string | null>(null);
  readonly lastRunFailed = input(false);
  /** The watched folder is gone, or on a drive that doesn't answer. */
  readonly sourceUnreadable = input(false);
  /** It is watching, and every run would be refused for a step that needs the cloud. */
  readonly watchPaused = input(false);
  readonly signedOut = input(false);
  readonly running = input(false);
  /** Undefined until the workflow was checked. */
  readonly hasBlockers = input<boolean | undefined>();
  /** The current time for texts like "yesterday"; null uses the clock. */
  readonly now = input<Date | null>(null);

  readonly opened = output<WorkflowRowOpenEvent>();
  readonly automaticChange = output<WorkflowRowAutomaticEvent>();
  readonly renamed = output<WorkflowRowRenameEvent>();
  readonly exported = output<SavedWorkflowEntry>();
  /** Raised only after the person has confirmed. */
  readonly deleted = output<SavedWorkflowEntry>();

  private readonly questions = inject(ConfirmService);
  private readonly clock = inject(ClockService);

  protected readonly status = computed(() =>
    deriveWorkflowStatus({
      entry: this.entry(),
      running: this.running(),
      sourceUnreadable: this.sourceUnreadable(),
      watchPaused: this.watchPaused(),
      signedOut: this.signedOut(),
      lastRunFailed: this.lastRunFailed(),
      hasBlockers: this.hasBlockers() ?? false,
    }),
  );
  protected readonly time = computed(() => {
    const now = this.now() ?? this.clock.now();
    const lastRun = formatRelativeTime(this.lastRunAt(), now);
    if (lastRun) return `${this.running() ? 'Started' : 'Last run'} ${lastRun}`;
    const lastEdit = formatRelativeTime(this.entry().lastSavedAt, now);
    return lastEdit && `Edited ${lastEdit}`;
  });
  /** The switch also shows while watching is off, to turn it on again, but not for a workflow that can't run. */
  protected readonly hasSwitch = computed(
    () => workflowModeOf(this.entry()) === 'auto' && this.status().kind !== 'needs-setup',
  );
  protected readonly isOn = computed(() => this.entry().watchEnabled === true && !this.watchPaused());
  protected readonly switchLabel = computed(() => `${this.isOn() ? 'Pause' : 'Turn on'} ${this.entry().name}`);
  protected readonly switchTooltip = computed(() => (this.watchPaused() ? HELD_BACK : ''));

  protected onRowClick({ target }: Event): void {
    const isBesideSwitch = target instanceof Element && target.closest('.toggle') !== null;
    if (!isBesideSwitch) this.opened.emit({ entry: this.entry(), openMethod: 'click' });
  }

  /** The name is a button, so that the row can be opened by keyboard. */
  protected onOpenButton(event: MouseEvent): void {
    event.stopPropagation();
    // A click caused by Enter or Space has `detail` 0.
    this.opened.emit({ entry: this.entry(), openMethod: event.detail === 0 ? 'keyboard' : 'click' });
  }

  protected onSwitch(enabled: boolean): void {
    this.automaticChange.emit({ entry: this.entry(), enabled });
  }

  protected async onMenuAction(action: WorkflowMenuAction): Promise<void> {
    if (action === 'rename') await this.rename(this.entry());
    else if (action === 'export') this.exported.emit(this.entry());
    else await this.delete(this.entry());
  }

  private async rename(entry: SavedWorkflowEntry): Promise<void> {
    const answer = await this.questions.promptText({
      title: 'Rename workflow',
      initialValue: entry.name,
      confirmLabel: 'Rename',
      placeholder: 'Workflow name',
    });
    const name = answer?.trim();
    if (name && name !== entry.name) this.renamed.emit({ entry, name });
  }

  private async delete(entry: SavedWorkflowEntry): Promise<void> {
    if (this.running()) return;
    const isAgreed = await this.questions.confirm({
      title: 'Delete workflow?',
      message: `"${entry.name}" will be permanently deleted. This cannot be undone.`,
      confirmLabel: 'Delete',
      destructive: true,
    });
    if (isAgreed) this.deleted.emit(entry);
  }
}
