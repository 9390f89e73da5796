/*
 * Turns one fix offer into a card with two buttons, and reports the choice without acting on it.
 * The workflow is not touched from here; the parent that supplied the offer has to add the step or
 * drop the offer.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { AssistantFixOffer } from '@orvend/assistant-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, getStepIconByName } from '@orvend/shared-utils';

/** Offers to add the step that would fix a failed run. */
@Component({
  selector: 'orvend-fix-card',
  template: `
    <h3 class="heading capitals">{{ fix().heading }}</h3>
    <div class="row">
      <span class="tile"><orvend-icon [icon]="icon() | faToSvgIcon" /></span>
      <div class="words">
        <div class="name">{{ fix().title }}</div>
        @if (fix().detail) {
          <div class="line">{{ fix().detail }}</div>
        }
      </div>
    </div>
    <footer>
      <button type="button" class="button small quiet" (click)="declined.emit()">Not now</button>
      <button type="button" class="button small primary" (click)="accepted.emit()">Add it</button>
    </footer>
  `,
  styleUrl: './chat-card.scss',
  host: { class: 'card' },
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class FixCardComponent {
  readonly fix = input.required<AssistantFixOffer>();
  /**
   * Neither event has a payload, so a listener has to take the offer from what it bound to `fix`.
   */
  readonly accepted = output();
  readonly declined = output();

  /**
   * Looked up by `blockName`, the name in the library, since `title` is display text. It follows
   * when the parent passes another offer.
   */
  protected readonly icon = computed(() => getStepIconByName(this.fix().blockName));
}
