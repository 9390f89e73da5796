/*
 * Shows a page under the open workflow's name with a fixed notice in place of steps, whatever the
 * store holds. `name` is handed on uncalled and read in the template, so the heading follows a
 * renaming under OnPush.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { EmptyStateComponent, PageComponent } from '@orvend/shared-ui';
import { WorkflowManagerService, faPuzzlePieceOutline } from '@orvend/shared-utils';

@Component({
  selector: 'orvend-build-page',
  template: `
    <orvend-page [heading]="workflowName()">
      <div class="card">
        <orvend-empty-state
          [icon]="icon"
          title="No steps yet"
          message="Steps can't be added in this version. The step library comes with one of the next."
        />
      </div>
    </orvend-page>
  `,
  imports: [EmptyStateComponent, PageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class BuildPageComponent {
  protected readonly workflowName = inject(WorkflowManagerService).name;
  protected readonly icon = faPuzzlePieceOutline;
}
