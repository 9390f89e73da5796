/*
 * Shows the finished and waiting runs as a searchable list with a tab for those that need
 * attention, and lets the person open a run or clear the history. The store supplies the runs,
 * while `place` holds the tab, the query and the part of the list to draw. From these a chain of
 * computed values turns entries into rows, filters them and cuts out the part on screen. Clearing
 * goes through a question that is repeated if more files have begun to wait meanwhile.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
  ChangeDetectionStrategy,
  Component,
  Injector,
  afterNextRender,
  computed,
  inject,
  viewChild,
} from '@angular/core';
import type { ElementRef } from '@angular/core';
import { MatTabLink, MatTabNav, MatTabNavPanel } from '@angular/material/tabs';
import { Router } from '@angular/router';
import type { RunHistoryEntry } from '@orvend/core-utils';
import { HistoryStore } from '@orvend/history-data-access';
import {
  ConfirmService,
  EmptyStateComponent,
  IconComponent,
  PageComponent,
  SearchBoxComponent,
  SpinnerComponent,
  UndrawnRowsComponent,
  injectListPlace,
} from '@orvend/shared-ui';
import {
  ClockService,
  FaToSvgIconPipe,
  faClockOutline,
  faMagnifyingGlassOutline,
  faTrashCan,
  formatRunDate,
} from '@orvend/shared-utils';
import { RunRowComponent } from './run-row.component';
import type { HistoryRow } from './run-row.component';
import { needsAttention, newerRunNote, runStatusView, triggerLabel } from './run-status';

export type HistoryTab = 'all' | 'attention';

/** What ran, and what needs somebody. */
@Component({
  selector: 'orvend-history-page',
  templateUrl: './history-page.component.html',
  styleUrl: './history-page.component.scss',
  imports: [
    EmptyStateComponent,
    FaToSvgIconPipe,
    IconComponent,
    MatTabLink,
    MatTabNav,
    MatTabNavPanel,
    NgTemplateOutlet,
    PageComponent,
    RunRowComponent,
    SearchBoxComponent,
    SpinnerComponent,
    UndrawnRowsComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class HistoryPageComponent {
  private readonly history = inject(HistoryStore);
  private readonly clock = inject(ClockService);
  private readonly questions = inject(ConfirmService);
  private readonly router = inject(Router);
  private readonly injector = inject(Injector);

  protected readonly place = injectListPlace('history');
  /**
   * The tab is kept as a position: 1 is attention, and any other value falls back to all runs.
   */
  protected readonly tab = computed<HistoryTab>(() => (this.place.tab() === 1 ? 'attention' : 'all'));

  protected readonly isLoading = this.history.isLoading;
  /**
   * Runs at work are not counted, so the page can be empty while one is running.
   */
  protected readonly isEmpty = computed(() => this.history.totalRuns() === 0);
  /**
   * Counted from all entries rather than the visible rows, so searching doesn't change the number
   * on the tab.
   */
  protected readonly attentionCount = computed(() => this.history.entries().filter(needsAttention).length);
  /**
   * Kept apart from the filter below: typing or changing tabs filters these rows again without
   * formatting their dates anew. One `now` serves the whole list.
   */
  private readonly rows = computed(() => {
    const now = this.clock.now();
    return this.history.recentRuns().map((entry) => rowOf(entry, now));
  });
  protected readonly wanted = computed(() => this.place.query().trim().toLowerCase());
  /**
   * An empty query keeps every row of the tab, because each text includes the empty one.
   */
  protected readonly visibleRows = computed(() =>
    this.rows().filter(
      ({ entry, workflow }) =>
        (this.tab() === 'all' || needsAttention(entry)) && workflow.toLowerCase().includes(this.wanted()),
    ),
  );

  protected readonly part = computed(() => this.place.part(this.visibleRows()));

  /**
   * Undefined while the template draws no such element, hence the optional call when focus is
   * moved.
   */
  private readonly wayOn = viewChild<ElementRef<HTMLElement>>('wayOn');
  protected readonly icons = { noRuns: faClockOutline, search: faMagnifyingGlassOutline, clear: faTrashCan };

  protected onCellClick({ entry }: HistoryRow): void {
    void this.router.navigate(['/history', entry.id]);
  }

  protected onGoToWorkflows(): void {
    void this.router.navigate(['/workflows']);
  }

  protected async onClearHistory(): Promise<void> {
    // Taken before the question is shown, because this is the number the person agrees to. If it
    // was 0 and 2 files are waiting by the time of the answer, the question comes back with the
    // new number.
    const waiting = this.waitingCount();
    const isAgreed = await this.questions.confirm({
      title: 'Clear run history?',
      message: `This permanently removes all run records.${waitingNote(waiting)} This can't be undone.`,
      confirmLabel: 'Clear history',
      destructive: true,
    });
    if (!isAgreed) return;
    // Files that have arrived since were not agreed on.
    if (this.waitingCount() > waiting) return this.onClearHistory();
    // The store keeps the hidden rows of runs at work, so this doesn't empty it while something is
    // running.
    this.history.clearHistory();
    // The button that had the focus is gone; the keyboard would start again at the top of the window.
    afterNextRender(() => this.wayOn()?.nativeElement.focus(), { injector: this.injector });
  }

  /**
   * Adds up files, not runs: two rows with 2 and 3 waiting files give 5.
   */
  private waitingCount(): number {
    return this.history.waitingAttempts().reduce((sum, { attempt }) => sum + (attempt?.waitingCount ?? 0), 0);
  }
}

/** Only their rows know of these files: the folder watcher offers none twice. */
function waitingNote(count: number): string {
  // The other texts bring their own leading space, so the message has no double space when nothing
  // waits.
  if (count === 0) return '';
  return count === 1
    ? " The file that is waiting won't run by itself anymore."
    : ` The ${count} files that are waiting won't run by themselves anymore.`;
}

/**
 * Prepares the texts once per entry, so the filter can compare `workflow` and the click handler
 * still finds the run's id in `entry`.
 */
function rowOf(entry: RunHistoryEntry, now: Date): HistoryRow {
  return {
    entry,
    status: runStatusView(entry),
    newerRunNote: newerRunNote(entry),
    workflow: entry.workflowName,
    trigger: triggerLabel(entry),
    date: formatRunDate(entry.startedAt, now),
  };
}
