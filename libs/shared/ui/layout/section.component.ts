import { ChangeDetectionStrategy, Component, input } from '@angular/core';

let nextId = 0;

/**
 * A titled part of a page, named by its title for assistive technology. Slots: `sectionActions` (at the end of the
 * title's row) and the content, usually one `<div class="card">`.
 */
@Component({
  selector: 'orvend-section',
  template: `
    <header>
      <h2 class="heading" [id]="headingId">{{ heading() }}</h2>
      <ng-content select="[sectionActions]" />
    </header>
    @if (hint()) {
      <p class="line">{{ hint() }}</p>
    }
    <ng-content />
  `,
  styleUrl: './section.component.scss',
  host: { role: 'group', '[attr.aria-labelledby]': 'headingId' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SectionComponent {
  readonly heading = input.required<string>();
  readonly hint = input('');

  protected readonly headingId = `orvend-section-${++nextId}`;
}
