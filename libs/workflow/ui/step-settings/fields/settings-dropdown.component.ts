import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { MatOption, MatSelect } from '@angular/material/select';
import type { SettingsOption } from '../parameter-values';

/** For values that need no explaining. */
@Component({
  selector: 'orvend-settings-dropdown',
  template: `
    <mat-select class="box" [aria-label]="ariaLabel()" [disabled]="disabled()" [value]="value()">
      @for (option of options(); track option.value) {
        <!-- The list itself keeps silent when the option that it shows already is picked. -->
        <mat-option [value]="option.value" (onSelectionChange)="$event.isUserInput && valueChange.emit(option.value)">
          {{ option.label }}
        </mat-option>
      }
    </mat-select>
  `,
  styles: `
    /* The list takes it away, and must be found by keyboard like any other box. */
    .box:focus-visible {
      outline: 2px solid var(--color-accent);
    }
  `,
  imports: [MatOption, MatSelect],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SettingsDropdownComponent {
  readonly options = input.required<readonly SettingsOption[]>();
  readonly value = input('');
  readonly ariaLabel = input('');
  readonly disabled = input(false);
  readonly valueChange = output<string>();
}
