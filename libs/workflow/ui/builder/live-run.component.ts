/*
 * Shows a run's progress as a line of words above a bar, and adds the panel of files once more
 * than one file is present. Everything is derived from the two inputs, and a run without progress
 * yet reads as "Starting…" at 0%.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import type { FileRunState } from '@orvend/core-utils';
import type { PagedList, RunProgressState } from '@orvend/workflow-utils';
import { shareDone } from '@orvend/workflow-utils';
import { FileProgressPanelComponent } from './file-progress-panel.component';
import { FileRows } from './file-rows';

/** The progress of a live run and, if it has several files, of each file. */
@Component({
  selector: 'orvend-live-run',
  template: `
    <div class="now cut">{{ words() }}</div>
    <span
      class="progress"
      role="progressbar"
      aria-valuemin="0"
      aria-valuemax="100"
      [attr.aria-label]="'Workflow progress: ' + percent() + '%'"
      [attr.aria-valuenow]="percent()"
      [style.--value]="percent() + '%'"
    >
      <span></span>
    </span>
    @if (hasSeveralFiles()) {
      <orvend-file-progress-panel [fileStates]="fileStates()" />
    }
  `,
  styleUrl: './live-run.component.scss',
  imports: [FileProgressPanelComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class LiveRunComponent {
  readonly runProgress = input.required<RunProgressState | null | undefined>();
  readonly fileStates = input.required<PagedList<FileRunState>>();

  protected readonly percent = computed(() => {
    const at = this.runProgress();
    // Rounded down, so that 100% doesn't show early: a share of 0.996 gives 99.
    return at ? Math.floor(shareDone(at) * 100) : 0;
  });
  protected readonly words = computed(() => {
    const at = this.runProgress();
    // `stepIndex` counts from 0, so index 1 of 4 reads "Step 2 of 4". An empty step name is
    // filtered out together with its separator.
    return at ? [`Step ${at.stepIndex + 1} of ${at.stepCount}`, at.stepName].filter(Boolean).join(' · ') : 'Starting…';
  });
  /**
   * Building the rows anew at each change is cheap, as pages already read come from the cache in
   * FileRows.
   */
  protected readonly hasSeveralFiles = computed(() => new FileRows(this.fileStates()).total > 1);
}
