import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { Deed } from './message-view';

/** What a turn has changed, in the application's own words. A reply can't look like this card, whatever it says. */
@Component({
  selector: 'orvend-deeds-card',
  template: `
    <h3 class="heading capitals">What happened</h3>
    <ul>
      @for (deed of deeds(); track deed) {
        <li dir="auto">
          {{ deed.label }}
          @if (deed.detail) {
            <div class="line" dir="auto">{{ deed.detail }}</div>
          }
        </li>
      }
    </ul>
  `,
  styleUrls: ['./chat-card.scss', './deeds-card.component.scss'],
  host: { class: 'card' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DeedsCardComponent {
  readonly deeds = input.required<readonly Deed[]>();
}
