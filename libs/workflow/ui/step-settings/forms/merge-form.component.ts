/*
 * Lets the user pick the order for merging and stores it as `mergeOrder` in `StepFormState`. The
 * dropdown shows `asc` while that setting is empty; the fallback affects the display and stores
 * nothing by itself.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { SettingsDropdownComponent } from '../fields/settings-dropdown.component';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import type { SettingsOption } from '../parameter-values';
import { StepFormState } from '../step-form-state';

/**
 * The values are stored in the step, so a renamed one would no longer match steps saved before.
 * Compared by character, file10 comes before file2, which is why `natural` is offered for numbered
 * files.
 */
const ORDERS: readonly SettingsOption[] = [
  { value: 'asc', label: 'By file name, A to Z' },
  { value: 'desc', label: 'By file name, Z to A' },
  { value: 'natural', label: 'By file name, natural (file2 before file10)' },
];

/** The order in which documents become one. */
@Component({
  selector: 'orvend-merge-form',
  template: `
    <orvend-settings-field label="Order">
      <orvend-settings-dropdown
        ariaLabel="Order"
        [options]="orders"
        [value]="state.value('mergeOrder') || 'asc'"
        (valueChange)="state.set('mergeOrder', $event)"
      />
    </orvend-settings-field>
  `,
  styleUrl: './settings-form.scss',
  imports: [SettingsDropdownComponent, SettingsFieldComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class MergeFormComponent {
  protected readonly state = inject(StepFormState);
  protected readonly orders = ORDERS;
}
