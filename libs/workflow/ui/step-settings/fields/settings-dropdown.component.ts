/*
 * Wraps Material's select and reports what the person picks, while the parent keeps the value. It
 * listens to each option instead of the select, so that picking the option already shown counts
 * too. Options also raise that event when the select changes them itself, and the check of
 * `isUserInput` drops those.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { MatOption, MatSelect } from '@angular/material/select';
import { SelectPressOutsideDirective } from '@orvend/shared-ui';
import type { SettingsOption } from '../parameter-values';

/** A drop-down list of options that need no explanation. */
@Component({
  selector: 'orvend-settings-dropdown',
  template: `
    <mat-select class="box" [aria-label]="ariaLabel()" [disabled]="disabled()" [value]="value()">
      @for (option of options(); track option.value) {
        <!-- mat-select itself raises no event when the option that it already shows is picked. -->
        <mat-option [value]="option.value" (onSelectionChange)="$event.isUserInput && valueChange.emit(option.value)">
          {{ option.label }}
        </mat-option>
      }
    </mat-select>
  `,
  styles: `
    /* mat-select removes the focus ring, which the keyboard needs. */
    .box:focus-visible {
      outline: 2px solid var(--color-accent);
    }
  `,
  imports: [MatOption, MatSelect, SelectPressOutsideDirective],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SettingsDropdownComponent {
  readonly options = input.required<readonly SettingsOption[]>();
  /**
   * Matched against the options' values; if none is equal, the list shows nothing as selected.
   */
  readonly value = input('');
  readonly ariaLabel = input('');
  readonly disabled = input(false);
  readonly valueChange = output<string>();
}
