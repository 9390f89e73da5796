/*
 * Lets a person sort and untick the files of a waiting merge in a window, then hands back the
 * merged and the left-out paths. One list, `currentItems`, holds both the order and the ticks.
 * Dragging, the buttons and the arrow keys share `move`, which replaces that list, announces the
 * new place and lets the focus follow after the next render. Neither output closes the window: it
 * goes when the parent destroys this component.
 */
import type { ElementRef, TemplateRef } from '@angular/core';
import {
  ChangeDetectionStrategy,
  Component,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
  viewChildren,
} from '@angular/core';
import { MatDialogActions, MatDialogContent } from '@angular/material/dialog';
import type { MergeOrderReviewItem } from '@orvend/core-utils';
import { DialogHeaderComponent, IconComponent } from '@orvend/shared-ui';
import {
  FaToSvgIconPipe,
  faArrowDown,
  faArrowUp,
  faCircleExclamationOutline,
  faGripVertical,
  formatFileSize,
} from '@orvend/shared-utils';
import type { ReviewDecision } from '@orvend/workflow-utils';
import { MAX_MERGE_FILES } from '@orvend/workflow-utils';
import { SortableLaneDirective } from '../builder/sortable-lane.directive';
import { openOwnedDialog } from '../owned-dialog';
import { REVIEW_WINDOW } from './review-window';

interface ReviewedFile {
  /** The file's place in the order that the merge would use by itself. */
  readonly index: number;
  readonly file: MergeOrderReviewItem;
  /**
   * An unticked row stays in the list and can still be moved, so ticking it again includes it at
   * its current place.
   */
  readonly included: boolean;
}

/** Shown while a run waits before a merge: the person sorts the files and leaves some out. */
@Component({
  selector: 'orvend-merge-order-review',
  templateUrl: './merge-order-review.component.html',
  styleUrls: ['./review-window.scss', './merge-order-review.component.scss'],
  imports: [
    DialogHeaderComponent,
    FaToSvgIconPipe,
    IconComponent,
    MatDialogActions,
    MatDialogContent,
    SortableLaneDirective,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class MergeOrderReviewComponent {
  readonly files = input.required<readonly MergeOrderReviewItem[]>();

  readonly continued = output<ReviewDecision>();
  readonly cancelled = output();

  private readonly content = viewChild.required<TemplateRef<unknown>>('content');
  private readonly rows = viewChildren<ElementRef<HTMLElement>>('row');
  private readonly injector = inject(Injector);
  protected readonly icons = {
    grip: faGripVertical,
    up: faArrowUp,
    down: faArrowDown,
    error: faCircleExclamationOutline,
  };
  protected readonly sizeOf = formatFileSize;
  protected readonly maxFiles = MAX_MERGE_FILES;

  /** The files as the person has sorted and ticked them. Another list of files starts from its own order. */
  protected readonly currentItems = linkedSignal<readonly ReviewedFile[]>(() =>
    this.files().map((file, index) => ({ index, file, included: true })),
  );
  protected readonly includedCount = computed(() => this.currentItems().filter(({ included }) => included).length);
  /**
   * Counts ticked rows alone: with a limit of 25, 27 files are over it until two are unticked.
   */
  protected readonly overLimit = computed(() => this.includedCount() > MAX_MERGE_FILES);

  /** The row that Tab leads to. */
  protected readonly reachable = linkedSignal({ source: this.files, computation: () => 0 });
  protected readonly announcement = signal('');

  constructor() {
    // This has to run during construction, because `openOwnedDialog` calls `inject`. The template
    // goes in as a signal, since the view child can't be read before the first render.
    openOwnedDialog(this.content, REVIEW_WINDOW, () => this.onCancel());
  }

  protected onDragEnd(from: number, to: number): void {
    this.move(from, to);
  }

  protected moveUp(position: number): void {
    // In the first row this asks for position -1, where `move` finds no item and returns.
    this.move(position, position - 1);
  }

  protected moveDown(position: number): void {
    this.move(position, position + 1);
  }

  protected toggleInclude(position: number): void {
    this.currentItems.update((items) =>
      items.map((item, i) => (i === position ? { ...item, included: !item.included } : item)),
    );
  }

  /** The arrow keys go from row to row; with a modifier they take the row along. */
  protected onKey(event: KeyboardEvent, position: number): void {
    const way = event.key === 'ArrowUp' ? -1 : event.key === 'ArrowDown' ? 1 : 0;
    // A key pressed on a control inside the row bubbles up to this handler, and it must not move
    // the row or the focus.
    if (way === 0 || event.target !== event.currentTarget) return;
    event.preventDefault();
    // Past either end nothing happens: `move` returns, and the missing row is skipped by the
    // optional chaining.
    if (event.altKey || event.ctrlKey || event.metaKey) this.move(position, position + way);
    else this.rows()[position + way]?.nativeElement.focus();
  }

  protected onMerge(): void {
    // Both lists keep the order of the rows. With b, a, d, c and a unticked, the ordered paths are
    // b, d, c and the excluded one is a.
    const pathsOf = (isIncluded: boolean) =>
      this.currentItems().flatMap(({ included, file }) => (included === isIncluded ? file.filePath : []));
    this.continued.emit({ action: 'continue', orderedPaths: pathsOf(true), excludedPaths: pathsOf(false) });
  }

  protected onCancel(): void {
    this.cancelled.emit();
  }

  private move(from: number, to: number): void {
    const items = this.currentItems();
    const moved = items[from];
    if (!moved || !items[to] || from === to) return;
    // `to` counts in the list without the moved row: taking a from [a, b, c] leaves [b, c], and
    // inserting at 2 gives [b, c, a]. The copies also give the signal a new array to notice.
    this.currentItems.set(items.toSpliced(from, 1).toSpliced(to, 0, moved));
    this.announcement.set(`${moved.file.fileName} moved to position ${to + 1} of ${items.length}`);
    this.keepFocus(to);
  }

  /** A moved row loses the focus. If the pressed button is disabled in the new place, the row itself gets it. */
  private keepFocus(position: number): void {
    const focused = document.activeElement;
    if (!(focused instanceof HTMLElement) || !focused.closest('li')) return;
    // The row reaches its new place with the next render, so focusing earlier would be undone.
    // This runs outside an injection context, hence the explicit injector.
    afterNextRender(
      () => {
        this.reachable.set(position);
        focused.focus();
        if (document.activeElement !== focused) this.rows()[position]?.nativeElement.focus();
      },
      { injector: this.injector },
    );
  }
}
