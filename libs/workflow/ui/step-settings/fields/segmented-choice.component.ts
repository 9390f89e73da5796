/*
 * Draws a row of buttons of which the one whose value equals `value` is marked as pressed. A click
 * reports the value to the parent, and the mark moves once the parent passes it back.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';

export interface SegmentedOption {
  /**
   * Must be unique in the list, because the template tracks and compares options by it.
   */
  readonly value: string;
  readonly label: string;
}

/** A choice between two to four short options that need no explanation. */
@Component({
  selector: 'orvend-segmented-choice',
  template: `
    @for (option of options(); track option.value) {
      <button type="button" [attr.aria-pressed]="option.value === value()" (click)="valueChange.emit(option.value)">
        {{ option.label }}
      </button>
    }
  `,
  host: { class: 'segments', role: 'group', '[attr.aria-label]': 'ariaLabel() || null' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SegmentedChoiceComponent {
  readonly options = input.required<readonly SegmentedOption[]>();
  readonly value = input('');
  readonly ariaLabel = input('');
  /**
   * Also raised for the button that is already pressed.
   */
  readonly valueChange = output<string>();
}
