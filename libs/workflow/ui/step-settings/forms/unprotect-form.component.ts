/*
 * Shows a masked text field for the `password` parameter and a note about files that don't match,
 * with help that depends on the columns in the form state.
 */
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { SettingsNoteComponent } from '../fields/settings-note.component';
import { VariableTextFieldComponent } from '../fields/variable-text-field.component';
import { StepFormState } from '../step-form-state';

@Component({
  selector: 'orvend-unprotect-form',
  template: `
    <orvend-variable-text-field name="password" label="Current password" [masked]="true" [help]="help()" />
    <orvend-settings-note>
      Files with a different password will fail and show up in History with the reason.
    </orvend-settings-note>
  `,
  styleUrl: './settings-form.scss',
  imports: [SettingsNoteComponent, VariableTextFieldComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class UnprotectFormComponent {
  private readonly state = inject(StepFormState);

  /**
   * Reads the `columns` signal, so the hint about { } appears in an open window once there is a
   * column, and goes when there is none to take a password from.
   */
  protected readonly help = computed(() => {
    const help = 'The password the files are protected with.';
    return this.state.columns().length > 0
      ? `${help} Use { } to take it from a column when each file has its own.`
      : help;
  });
}
