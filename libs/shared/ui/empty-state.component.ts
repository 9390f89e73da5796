/*
 * Lays out an optional icon tile, a heading, an optional message and whatever the host projects
 * below them. It keeps no state beyond its inputs.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { FaToSvgIconPipe } from '@orvend/shared-utils';
import type { IconDefinition } from '@orvend/shared-utils';
import { IconComponent } from './icon.component';
import { SpokenDirective } from './spoken.directive';

/** Shown in place of an empty list. Its content is usually a button for the next step. */
@Component({
  selector: 'orvend-empty-state',
  template: `
    @if (icon(); as icon) {
      <div class="tile"><orvend-icon [icon]="icon | faToSvgIcon" /></div>
    }
    <h3 orvendSpoken>{{ title() }}</h3>
    @if (message()) {
      <p>{{ message() }}</p>
    }
    <ng-content />
  `,
  styleUrl: './empty-state.component.scss',
  imports: [FaToSvgIconPipe, IconComponent, SpokenDirective],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class EmptyStateComponent {
  /**
   * Without an icon the whole tile is left out, not just the drawing.
   */
  readonly icon = input<IconDefinition | undefined>();
  readonly title = input('');
  /**
   * An empty message renders no paragraph.
   */
  readonly message = input('');
}
