/*
 * Shows the themes as a group of buttons and marks the current one as pressed. It keeps no choice
 * of its own: the theme comes in as an input, a press only emits a value, and the mark moves once
 * the parent passes the new theme back in.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { ThemePreference } from '@orvend/core-utils';
import { FormRowComponent, SectionComponent } from '@orvend/shared-ui';

const THEME_OPTIONS: readonly { readonly value: ThemePreference; readonly label: string }[] = [
  { value: 'system', label: 'System' },
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
];

@Component({
  selector: 'orvend-appearance-section',
  template: `
    <orvend-section heading="Appearance">
      <div class="card">
        <orvend-form-row label="Theme" hint="System follows your Mac or Windows setting.">
          <div class="segments" role="group" aria-label="Theme">
            @for (option of options; track option.value) {
              <button
                type="button"
                [attr.aria-pressed]="option.value === theme()"
                (click)="themeChange.emit(option.value)"
              >
                {{ option.label }}
              </button>
            }
          </div>
        </orvend-form-row>
      </div>
    </orvend-section>
  `,
  imports: [FormRowComponent, SectionComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AppearanceSectionComponent {
  readonly theme = input.required<ThemePreference>();
  /**
   * Emits also when the pressed theme is the current one, because the click is not compared with
   * `theme`.
   */
  readonly themeChange = output<ThemePreference>();

  /**
   * The template can only reach members of the class, not constants of the module.
   */
  protected readonly options = THEME_OPTIONS;
}
