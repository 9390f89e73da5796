import { ChangeDetectionStrategy, Component, input } from '@angular/core';

/**
 * A page below the window's top, in one of three kinds:
 *
 * - "column": one centred column. The builder. With the class "footed" its last piece stands at the foot.
 * - "cards": cards from the page's edge, as wide as a line can be read. Home, Settings, and a run under its header.
 * - "list": full width under a head that stays.
 *
 * Slots: `orvend-page-header` (in place of a heading); for lists `pageActions` (at the end of the heading's row) and
 * `pageTabs` (under it); and the content, whose parts it spaces.
 */
@Component({
  selector: 'orvend-page',
  template: `
    <ng-content select="orvend-page-header" />
    @if (kind() === 'list') {
      <header>
        <div class="title">
          <h1>{{ heading() }}</h1>
          <ng-content select="[pageActions]" />
        </div>
        <ng-content select="[pageTabs]" />
      </header>
    }
    <div class="scroller">
      <div class="content">
        @if (heading() && kind() !== 'list') {
          <h1>{{ heading() }}</h1>
        }
        <ng-content />
      </div>
    </div>
  `,
  styleUrl: './page.component.scss',
  host: { '[attr.data-kind]': 'kind()', '[class.headed]': "!!heading() && kind() !== 'list'" },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PageComponent {
  readonly kind = input.required<'column' | 'cards' | 'list'>();
  readonly heading = input('');
}
