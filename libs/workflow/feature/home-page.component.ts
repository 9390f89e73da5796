import { ChangeDetectionStrategy, Component } from '@angular/core';
import { EmptyStateComponent, PageComponent } from '@orvend/shared-ui';
import { faWandMagicSparklesOutline } from '@orvend/shared-utils';

@Component({
  selector: 'orvend-home-page',
  template: `
    <orvend-page kind="column" heading="What should happen to your documents?">
      <div class="card">
        <orvend-empty-state
          [icon]="icon"
          title="Your workspace is ready"
          message="Soon you can describe a workflow here, start a blank one or pick a template."
        />
      </div>
    </orvend-page>
  `,
  imports: [EmptyStateComponent, PageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class HomePageComponent {
  protected readonly icon = faWandMagicSparklesOutline;
}
