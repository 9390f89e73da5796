import { ChangeDetectionStrategy, Component, input } from '@angular/core';

/**
 * The column a page stands in, under its heading. Slots: `pageActions` (at the end of the heading's row) and the
 * content, whose parts it spaces.
 */
@Component({
  selector: 'orvend-page',
  template: `
    <header>
      <h1>{{ heading() }}</h1>
      <ng-content select="[pageActions]" />
    </header>
    <ng-content />
  `,
  styleUrl: './page.component.scss',
  host: { '[attr.data-width]': 'width()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PageComponent {
  readonly heading = input.required<string>();
  /** "narrow" for pages that are read, "wide" for lists. */
  readonly width = input<'narrow' | 'wide'>('wide');
}
