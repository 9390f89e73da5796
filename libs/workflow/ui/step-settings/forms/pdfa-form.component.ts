/*
 * Offers the PDF/A standards as cards and stores the picked one as `conformance` in
 * `StepFormState`. While the setting is empty, the `2b` card is shown as chosen, which doesn't
 * store it.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import type { OptionCard } from '../fields/option-cards.component';
import { OptionCardsComponent } from '../fields/option-cards.component';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { StepFormState } from '../step-form-state';

/**
 * The first entry is the recommended one, and the template's fallback names the same value. The
 * two aren't linked: recommending another standard takes a change in both places, and in the
 * caption.
 */
const STANDARDS: readonly OptionCard[] = [
  { value: '2b', title: 'PDF/A-2b', caption: 'Recommended. Works for most archives' },
  { value: '1b', title: 'PDF/A-1b', caption: 'Oldest standard, for systems that require it' },
  { value: '3b', title: 'PDF/A-3b', caption: 'Allows attached files inside the PDF' },
];

/** Chooses the PDF/A standard that an archive asks for. */
@Component({
  selector: 'orvend-pdfa-form',
  template: `
    <orvend-settings-field label="Standard">
      <orvend-option-cards
        name="conformance"
        [options]="standards"
        [value]="state.value('conformance') || '2b'"
        (valueChange)="state.set('conformance', $event)"
      />
    </orvend-settings-field>
  `,
  styleUrl: './settings-form.scss',
  imports: [OptionCardsComponent, SettingsFieldComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PdfaFormComponent {
  protected readonly state = inject(StepFormState);
  protected readonly standards = STANDARDS;
}
