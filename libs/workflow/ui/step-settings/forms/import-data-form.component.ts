/*
 * Shows the size of the chosen data file and a sample of the names that a naming template gives
 * its rows. All of it is computed from `StepFormState`: the settings `dataSourcePath` and
 * `namingTemplate`, and the loaded `dataPreview`. `names` sends the first rows through
 * `fillTemplate`, and `moreNames` counts what is left after them.
 */
import { ChangeDetectionStrategy, Component, computed, inject } from '@angular/core';
import type { WorkflowVariables } from '@orvend/core-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faFileLinesOutline, faTableCellsOutline } from '@orvend/shared-utils';
import { FileChoiceComponent } from '../fields/file-choice.component';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { SettingsNoteComponent } from '../fields/settings-note.component';
import { VariableTextFieldComponent } from '../fields/variable-text-field.component';
import { StepFormState } from '../step-form-state';

const PREVIEW_ROWS = 3;

/** Which file the data comes from, and how the document of each row is called. */
@Component({
  selector: 'orvend-import-data-form',
  templateUrl: './import-data-form.component.html',
  styleUrls: ['./settings-form.scss', './import-data-form.component.scss'],
  imports: [
    FaToSvgIconPipe,
    FileChoiceComponent,
    IconComponent,
    SettingsFieldComponent,
    SettingsNoteComponent,
    VariableTextFieldComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ImportDataFormComponent {
  protected readonly state = inject(StepFormState);
  protected readonly tableIcon = faTableCellsOutline;
  protected readonly fileIcon = faFileLinesOutline;
  protected readonly example = 'e.g. {{client_name}} / Invoice {{invoice_number}}';

  protected readonly path = computed(() => this.state.value('dataSourcePath').trim());
  protected readonly shape = computed(() => {
    const preview = this.state.dataPreview();
    return preview ? `${count(preview.totalRowCount, 'row')} · ${count(preview.columns.length, 'column')}` : '';
  });
  protected readonly namingHelp = computed(() => {
    const columns = this.state.columns();
    const names = columns.length > 0 ? ` Columns: ${columns.join(', ')}.` : '';
    return `Use {{column}} for values and / for folders.${names}`;
  });

  protected readonly names = computed(() => {
    const template = this.state.value('namingTemplate').trim();
    // Without a template or a preview there are no rows to name, so the list is empty.
    const rows = template ? (this.state.dataPreview()?.rows.slice(0, PREVIEW_ROWS) ?? []) : [];
    return rows.map((row) => fillTemplate(template, row));
  });
  /**
   * Counts from the total, because the preview may hold fewer rows than the file. The lower limit
   * of 0 prevents a negative number if the total is smaller than the previewed rows.
   */
  protected readonly moreNames = computed(() =>
    Math.max(0, (this.state.dataPreview()?.totalRowCount ?? 0) - this.names().length),
  );
}

/**
 * Adds an “s” for any number but 1: “0 rows”, “1 row”, “42 rows”.
 */
const count = (number: number, noun: string) => `${number} ${noun}${number === 1 ? '' : 's'}`;

/** Fills in the columns for a preview. The run itself also replaces unsafe characters and creates the folders. */
export function fillTemplate(template: string, row: WorkflowVariables): string {
  // A name needs at least one character, so `{{}}` stays as typed. As the replacement is a
  // function, a `$&` in a cell is inserted literally and not read as a pattern.
  return template.replace(/\{\{([^}]+)\}\}/g, (_, column: string) => {
    const name = column.trim();
    // Reads the row's own keys alone, or `{{constructor}}` would put an inherited function into
    // the name.
    return Object.hasOwn(row, name) ? (row[name] ?? '') : '';
  });
}
