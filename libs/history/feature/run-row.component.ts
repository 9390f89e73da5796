import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { RunHistoryEntry } from '@orvend/core-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faChevronRight } from '@orvend/shared-utils';
import type { RunStatusView } from './run-status';

/** One run with the words of its cells. */
export interface HistoryRow {
  readonly entry: RunHistoryEntry;
  readonly status: RunStatusView;
  readonly newerRunNote: string;
  readonly workflow: string;
  readonly trigger: string;
  readonly date: string;
}

/** A row of the table of runs. All of it can be pressed; the button in it is there for the keyboard. */
@Component({
  selector: 'orvend-run-row',
  templateUrl: './run-row.component.html',
  styleUrl: './run-row.component.scss',
  host: { role: 'row', '[class.partial]': 'row().status.partial', '(click)': 'opened.emit()' },
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class RunRowComponent {
  readonly row = input.required<HistoryRow>();
  readonly opened = output();

  protected readonly openIcon = faChevronRight;

  protected onOpenButton(event: Event): void {
    // Or the row would open the run once more.
    event.stopPropagation();
    this.opened.emit();
  }
}
