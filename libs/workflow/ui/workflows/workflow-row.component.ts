import { ChangeDetectionStrategy, Component, computed, inject, input, output } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { ConfirmService, SwitchComponent, WorkflowMenuComponent } from '@orvend/shared-ui';
import type { WorkflowMenuAction } from '@orvend/shared-ui';
import { deriveWorkflowStatus, formatRelativeTime, workflowModeOf } from '@orvend/shared-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';

export interface WorkflowRowOpenEvent {
  readonly entry: SavedWorkflowEntry;
  readonly openMethod: 'click' | 'keyboard';
}

export interface WorkflowRowAutomaticEvent {
  readonly entry: SavedWorkflowEntry;
  /** What the person asked for. */
  readonly enabled: boolean;
}

export interface WorkflowRowRenameEvent {
  readonly entry: SavedWorkflowEntry;
  /** Trimmed, and another than before. */
  readonly name: string;
}

const HELD_BACK =
  'Automatic runs are paused — this workflow has steps that need the Ostrel cloud and cannot run in Local only mode.';

/**
 * A saved workflow in a list. It asks its own questions, and leaves every action to whoever shows it. What it can't see
 * in the entry, such as the last run, is handed in.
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
  /** It is watching, and every run would be refused for a step that needs the cloud. */
  readonly watchPaused = input(false);
  readonly running = input(false);
  /** Undefined while nobody has looked. */
  readonly hasBlockers = input<boolean | undefined>();
  /** What "yesterday" is measured from; null for now. */
  readonly now = input<Date | null>(null);

  readonly opened = output<WorkflowRowOpenEvent>();
  readonly automaticChange = output<WorkflowRowAutomaticEvent>();
  readonly renamed = output<WorkflowRowRenameEvent>();
  readonly exported = output<SavedWorkflowEntry>();
  /** The person has agreed. */
  readonly deleted = output<SavedWorkflowEntry>();

  private readonly questions = inject(ConfirmService);

  protected readonly status = computed(() =>
    deriveWorkflowStatus({
      entry: this.entry(),
      running: this.running(),
      watchPaused: this.watchPaused(),
      lastRunFailed: this.lastRunFailed(),
      hasBlockers: this.hasBlockers() ?? false,
    }),
  );
  protected readonly time = computed(() => {
    const now = this.now() ?? new Date();
    const lastRun = formatRelativeTime(this.lastRunAt(), now);
    if (lastRun) return `${this.running() ? 'Started' : 'Last run'} ${lastRun}`;
    const lastEdit = formatRelativeTime(this.entry().lastSavedAt, now);
    return lastEdit && `Edited ${lastEdit}`;
  });
  /** Also while it is off, which is where the person turns it on again; what can't run has nothing to switch. */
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

  /** The row's entry for the keyboard. */
  protected onOpenButton(event: MouseEvent): void {
    event.stopPropagation();
    // Enter and Space arrive as a click that no pointer made.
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
