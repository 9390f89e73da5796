import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { MatButtonToggle, MatButtonToggleGroup } from '@angular/material/button-toggle';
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
          <mat-button-toggle-group
            aria-label="Theme"
            hideSingleSelectionIndicator
            [value]="theme()"
            (change)="themeChange.emit($event.value)"
          >
            @for (option of options; track option.value) {
              <mat-button-toggle [value]="option.value">{{ option.label }}</mat-button-toggle>
            }
          </mat-button-toggle-group>
        </orvend-form-row>
      </div>
    </orvend-section>
  `,
  imports: [FormRowComponent, MatButtonToggle, MatButtonToggleGroup, SectionComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AppearanceSectionComponent {
  readonly theme = input.required<ThemePreference>();
  readonly themeChange = output<ThemePreference>();

  protected readonly options = THEME_OPTIONS;
}
