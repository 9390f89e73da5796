import { ChangeDetectionStrategy, Component } from '@angular/core';
import { EmptyStateComponent, PageComponent } from '@orvend/shared-ui';
import { faClockRotateLeftOutline } from '@orvend/shared-utils';

@Component({
  selector: 'orvend-history-page',
  template: `
    <orvend-page kind="list" heading="History">
      <div class="card">
        <orvend-empty-state
          [icon]="icon"
          title="No runs to show yet"
          message="Every run will be listed here, with what became of each document."
        />
      </div>
    </orvend-page>
  `,
  imports: [EmptyStateComponent, PageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class HistoryPageComponent {
  protected readonly icon = faClockRotateLeftOutline;
}
