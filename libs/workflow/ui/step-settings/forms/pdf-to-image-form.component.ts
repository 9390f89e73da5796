/*
 * Lets the user pick an image format, stored as `to`, and the pages to convert, named `pageRange`.
 * The format goes through this component's `state`, while the pages field gets just the name of
 * its setting and no value. `png` is shown while `to` is empty, without being stored by that.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { PagesFieldComponent } from '../fields/pages-field.component';
import type { SegmentedOption } from '../fields/segmented-choice.component';
import { SegmentedChoiceComponent } from '../fields/segmented-choice.component';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { SettingsNoteComponent } from '../fields/settings-note.component';
import { StepFormState } from '../step-form-state';

/**
 * `value` goes into the setting `to` and `label` is shown. Changing `png` here means changing the
 * template's fallback too, or a new step would show no format as chosen.
 */
const FORMATS: readonly SegmentedOption[] = [
  { value: 'png', label: 'PNG' },
  { value: 'jpeg', label: 'JPEG' },
];

/** Chooses the image format and the pages to convert. */
@Component({
  selector: 'orvend-pdf-to-image-form',
  template: `
    <orvend-settings-field label="Image format">
      <orvend-segmented-choice
        ariaLabel="Image format"
        [options]="formats"
        [value]="state.value('to') || 'png'"
        (valueChange)="state.set('to', $event)"
      />
    </orvend-settings-field>
    <orvend-pages-field name="pageRange" mode="expression" example="1–4" />
    <orvend-settings-note
      >Each page becomes its own image file, so PDF steps can’t come after this one.</orvend-settings-note
    >
  `,
  styleUrl: './settings-form.scss',
  imports: [PagesFieldComponent, SegmentedChoiceComponent, SettingsFieldComponent, SettingsNoteComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PdfToImageFormComponent {
  protected readonly state = inject(StepFormState);
  protected readonly formats = FORMATS;
}
