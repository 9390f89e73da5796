/*
 * Offers the office formats as tiles and stores the picked one as `to` in `StepFormState`. The
 * tiles show `docx` while the setting is empty; that fallback is for display and leaves the state
 * as it is. A note warns that the result can't go into further PDF steps.
 */
import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { faFileExcelOutline, faFilePowerpointOutline, faFileWordOutline } from '@orvend/shared-utils';
import type { IconTile } from '../fields/icon-tiles.component';
import { IconTilesComponent } from '../fields/icon-tiles.component';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { SettingsNoteComponent } from '../fields/settings-note.component';
import { StepFormState } from '../step-form-state';

/**
 * `value` is stored without a point, while the caption shows the extension with one. A further
 * format needs just another entry here, but `docx` must stay, since the template names it as the
 * fallback.
 */
const FORMATS: readonly IconTile[] = [
  { value: 'docx', title: 'Word', caption: '.docx', icon: faFileWordOutline },
  { value: 'xlsx', title: 'Excel', caption: '.xlsx', icon: faFileExcelOutline },
  { value: 'pptx', title: 'PowerPoint', caption: '.pptx', icon: faFilePowerpointOutline },
];

/** Chooses the format that a PDF is converted to. */
@Component({
  selector: 'orvend-pdf-to-office-form',
  template: `
    <orvend-settings-field label="Convert to">
      <orvend-icon-tiles
        name="to"
        ariaLabel="Convert to"
        [tiles]="formats"
        [value]="state.value('to') || 'docx'"
        (valueChange)="state.set('to', $event)"
      />
    </orvend-settings-field>
    <orvend-settings-note
      >The result isn’t a PDF any more, so PDF steps can’t come after this one.</orvend-settings-note
    >
  `,
  styleUrl: './settings-form.scss',
  imports: [IconTilesComponent, SettingsFieldComponent, SettingsNoteComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PdfToOfficeFormComponent {
  protected readonly state = inject(StepFormState);
  protected readonly formats = FORMATS;
}
