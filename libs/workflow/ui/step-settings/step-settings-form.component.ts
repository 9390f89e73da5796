import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { WorkflowStep } from '@orvend/core-utils';
import type { DataSourcePreview } from '@orvend/workflow-utils';
import { ImportDataFormComponent } from './forms/import-data-form.component';
import type { ParameterChange } from './inspector/step-inspector.component';
import { StepInspectorComponent } from './inspector/step-inspector.component';

/** The body of a settings window: the step's own form, which works on the draft, or else its catalogue entry. */
@Component({
  selector: 'orvend-step-settings-form',
  template: `
    @switch (step().block.id) {
      @case ('import-data') {
        <orvend-import-data-form />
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
  imports: [ImportDataFormComponent, StepInspectorComponent],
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
