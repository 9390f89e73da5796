import { ChangeDetectionStrategy, Component, inject, input, output } from '@angular/core';
import { SettingsFieldComponent } from './settings-field.component';

export interface OptionCard {
  readonly value: string;
  readonly title: string;
  readonly caption?: string;
  /** Whether the card shows the component's content while it is chosen. */
  readonly nested?: boolean;
}

/** A choice between a few options that need a sentence each. */
@Component({
  selector: 'orvend-option-cards',
  template: `
    @for (option of options(); track option.value) {
      <label class="option">
        <input
          class="radio"
          type="radio"
          [name]="name()"
          [checked]="option.value === value()"
          (click)="valueChange.emit(option.value)"
        />
        <span class="words">
          <span class="name">{{ option.title }}</span>
          @if (option.caption) {
            <span class="line">{{ option.caption }}</span>
          }
          @if (option.nested && option.value === value()) {
            <span class="nested"><ng-content /></span>
          }
        </span>
      </label>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      gap: var(--space-2);
    }
    .option {
      align-items: flex-start;
      gap: 10px;
    }
    /* The radio button stays in line with the title when the chosen card grows. */
    .radio {
      margin: 2px 0 0;
    }
    .nested {
      display: block;
      margin: 6px 0 1px;
    }
  `,
  host: { role: 'radiogroup', '[attr.aria-labelledby]': 'field?.label() ? field?.labelId : null' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class OptionCardsComponent {
  readonly options = input.required<readonly OptionCard[]>();
  readonly value = input('');
  /** The `name` of the radio buttons, which must be unique within the window. */
  readonly name = input.required<string>();
  /** Also raised for the option that is already shown as chosen: it may be a default that isn't stored yet. */
  readonly valueChange = output<string>();

  protected readonly field = inject(SettingsFieldComponent, { optional: true });
}
