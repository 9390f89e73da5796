import { ChangeDetectionStrategy, Component, input } from '@angular/core';

/**
 * One line of a card: a label on the left and its control on the right. Slots: `rowLeading` (an avatar or an icon
 * before the label), `rowDetail` (more lines under the hint) and the control.
 */
@Component({
  selector: 'orvend-form-row',
  template: `
    <ng-content select="[rowLeading]" />
    <div class="words">
      <div class="name">{{ label() }}</div>
      @if (hint()) {
        <div class="line">{{ hint() }}</div>
      }
      <ng-content select="[rowDetail]" />
    </div>
    <div class="controls"><ng-content /></div>
  `,
  host: { class: 'row' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FormRowComponent {
  readonly label = input.required<string>();
  readonly hint = input('');
}
