import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import type { ApiParameter } from '@orvend/core-utils';
import { TextBoxComponent } from '../../fields/text-box.component';
import { ParameterLabelComponent } from './parameter-label.component';

@Component({
  selector: 'orvend-text-parameter',
  template: `
    <orvend-parameter-label [label]="parameter().label" [description]="parameter().description" />
    <orvend-text-box
      [label]="parameter().label"
      [placeholder]="parameter().placeholder || parameter().label"
      [value]="value()"
      (valueChange)="valueChange.emit($event)"
    />
  `,
  imports: [ParameterLabelComponent, TextBoxComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TextParameterComponent {
  readonly parameter = input.required<ApiParameter>();
  readonly value = input('');
  readonly valueChange = output<string>();
}
