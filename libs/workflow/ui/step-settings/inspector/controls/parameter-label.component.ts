import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faCircleInfoOutline } from '@orvend/shared-utils';

/** The label of a parameter, with an explanation. */
@Component({
  selector: 'orvend-parameter-label',
  template: `
    {{ label() }}
    @if (description(); as text) {
      <span
        class="about"
        role="img"
        tabindex="0"
        matTooltipPosition="above"
        [matTooltip]="text"
        [attr.aria-label]="text"
      >
        <orvend-icon class="small" [icon]="infoIcon | faToSvgIcon" />
      </span>
    }
  `,
  styles: `
    .about {
      margin-left: var(--space-1);
      outline-offset: 0;
      border-radius: var(--radius-sm);
      color: var(--color-text-secondary);
    }
  `,
  host: { class: 'label' },
  imports: [FaToSvgIconPipe, IconComponent, MatTooltip],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ParameterLabelComponent {
  readonly label = input.required<string>();
  readonly description = input<string>();

  protected readonly infoIcon = faCircleInfoOutline;
}
