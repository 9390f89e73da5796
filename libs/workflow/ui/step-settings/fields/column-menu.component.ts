import { A11yModule } from '@angular/cdk/a11y';
import type { ConnectedPosition } from '@angular/cdk/overlay';
import { CdkConnectedOverlay, CdkOverlayOrigin } from '@angular/cdk/overlay';
import type { ElementRef } from '@angular/core';
import { ChangeDetectionStrategy, Component, effect, input, output, signal, viewChild } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { columnPlaceholder } from '../parameter-values';

/** A button that lists the columns of the data file, to insert one into a text. Its content is its label. */
@Component({
  selector: 'orvend-column-menu',
  templateUrl: './column-menu.component.html',
  styleUrl: './column-menu.component.scss',
  imports: [A11yModule, CdkConnectedOverlay, CdkOverlayOrigin, MatTooltip],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ColumnMenuComponent {
  readonly columns = input.required<readonly string[]>();
  /** Names the button, and stands above the columns. */
  readonly heading = input.required<string>();
  /** The placeholder of the column that was chosen. */
  readonly chosen = output<string>();

  private readonly button = viewChild.required<ElementRef<HTMLElement>>('button');
  protected readonly isOpen = signal(false);
  protected readonly placeholderOf = columnPlaceholder;
  /** The menu is aligned with the button's right edge, below it or, if there is no room, above. */
  protected readonly positions: ConnectedPosition[] = [
    { originX: 'end', originY: 'bottom', overlayX: 'end', overlayY: 'top', offsetY: 2 },
    { originX: 'end', originY: 'top', overlayX: 'end', overlayY: 'bottom', offsetY: -2 },
  ];

  constructor() {
    // The menu doesn't scroll with its button, so it closes when the button is scrolled out of sight.
    effect((onCleanup) => {
      if (!this.isOpen()) return;
      const sight = new IntersectionObserver(([button]) => {
        if (button?.isIntersecting === false) this.isOpen.set(false);
      });
      sight.observe(this.button().nativeElement);
      onCleanup(() => sight.disconnect());
    });
  }

  protected choose(column: string): void {
    this.isOpen.set(false);
    this.chosen.emit(columnPlaceholder(column));
  }
}
