import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import type { FileRunState } from '@orvend/core-utils';
import type { PagedList } from '@orvend/workflow-utils';
import { FileProgressPanelComponent } from './file-progress-panel.component';
import { FileRows } from './file-rows';
import type { RunProgress } from './workflow-toolbar.component';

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
  readonly runProgress = input.required<RunProgress | null | undefined>();
  readonly fileStates = input.required<PagedList<FileRunState>>();

  /** The step under way counts as done. */
  protected readonly percent = computed(() => {
    const { stepIndex = 0, stepCount = 0 } = this.runProgress() ?? {};
    return stepCount > 0 ? Math.min(100, Math.round(((stepIndex + 1) / stepCount) * 100)) : 0;
  });
  protected readonly words = computed(() => {
    const at = this.runProgress();
    return at ? [`Step ${at.stepIndex + 1} of ${at.stepCount}`, at.stepName].filter(Boolean).join(' · ') : 'Starting…';
  });
  protected readonly hasSeveralFiles = computed(() => new FileRows(this.fileStates()).total > 1);
}
