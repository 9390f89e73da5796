import { ChangeDetectionStrategy, Component, inject, input, output } from '@angular/core';
import { SettingsFieldComponent } from './settings-field.component';

export interface OptionCard {
  readonly value: string;
  readonly title: string;
  readonly caption?: string;
  /** Holds the control's content while it is chosen. */
  readonly nested?: boolean;
}

/** One of a few answers that need a sentence each. */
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
    /* By the title, also when the card opens. */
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
  /** Of the radio buttons; no two groups of a window may share it. */
  readonly name = input.required<string>();
  /** Also for the card that shows as chosen: that may be a default, which nobody has stored yet. */
  readonly valueChange = output<string>();

  protected readonly field = inject(SettingsFieldComponent, { optional: true });
}
