import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { WorkflowStep } from '@orvend/core-utils';
import type { DataSourcePreview } from '@orvend/workflow-utils';
import { DeletePagesFormComponent } from './forms/delete-pages-form.component';
import { FindPiiFormComponent } from './forms/find-pii-form.component';
import { FindWordsFormComponent } from './forms/find-words-form.component';
import { ImportDataFormComponent } from './forms/import-data-form.component';
import { MergeFormComponent } from './forms/merge-form.component';
import { OcrFormComponent } from './forms/ocr-form.component';
import { OptimizeFormComponent } from './forms/optimize-form.component';
import { PdfToImageFormComponent } from './forms/pdf-to-image-form.component';
import { PdfToOfficeFormComponent } from './forms/pdf-to-office-form.component';
import { PdfaFormComponent } from './forms/pdfa-form.component';
import { PropertiesFormComponent } from './forms/properties-form.component';
import { ProtectFormComponent } from './forms/protect-form.component';
import { RotateFormComponent } from './forms/rotate-form.component';
import { SplitFormComponent } from './forms/split-form.component';
import { TablesFormComponent } from './forms/tables-form.component';
import { UnprotectFormComponent } from './forms/unprotect-form.component';
import { WatermarkFormComponent } from './forms/watermark-form.component';
import type { ParameterChange } from './inspector/step-inspector.component';
import { StepInspectorComponent } from './inspector/step-inspector.component';

/** The body of a settings window: the step's own form, which works on the draft, or else its catalogue entry. */
@Component({
  selector: 'orvend-step-settings-form',
  template: `
    @switch (step().block.id) {
      @case ('delete-pages') {
        <orvend-delete-pages-form />
      }
      @case ('rotate-pdf') {
        <orvend-rotate-form />
      }
      @case ('split-pdf') {
        <orvend-split-form />
      }
      @case ('merge-pdfs') {
        <orvend-merge-form />
      }
      @case ('extract-tables') {
        <orvend-tables-form />
      }
      @case ('ocr-pdf') {
        <orvend-ocr-form />
      }
      @case ('optimize-pdf') {
        <orvend-optimize-form />
      }
      @case ('pdf-to-image') {
        <orvend-pdf-to-image-form />
      }
      @case ('pdf-to-office') {
        <orvend-pdf-to-office-form />
      }
      @case ('pdf-to-pdfa') {
        <orvend-pdfa-form />
      }
      @case ('set-pdf-properties') {
        <orvend-properties-form />
      }
      @case ('import-data') {
        <orvend-import-data-form />
      }
      @case ('protect-pdf') {
        <orvend-protect-form />
      }
      @case ('unprotect-pdf') {
        <orvend-unprotect-form />
      }
      @case ('extract-pii') {
        <orvend-find-pii-form />
      }
      @case ('extract-text-bounding-boxes') {
        <orvend-find-words-form />
      }
      @case ('watermark-pdf') {
        <orvend-watermark-form />
      }
      @default {
        <orvend-step-inspector
          [step]="step()"
          [readonly]="readonly()"
          [dataPreview]="dataPreview()"
          [fieldErrors]="fieldErrors()"
          (parameterChanged)="parameterChanged.emit($event)"
          (fileBrowseRequested)="fileBrowseRequested.emit($event)"
        />
      }
    }
  `,
  imports: [
    DeletePagesFormComponent,
    FindPiiFormComponent,
    FindWordsFormComponent,
    ImportDataFormComponent,
    MergeFormComponent,
    OcrFormComponent,
    OptimizeFormComponent,
    PdfToImageFormComponent,
    PdfToOfficeFormComponent,
    PdfaFormComponent,
    PropertiesFormComponent,
    ProtectFormComponent,
    RotateFormComponent,
    SplitFormComponent,
    StepInspectorComponent,
    TablesFormComponent,
    UnprotectFormComponent,
    WatermarkFormComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StepSettingsFormComponent {
  readonly step = input.required<WorkflowStep>();
  readonly readonly = input(false);
  readonly dataPreview = input<DataSourcePreview>();
  readonly fieldErrors = input<ReadonlyMap<string, string>>(new Map());

  /** Raised by the catalogue's fields only, like `fileBrowseRequested`. */
  readonly parameterChanged = output<ParameterChange>();
  readonly fileBrowseRequested = output<string>();
}
