import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { ApiParameter } from '@orvend/core-utils';
import { SettingsDropdownComponent } from '../../fields/settings-dropdown.component';
import { parameterOptions } from '../../parameter-values';
import { ParameterLabelComponent } from './parameter-label.component';

@Component({
  selector: 'orvend-dropdown-parameter',
  template: `
    <orvend-parameter-label [label]="parameter().label" [description]="parameter().description" />
    <orvend-settings-dropdown
      [ariaLabel]="parameter().label"
      [options]="options()"
      [value]="shown()"
      [disabled]="disabled()"
      (valueChange)="valueChange.emit($event)"
    />
  `,
  imports: [ParameterLabelComponent, SettingsDropdownComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DropdownParameterComponent {
  readonly parameter = input.required<ApiParameter>();
  readonly value = input('');
  readonly disabled = input(false);
  readonly valueChange = output<string>();

  protected readonly options = computed(() => parameterOptions(this.parameter()));
  /** A stored value that isn't among the options shows as the first one, and is kept until it is changed. */
  protected readonly shown = computed(() => {
    const options = this.options();
    return (options.find(({ value }) => value === this.value()) ?? options[0])?.value ?? '';
  });
}
