import { Directive, ElementRef, inject, input, output, signal } from '@angular/core';
import { BLOCK_DRAG_MIME } from '../library/tool-gallery-item.component';

export interface BlockDropped {
  /** The text that the library attached to the drag: a block's id, or a prefix and the id of a pair. */
  readonly blockId: string;
  readonly index: number;
}

/** Accepts steps dragged from the library on elements with `data-gap`, which holds the place for the new step. */
@Directive({
  selector: '[orvendLibraryDrop]',
  exportAs: 'libraryDrop',
  host: {
    '(dragover)': 'onDragOver($event)',
    '(dragleave)': 'onDragLeave($event)',
    '(drop)': 'onDrop($event)',
  },
})
export class LibraryDropDirective {
  readonly locked = input(false);
  readonly blockDropped = output<BlockDropped>();

  /** The `data-gap` under the dragged step; -1 for none. */
  readonly activeGap = signal(-1);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected onDragOver(event: DragEvent): void {
    const gap = this.gapUnder(event);
    this.activeGap.set(gap ?? -1);
    if (gap === undefined || !event.dataTransfer) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  }

  protected onDragLeave({ relatedTarget }: DragEvent): void {
    if (!(relatedTarget instanceof Node && this.element.contains(relatedTarget))) this.activeGap.set(-1);
  }

  protected onDrop(event: DragEvent): void {
    const index = this.gapUnder(event);
    this.activeGap.set(-1);
    if (index === undefined) return;
    event.preventDefault();
    const blockId = event.dataTransfer?.getData(BLOCK_DRAG_MIME);
    if (blockId) this.blockDropped.emit({ blockId, index });
  }

  private gapUnder({ target, dataTransfer }: DragEvent): number | undefined {
    if (this.locked() || !dataTransfer?.types.includes(BLOCK_DRAG_MIME) || !(target instanceof Element)) {
      return undefined;
    }
    const gap = target.closest('[data-gap]')?.getAttribute('data-gap');
    return gap ? Number(gap) : undefined;
  }
}
