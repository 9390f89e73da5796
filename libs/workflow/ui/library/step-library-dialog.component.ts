import type { TemplateRef } from '@angular/core';
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  effect,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import type { ApiBlock } from '@orvend/core-utils';
import { DialogHeaderComponent } from '@orvend/shared-ui';
import type { StepPair } from '@orvend/workflow-utils';
import { openOwnedDialog } from '../owned-dialog';
import { ToolGalleryComponent } from './tool-gallery.component';

/** Wide enough for all categories on one row. */
const LIBRARY_WIDTH = 800;
const LIBRARY_HEIGHT = 640;

/** The window in which steps are chosen. It reports the choice; the host adds the step and closes the window. */
@Component({
  selector: 'orvend-step-library-dialog',
  template: `
    <ng-template #content>
      <orvend-dialog-header>{{ title() }}</orvend-dialog-header>
      <orvend-tool-gallery
        (blockSelected)="blockSelected.emit($event)"
        (pairSelected)="pairSelected.emit($event)"
        (dragStarted)="onDragStarted()"
        (dragEnded)="onDragEnded()"
      />
    </ng-template>
  `,
  imports: [DialogHeaderComponent, ToolGalleryComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class StepLibraryDialogComponent {
  readonly title = input('Add a step');

  readonly blockSelected = output<ApiBlock>();
  readonly pairSelected = output<StepPair>();
  readonly closed = output();

  private readonly content = viewChild.required<TemplateRef<unknown>>('content');
  private readonly dragging = signal(false);
  private pendingHide: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    const dialog = openOwnedDialog(
      this.content,
      { autoFocus: 'input', width: `${LIBRARY_WIDTH}px`, height: `${LIBRARY_HEIGHT}px` },
      () => this.closed.emit(),
    );
    effect(() => {
      if (this.dragging()) dialog()?.addPanelClass('aside');
      else dialog()?.removePanelClass('aside');
    });
    inject(DestroyRef).onDestroy(() => clearTimeout(this.pendingHide));
  }

  /** Hides the library after this event only: the browser still needs the row for the picture that is dragged. */
  protected onDragStarted(): void {
    this.pendingHide = setTimeout(() => this.dragging.set(true));
  }

  protected onDragEnded(): void {
    clearTimeout(this.pendingHide);
    this.dragging.set(false);
  }
}
