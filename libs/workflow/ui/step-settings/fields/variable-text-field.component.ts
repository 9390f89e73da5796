/*
 * Edits one text of the draft, found by `name`, and offers a menu of columns when the data file
 * has some. Typed text and picked columns both go straight into the draft, and the box shows what
 * the draft holds, so no copy is kept here. An effect checks the text against the known columns
 * and reports the result to the same draft state.
 */
import { ChangeDetectionStrategy, Component, computed, effect, inject, input } from '@angular/core';
import { unknownColumnError } from '@orvend/workflow-utils';
import { StepFormState } from '../step-form-state';
import { ColumnMenuComponent } from './column-menu.component';
import { SettingsFieldComponent } from './settings-field.component';
import { TextBoxComponent } from './text-box.component';

/** A text that can contain columns of the data file. Reads and writes the draft of the settings window. */
@Component({
  selector: 'orvend-variable-text-field',
  template: `
    <orvend-settings-field [label]="label()" [help]="help()" [error]="state.errorFor(name())">
      <div class="beside">
        <orvend-text-box
          [label]="label()"
          [placeholder]="placeholder()"
          [masked]="masked()"
          [value]="value()"
          (valueChange)="state.set(name(), $event)"
        />
        @if (state.columns().length > 0) {
          <orvend-column-menu
            [heading]="menuHeading()"
            [columns]="state.columns()"
            (chosen)="state.set(name(), value() + $event)"
          >
            {{ '{ }' }}
          </orvend-column-menu>
        }
      </div>
    </orvend-settings-field>
  `,
  styles: `
    .beside {
      display: flex;
      gap: var(--space-2);
    }
  `,
  imports: [ColumnMenuComponent, SettingsFieldComponent, TextBoxComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class VariableTextFieldComponent {
  /**
   * Key of the text in the draft, and of its error.
   */
  readonly name = input.required<string>();
  readonly label = input.required<string>();
  readonly help = input('');
  readonly placeholder = input('');
  readonly masked = input(false);

  protected readonly state = inject(StepFormState);
  /**
   * A picked column is added to the end of this text, wherever the cursor stands.
   */
  protected readonly value = computed(() => this.state.value(this.name()));
  protected readonly menuHeading = computed(() => {
    const fileName = this.state.dataFileName();
    return fileName ? `Insert a column from ${fileName}` : 'Insert a column';
  });

  constructor() {
    // Runs for a changed text, column list or file name, so a stored text is checked before anyone
    // types. Two steps can hold the same text, and then `seed` alone tells them apart.
    effect(() => {
      // Reading `seed` runs this effect again for each step that the window is given.
      this.state.seed();
      const error = unknownColumnError(this.value(), this.state.columns(), this.state.dataFileName());
      this.state.setLiveError(this.name(), error);
    });
  }
}
