import type { TemplateRef } from '@angular/core';
import { ChangeDetectionStrategy, Component, DestroyRef, computed, inject, input } from '@angular/core';
import type { MatDialogRef } from '@angular/material/dialog';
import { MatDialog, MatDialogConfig, MatDialogContent } from '@angular/material/dialog';
import { getFileName } from '@orvend/core-utils';
import { DialogHeaderComponent, IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faExpand, faTableCellsOutline } from '@orvend/shared-utils';
import type { DataSourcePreview } from '@orvend/workflow-utils';
import { SettingsNoteComponent } from '../fields/settings-note.component';
import { DataTableComponent } from './data-table.component';

const SHOWN_ROWS = 5;

/** The first rows of the data file, and a window with all of them. */
@Component({
  selector: 'orvend-data-preview',
  templateUrl: './data-preview.component.html',
  styleUrl: './data-preview.component.scss',
  imports: [
    DataTableComponent,
    DialogHeaderComponent,
    FaToSvgIconPipe,
    IconComponent,
    MatDialogContent,
    SettingsNoteComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DataPreviewComponent {
  readonly dataPreview = input.required<DataSourcePreview>();
  readonly filePath = input.required<string>();

  private readonly dialogs = inject(MatDialog);
  protected readonly tableIcon = faTableCellsOutline;
  protected readonly expandIcon = faExpand;

  protected readonly fileName = computed(() => getFileName(this.filePath()));
  protected readonly firstRows = computed(() => this.dataPreview().rows.slice(0, SHOWN_ROWS));

  private everything?: MatDialogRef<unknown>;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.everything?.close());
  }

  protected expand(content: TemplateRef<unknown>): void {
    const size = { width: '640px', height: '480px', disableClose: true };
    this.everything = this.dialogs.open(content, Object.assign(new MatDialogConfig(), size));
  }
}
