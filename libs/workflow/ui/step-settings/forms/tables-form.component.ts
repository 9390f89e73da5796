import { ChangeDetectionStrategy, Component } from '@angular/core';
import { PagesFieldComponent } from '../fields/pages-field.component';
import { SettingsNoteComponent } from '../fields/settings-note.component';

/** The pages whose tables are read. */
@Component({
  selector: 'orvend-tables-form',
  template: `
    <orvend-pages-field name="pageRange" mode="expression" example="2–4" />
    <orvend-settings-note>Saves a .json file per document, so this is always the last step.</orvend-settings-note>
  `,
  styleUrl: './settings-form.scss',
  imports: [PagesFieldComponent, SettingsNoteComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TablesFormComponent {}
