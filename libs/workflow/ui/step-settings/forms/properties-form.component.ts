import { ChangeDetectionStrategy, Component } from '@angular/core';
import { SettingsNoteComponent } from '../fields/settings-note.component';
import { VariableTextFieldComponent } from '../fields/variable-text-field.component';

/** Edits a document's properties, such as its title and author. */
@Component({
  selector: 'orvend-properties-form',
  template: `
    <orvend-variable-text-field name="title" label="Title" />
    <orvend-variable-text-field name="author" label="Author" />
    <orvend-variable-text-field name="subject" label="Subject" />
    <orvend-variable-text-field name="keywords" label="Keywords" placeholder="e.g. invoice, paid" />
    <orvend-settings-note>Leave a field empty to keep the file’s current value.</orvend-settings-note>
  `,
  styleUrl: './settings-form.scss',
  imports: [SettingsNoteComponent, VariableTextFieldComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PropertiesFormComponent {}
