import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { WorkflowDocument } from '@orvend/core-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, getStepIcon } from '@orvend/shared-utils';

export const TEMPLATE_CARD_MAX_ICONS = 4;

/** The number of background colours, which have no meaning but to tell neighbouring cards apart. */
const TINTS = 3;

export function stepCountLabel(count: number): string {
  return count === 1 ? '1 step' : `${count} steps`;
}

/** A ready-made workflow to start from: its first steps as icons, its name, and what there is to say about it. */
@Component({
  selector: 'orvend-template-card',
  templateUrl: './template-card.component.html',
  styleUrl: './template-card.component.scss',
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class TemplateCardComponent {
  readonly template = input.required<WorkflowDocument>();
  readonly variant = input<'compact' | 'detailed'>('compact');
  /** Chooses the background colour. Any whole number will do, such as the card's place in its list. */
  readonly tint = input(0);
  readonly selected = output<WorkflowDocument>();

  protected readonly tintIndex = computed(() => ((this.tint() % TINTS) + TINTS) % TINTS);
  protected readonly icons = computed(() =>
    this.template()
      .steps.slice(0, TEMPLATE_CARD_MAX_ICONS)
      .map(({ blockMethod, blockName }) => getStepIcon(blockMethod, blockName)),
  );
  protected readonly hiddenCount = computed(() => this.template().steps.length - this.icons().length);
  protected readonly caption = computed(() =>
    this.variant() === 'detailed' ? this.template().description : stepCountLabel(this.template().steps.length),
  );
}
