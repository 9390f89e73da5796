import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { ApiBlock } from '@orvend/core-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faPlus, getBlockIcon } from '@orvend/shared-utils';
import type { StepPair } from '@orvend/workflow-utils';
import { PAIR_DRAG_PREFIX, mustBeLastStep } from '@orvend/workflow-utils';
import { libraryBlurb } from './library-blurbs';

/** The data type of a drag from the library. The data is the id of a block, or a prefix and the id of a pair. */
export const BLOCK_DRAG_MIME = 'application/x-ostrel-block';

/** One row of the library. Its button is labelled with the name alone, but can be pressed anywhere on the row. */
@Component({
  selector: 'orvend-tool-gallery-item',
  template: `
    <div class="offer" draggable="true" (dragstart)="onDragStart($event)" (dragend)="dragEnded.emit()">
      <span class="tile"><orvend-icon [icon]="icon() | faToSvgIcon" /></span>
      <div class="words">
        <div class="name">
          <button type="button" class="cut" [attr.aria-label]="'Add ' + name()" (click)="selected.emit()">
            {{ name() }}
          </button>
          @if (tag()) {
            <span class="pill" data-tone="neutral">{{ tag() }}</span>
          }
        </div>
        <div class="line cut">{{ description() }}</div>
      </div>
      <orvend-icon [icon]="plusIcon | faToSvgIcon" />
    </div>
  `,
  styleUrl: './tool-gallery-item.component.scss',
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ToolGalleryItemComponent {
  /** The step to add; for a pair, the step whose icon the row shows. */
  readonly block = input.required<ApiBlock>();
  /** For a row that adds two steps. */
  readonly pair = input<StepPair>();

  readonly selected = output();
  readonly dragStarted = output();
  readonly dragEnded = output();

  protected readonly plusIcon = faPlus;
  protected readonly icon = computed(() => getBlockIcon(this.block().id, this.block().toolCategory));
  protected readonly name = computed(() => (this.pair() ?? this.block()).name);
  protected readonly description = computed(() => this.pair()?.description ?? libraryBlurb(this.block()));
  protected readonly tag = computed(() => {
    if (this.pair()) return 'Adds 2 steps';
    return mustBeLastStep(this.block()) ? 'Last step' : '';
  });
  private readonly dragId = computed(() => {
    const pair = this.pair();
    return pair ? `${PAIR_DRAG_PREFIX}${pair.id}` : this.block().id;
  });

  protected onDragStart({ dataTransfer }: DragEvent): void {
    if (!dataTransfer) return;
    dataTransfer.setData(BLOCK_DRAG_MIME, this.dragId());
    dataTransfer.setData('text/plain', this.name());
    dataTransfer.effectAllowed = 'copy';
    this.dragStarted.emit();
  }
}
