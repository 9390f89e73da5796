import { ChangeDetectionStrategy, Component, input } from '@angular/core';

/**
 * One line of a card: what it is on the left, its control at the end. Slots: `rowLeading` (an avatar or a tile before
 * the words), `rowDetail` (more lines under the hint) and the control.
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
