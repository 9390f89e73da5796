import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IconComponent } from '@orvend/shared-ui';
import type { IconDefinition } from '@orvend/shared-utils';
import { FaToSvgIconPipe } from '@orvend/shared-utils';

export interface IconTile {
  readonly value: string;
  readonly title: string;
  /** Quieter, under the title. */
  readonly caption?: string;
  readonly icon: IconDefinition;
  /** Draws it mirrored, so that one arrow serves both directions. */
  readonly flip?: boolean;
}

/** One row of equal answers that a picture tells apart. */
@Component({
  selector: 'orvend-icon-tiles',
  template: `
    @for (tile of tiles(); track tile.value) {
      <label class="option">
        <input
          class="radio cdk-visually-hidden"
          type="radio"
          [name]="name()"
          [checked]="tile.value === value()"
          (click)="valueChange.emit(tile.value)"
        />
        <orvend-icon [class.mirrored]="tile.flip" [icon]="tile.icon | faToSvgIcon" />
        <span class="name">{{ tile.title }}</span>
        @if (tile.caption) {
          <span class="line">{{ tile.caption }}</span>
        }
      </label>
    }
  `,
  styleUrl: './icon-tiles.component.scss',
  host: { role: 'radiogroup', '[attr.aria-label]': 'ariaLabel() || null' },
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class IconTilesComponent {
  readonly tiles = input.required<readonly IconTile[]>();
  readonly value = input('');
  /** Of the radio buttons; no two groups of a window may share it. */
  readonly name = input.required<string>();
  readonly ariaLabel = input('');
  /** Also for the tile that shows as chosen: that may be a default, which nobody has stored yet. */
  readonly valueChange = output<string>();
}
