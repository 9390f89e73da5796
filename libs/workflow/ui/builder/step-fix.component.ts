import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { RunFixAction } from '@orvend/core-utils';
import type { StepFixCallout } from '@orvend/workflow-utils';

/** In the card of a misplaced step: what would happen, and the button against it. Its clicks don't select the step. */
@Component({
  selector: 'orvend-step-fix',
  template: `
    <div class="strip" data-tone="warning">
      <p>{{ callout().consequence }}</p>
      <button type="button" class="button small" (click)="fixClicked.emit(callout().fix)">
        {{ callout().fix.label }}
      </button>
    </div>
  `,
  styles: `
    @use './node';

    @include node.strip;
  `,
  host: { '(click)': '$event.stopPropagation()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StepFixComponent {
  readonly callout = input.required<StepFixCallout>();
  readonly fixClicked = output<RunFixAction>();
}
