import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { ApiParameter, WorkflowStep } from '@orvend/core-utils';
import { ApiFamily, ParameterType } from '@orvend/core-utils';
import type { DataSourcePreview } from '@orvend/workflow-utils';
import { SettingsFieldComponent } from '../fields/settings-field.component';
import { CheckboxListParameterComponent } from './controls/checkbox-list-parameter.component';
import { DropdownParameterComponent } from './controls/dropdown-parameter.component';
import { FilePickerParameterComponent } from './controls/file-picker-parameter.component';
import { IntegerParameterComponent } from './controls/integer-parameter.component';
import { PasswordParameterComponent } from './controls/password-parameter.component';
import { PiiTypeSelectorComponent } from './controls/pii-type-selector.component';
import { TextParameterComponent } from './controls/text-parameter.component';
import { VariableTextParameterComponent } from './controls/variable-text-parameter.component';
import { DataPreviewComponent } from './data-preview.component';
import { OutputNamingComponent } from './output-naming.component';

export interface ParameterChange {
  readonly paramName: string;
  readonly value: string;
}

const NAMING_TEMPLATE = 'namingTemplate';
/** Holds the path of a chosen file, in which columns of the data file make no sense. */
const SECOND_FILE = 'secondFilePath';
/** These controls offer only valid values, so they need no room for an error. */
const CHOICES: readonly ParameterType[] = [ParameterType.DROPDOWN, ParameterType.CHECKBOX_LIST];

/** Settings of a step without a form of its own: one control for each parameter of its catalogue entry. */
@Component({
  selector: 'orvend-step-inspector',
  templateUrl: './step-inspector.component.html',
  styleUrl: './step-inspector.component.scss',
  imports: [
    CheckboxListParameterComponent,
    DataPreviewComponent,
    DropdownParameterComponent,
    FilePickerParameterComponent,
    IntegerParameterComponent,
    OutputNamingComponent,
    PasswordParameterComponent,
    PiiTypeSelectorComponent,
    SettingsFieldComponent,
    TextParameterComponent,
    VariableTextParameterComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StepInspectorComponent {
  readonly step = input.required<WorkflowStep>();
  readonly readonly = input(false);
  readonly dataPreview = input<DataSourcePreview>();
  readonly fieldErrors = input<ReadonlyMap<string, string>>(new Map());

  readonly parameterChanged = output<ParameterChange>();
  readonly fileBrowseRequested = output<string>();

  protected readonly types = ParameterType;
  protected readonly columns = computed(() => this.dataPreview()?.columns ?? []);
  private readonly isDataStep = computed(() => this.step().block.family === ApiFamily.DATA);

  protected readonly fields = computed(() =>
    this.step()
      .block.parameters.filter(({ name, isHidden }) => !isHidden && !(this.isDataStep() && name === NAMING_TEMPLATE))
      .map((parameter) => ({
        // The key contains the step's id, so that a password made visible in one step isn't visible in the next.
        key: `${this.step().id} ${parameter.name}`,
        parameter,
        value: this.valueOf(parameter),
        error: this.fieldErrors().get(parameter.name) ?? (CHOICES.includes(parameter.type) ? undefined : ''),
        takesColumns: this.columns().length > 0 && !this.isDataStep() && parameter.name !== SECOND_FILE,
      })),
  );

  /** The preview of a data step's file; undefined until the file was read. */
  protected readonly dataFile = computed(() => {
    const preview = this.dataPreview();
    if (!this.isDataStep() || !preview?.columns.length) return undefined;
    const { block, parameterValues } = this.step();
    const template = block.parameters.find(({ name }) => name === NAMING_TEMPLATE);
    return {
      preview,
      path: parameterValues['dataSourcePath'] ?? '',
      template: template ? this.valueOf(template) : '',
    };
  });

  /** Shows the default without storing it, until the person changes it. */
  private valueOf({ name, defaultValue }: ApiParameter): string {
    return this.step().parameterValues[name] ?? defaultValue;
  }

  protected change(paramName: string, value: string): void {
    this.parameterChanged.emit({ paramName, value });
  }

  protected changeTemplate(value: string): void {
    this.change(NAMING_TEMPLATE, value);
  }
}
