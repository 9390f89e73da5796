/*
 * Chooses the body of the settings window by the id of the step's block: a form of its own, or the
 * inspector that is built from the catalogue. The inspector gets all inputs, and its two outputs
 * are passed on to the host. A form of its own is created by the outlet without inputs or outputs,
 * so it has to reach the draft by injection, through the `StepFormState` that the dialog provides.
 * `FORMS` is a record over all of `BlockId`, so a new id doesn't compile until it has an entry
 * here, be it null.
 */
import { NgComponentOutlet } from '@angular/common';
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { Type } from '@angular/core';
import type { BlockId, WorkflowStep } from '@orvend/core-utils';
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

/** The form of each step. Null shows one control for each parameter in the catalogue. */
const FORMS: Readonly<Record<BlockId, Type<unknown> | null>> = {
  'import-data': ImportDataFormComponent,
  'flatten-pdf': null,
  'optimize-pdf': OptimizeFormComponent,
  'ocr-pdf': OcrFormComponent,
  'rotate-pdf': RotateFormComponent,
  'delete-pages': DeletePagesFormComponent,
  'split-pdf': SplitFormComponent,
  'merge-pdfs': MergeFormComponent,
  'set-pdf-properties': PropertiesFormComponent,
  'protect-pdf': ProtectFormComponent,
  'unprotect-pdf': UnprotectFormComponent,
  'watermark-pdf': WatermarkFormComponent,
  'redact-pdf': null,
  'pdf-to-pdfa': PdfaFormComponent,
  'office-to-pdf': null,
  'pdf-to-office': PdfToOfficeFormComponent,
  'image-to-pdf': null,
  'pdf-to-image': PdfToImageFormComponent,
  'misc-to-pdf': null,
  'extract-pii': FindPiiFormComponent,
  'extract-invoice': null,
  'extract-text-bounding-boxes': FindWordsFormComponent,
  'extract-tables': TablesFormComponent,
  'extract-form-fields': null,
  'extract-pdf-properties': null,
};

/** The body of a settings window. */
@Component({
  selector: 'orvend-step-settings-form',
  template: `
    @if (form(); as form) {
      <ng-container *ngComponentOutlet="form" />
    } @else {
      <orvend-step-inspector
        [step]="step()"
        [readonly]="readonly()"
        [dataPreview]="dataPreview()"
        [fieldErrors]="fieldErrors()"
        (parameterChanged)="parameterChanged.emit($event)"
        (fileBrowseRequested)="fileBrowseRequested.emit($event)"
      />
    }
  `,
  imports: [NgComponentOutlet, StepInspectorComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StepSettingsFormComponent {
  /**
   * The inspector shows the values found in this step, so edits appear there only if the host
   * passes a step that carries the current draft.
   */
  readonly step = input.required<WorkflowStep>();
  readonly readonly = input(false);
  /**
   * Without it the inspector knows no columns and offers none.
   */
  readonly dataPreview = input<DataSourcePreview>();
  /**
   * The key is the parameter's name, under which the inspector looks up the error for each of its
   * controls.
   */
  readonly fieldErrors = input<ReadonlyMap<string, string>>(new Map());

  /** Only raised for steps without a form of their own, like `fileBrowseRequested`. */
  readonly parameterChanged = output<ParameterChange>();
  /**
   * Carries the name of the parameter that needs a file. Forms of their own ask through `onBrowse`
   * of the state instead.
   */
  readonly fileBrowseRequested = output<string>();

  /**
   * Two steps of the same block give the same class, so the outlet keeps the existing form when
   * one replaces the other. Its fields therefore can't count on being created anew and need `seed`
   * to notice the change.
   */
  protected readonly form = computed(() => FORMS[this.step().block.id]);
}
