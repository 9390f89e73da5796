/*
 * Lets the user pick the language of a document and stores it as `language` in `StepFormState`.
 * While nothing is stored, the dropdown shows `english`, without writing it to the state.
 */
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import { SettingsDropdownComponent } from '../fields/settings-dropdown.component';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { StepFormState } from '../step-form-state';

/** The language that a scan is read in. */
@Component({
  selector: 'orvend-ocr-form',
  template: `
    <orvend-settings-field label="Document language" help="The language the text is written in.">
      <orvend-settings-dropdown
        ariaLabel="Document language"
        [options]="languages()"
        [value]="state.value('language') || 'english'"
        (valueChange)="state.set('language', $event)"
      />
    </orvend-settings-field>
  `,
  styleUrl: './settings-form.scss',
  imports: [SettingsDropdownComponent, SettingsFieldComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OcrFormComponent {
  protected readonly state = inject(StepFormState);
  /**
   * The options come from the state and not from a list in this form. `english` has to be among
   * them for the fallback to show as a choice.
   */
  protected readonly languages = computed(() => this.state.optionsOf('language'));
}
