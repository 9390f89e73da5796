import type { ElementRef } from '@angular/core';
import { ChangeDetectionStrategy, Component, effect, inject, input, output, viewChild } from '@angular/core';
import type { ApiParameter } from '@orvend/core-utils';
import { SettingsFieldComponent } from '../../fields/settings-field.component';
import { ParameterLabelComponent } from './parameter-label.component';

@Component({
  selector: 'orvend-integer-parameter',
  template: `
    <orvend-parameter-label [label]="parameter().label" [description]="parameter().description" />
    <input
      #box
      class="box"
      type="number"
      step="1"
      [min]="parameter().min ?? 0"
      [attr.aria-label]="parameter().label"
      [attr.aria-invalid]="field?.error() ? true : null"
      [attr.aria-description]="field?.error() || field?.help() || null"
      (input)="report()"
    />
  `,
  imports: [ParameterLabelComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class IntegerParameterComponent {
  readonly parameter = input.required<ApiParameter>();
  readonly value = input('');
  readonly valueChange = output<string>();

  protected readonly field = inject(SettingsFieldComponent, { optional: true });
  private readonly box = viewChild.required<ElementRef<HTMLInputElement>>('box');

  constructor() {
    effect(() => this.show(leadingInteger(this.value())));
  }

  protected report(): void {
    const number = leadingInteger(this.box().nativeElement.value);
    this.show(number);
    this.valueChange.emit(number);
  }

  /** Writes only a different text: a lone minus reads as empty, and writing "" would delete it during typing. */
  private show(number: string): void {
    const box = this.box().nativeElement;
    if (box.value !== number) box.value = number;
  }
}

function leadingInteger(text: string): string {
  const number = Number.parseInt(text, 10);
  return Number.isNaN(number) ? '' : String(number);
}
