/*
 * Shows a fixed empty state under the heading "Workflows"; it reads no data and has no actions,
 * and the icon is a field only because the template can't reach an import by itself.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { EmptyStateComponent, PageComponent } from '@orvend/shared-ui';
import { faFileLinesOutline } from '@orvend/shared-utils';

@Component({
  selector: 'orvend-workflows-page',
  template: `
    <orvend-page heading="Workflows">
      <div class="card">
        <orvend-empty-state
          [icon]="icon"
          title="Nothing to list yet"
          message="Your workflows and the templates appear here once workflows can be built."
        />
      </div>
    </orvend-page>
  `,
  imports: [EmptyStateComponent, PageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WorkflowsPageComponent {
  protected readonly icon = faFileLinesOutline;
}
