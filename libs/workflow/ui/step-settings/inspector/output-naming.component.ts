import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faFileLinesOutline, faFolderOutline } from '@orvend/shared-utils';
import type { DataSourcePreview } from '@orvend/workflow-utils';
import { resolveOutputBaseName } from '@orvend/workflow-utils';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { TextBoxComponent } from '../fields/text-box.component';
import { columnPlaceholder } from '../parameter-values';

interface NamingPreviewEntry {
  /** The folder in which the file is saved, with "/" between folders. */
  readonly folder?: string;
  readonly fileName: string;
}

const SHOWN_NAMES = 3;

/** Edits the template for the names of the data rows' files, and shows the first names that it gives. */
@Component({
  selector: 'orvend-output-naming',
  templateUrl: './output-naming.component.html',
  styleUrl: './output-naming.component.scss',
  imports: [FaToSvgIconPipe, IconComponent, MatTooltip, SettingsFieldComponent, TextBoxComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OutputNamingComponent {
  readonly template = input.required<string>();
  readonly dataPreview = input.required<DataSourcePreview>();
  readonly templateChange = output<string>();

  protected readonly folderIcon = faFolderOutline;
  protected readonly fileIcon = faFileLinesOutline;
  protected readonly placeholderOf = columnPlaceholder;

  protected readonly isMissing = computed(() => !this.template().trim());
  protected readonly names = computed<readonly NamingPreviewEntry[]>(() => {
    if (this.isMissing()) return [];
    return this.dataPreview()
      .rows.slice(0, SHOWN_NAMES)
      .map((row) => previewEntry(resolveOutputBaseName(this.template(), row, '')));
  });
  protected readonly moreNames = computed(() =>
    this.names().length > 0 ? Math.max(0, this.dataPreview().totalRowCount - SHOWN_NAMES) : 0,
  );

  protected append(text: string): void {
    this.templateChange.emit(this.template() + text);
  }
}

function previewEntry(baseName: string): NamingPreviewEntry {
  const end = baseName.lastIndexOf('/');
  const fileName = `${baseName.slice(end + 1)}.pdf`;
  return end < 0 ? { fileName } : { folder: baseName.slice(0, end), fileName };
}
