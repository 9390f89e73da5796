import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IconComponent } from '@orvend/shared-ui';
import type { IconDefinition } from '@orvend/shared-utils';
import { FaToSvgIconPipe } from '@orvend/shared-utils';

export interface IconTile {
  readonly value: string;
  readonly title: string;
  /** A second line under the title. */
  readonly caption?: string;
  readonly icon: IconDefinition;
  /** Draws it mirrored, so that one arrow serves both directions. */
  readonly flip?: boolean;
}

/** A row of options that differ by their icons. */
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
  /** The `name` of the radio buttons, which must be unique within the window. */
  readonly name = input.required<string>();
  readonly ariaLabel = input('');
  /** Also raised for the option that is already shown as chosen: it may be a default that isn't stored yet. */
  readonly valueChange = output<string>();
}
