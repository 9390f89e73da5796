/*
 * Compares each step's index with `current` to choose its classes and icon. With three steps and
 * `current` at 1, step 0 gets the check, step 1 keeps its icon and gets `aria-current`, and step 2
 * keeps its icon unmarked; at 3 all of them are done.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { FaToSvgIconPipe, faCheck } from '@orvend/shared-utils';
import type { IconDefinition } from '@orvend/shared-utils';
import { IconComponent } from '../icon.component';

interface StepIndicatorStep {
  /**
   * Also the key that the list tracks its items by, so labels should differ within one sequence.
   */
  readonly label: string;
  readonly icon: IconDefinition;
}

/** Shows how far a sequence of steps has come. It only informs: a click does nothing. */
@Component({
  selector: 'orvend-step-indicator',
  template: `
    <ol>
      @for (step of steps(); track step.label; let index = $index) {
        <li
          [class.done]="index < current()"
          [class.current]="index === current()"
          [attr.aria-current]="index === current() ? 'step' : null"
        >
          <span class="mark">
            <orvend-icon [icon]="(index < current() ? doneIcon : step.icon) | faToSvgIcon" />
          </span>
          <span>{{ step.label }}</span>
        </li>
      }
    </ol>
  `,
  styleUrl: './step-indicator.component.scss',
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StepIndicatorComponent {
  readonly steps = input.required<readonly StepIndicatorStep[]>();
  /** Counted from 0. */
  readonly current = input.required<number>();

  protected readonly doneIcon = faCheck;
}
