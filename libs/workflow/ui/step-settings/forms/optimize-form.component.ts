/*
 * Offers the optimization profiles as cards and stores the picked one as `profile` in
 * `StepFormState`. The value flows from the state into the cards and back through `valueChange`.
 * The `web` card is shown as chosen while the setting is empty, though the fallback itself stores
 * nothing.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import type { OptionCard } from '../fields/option-cards.component';
import { OptionCardsComponent } from '../fields/option-cards.component';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { StepFormState } from '../step-form-state';

/**
 * `value` is what gets stored, while title and caption are for display and can be reworded freely.
 * `web` has to keep its value, because the template falls back to it by that string.
 */
const PROFILES: readonly OptionCard[] = [
  { value: 'web', title: 'For the web', caption: 'Smaller files that open fast in a browser' },
  { value: 'print', title: 'For printing', caption: 'Keeps full image quality' },
  { value: 'archive', title: 'For archiving', caption: 'Prepares files for PDF/A' },
  {
    value: 'minimal-file-size',
    title: 'Smallest file size',
    caption: 'Strongest compression; images may look softer',
  },
  { value: 'mixed-raster-content', title: 'Scanned documents', caption: 'Best for scans with text and images' },
];

/** Chooses what the documents are optimized for. */
@Component({
  selector: 'orvend-optimize-form',
  template: `
    <orvend-settings-field label="Optimize for">
      <orvend-option-cards
        name="profile"
        [options]="profiles"
        [value]="state.value('profile') || 'web'"
        (valueChange)="state.set('profile', $event)"
      />
    </orvend-settings-field>
  `,
  styleUrl: './settings-form.scss',
  imports: [OptionCardsComponent, SettingsFieldComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OptimizeFormComponent {
  protected readonly state = inject(StepFormState);
  protected readonly profiles = PROFILES;
}
