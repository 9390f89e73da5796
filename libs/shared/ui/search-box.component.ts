/*
 * A text field bound both ways to `query`: it shows the parent's value, and each input event
 * writes the box's text back through the model. The filtering itself is left to whoever binds
 * `query`.
 */
import { ChangeDetectionStrategy, Component, input, model } from '@angular/core';
import { FaToSvgIconPipe, faMagnifyingGlassOutline } from '@orvend/shared-utils';
import { IconComponent } from './icon.component';

/** Filters the list below it while somebody types. */
@Component({
  selector: 'orvend-search-box',
  template: `
    <label class="inset">
      <orvend-icon [icon]="icon | faToSvgIcon" />
      <input
        #box
        class="box"
        type="text"
        [placeholder]="label()"
        [attr.aria-label]="label()"
        [value]="query()"
        (input)="query.set(box.value)"
      />
    </label>
  `,
  styles: ':host { display: contents; }',
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SearchBoxComponent {
  /**
   * Both the placeholder and the accessible name.
   */
  readonly label = input.required<string>();
  /**
   * Passed on exactly as typed, without trimming.
   */
  readonly query = model.required<string>();
  protected readonly icon = faMagnifyingGlassOutline;
}
