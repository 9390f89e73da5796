import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { RunFixAction } from '@orvend/core-utils';
import type { StepFixCallout } from '@orvend/workflow-utils';

/**
 * Shown in the card of a misplaced step: what would go wrong, and a button that mends it if there is a way. Clicks on
 * it don't select the step.
 */
@Component({
  selector: 'orvend-step-fix',
  template: `
    <div class="strip" data-tone="warning">
      <p>{{ callout().consequence }}</p>
      @if (callout().fix; as fix) {
        <button type="button" class="button small" (click)="fixClicked.emit(fix)">{{ fix.label }}</button>
      }
    </div>
  `,
  styles: `
    @use './node';

    @include node.strip;

    // The button stands on the left: once pressed it disappears, and Delete must not move under the pointer.
    .strip {
      flex-direction: column;
      align-items: flex-start;
      gap: var(--space-2);
    }
  `,
  host: { '(click)': '$event.stopPropagation()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StepFixComponent {
  readonly callout = input.required<StepFixCallout>();
  readonly fixClicked = output<RunFixAction>();
}
