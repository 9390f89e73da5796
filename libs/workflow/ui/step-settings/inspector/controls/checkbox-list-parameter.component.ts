import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { ApiParameter } from '@orvend/core-utils';
import { parameterOptions, readCommaList, toggleInCommaList } from '../../parameter-values';
import { ParameterLabelComponent } from './parameter-label.component';

@Component({
  selector: 'orvend-checkbox-list-parameter',
  template: `
    <orvend-parameter-label [label]="parameter().label" [description]="parameter().description" />
    <div class="options" role="group" [attr.aria-label]="parameter().label">
      @for (option of options(); track option.value) {
        <label class="tick">
          <input
            class="check"
            type="checkbox"
            [checked]="chosen().includes(option.value)"
            (change)="valueChange.emit(toggle(value(), option.value))"
          />
          {{ option.label }}
        </label>
      }
    </div>
  `,
  styles: `
    .options {
      display: grid;
      grid-template-columns: 1fr 1fr;
    }
  `,
  imports: [ParameterLabelComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class CheckboxListParameterComponent {
  readonly parameter = input.required<ApiParameter>();
  readonly value = input('');
  readonly valueChange = output<string>();

  protected readonly options = computed(() => parameterOptions(this.parameter()));
  protected readonly chosen = computed(() => readCommaList(this.value()));
  protected readonly toggle = toggleInCommaList;
}
