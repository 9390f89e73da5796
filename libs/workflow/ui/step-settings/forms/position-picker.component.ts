/*
 * Draws a grid of radio buttons and reports the position that is clicked or reached with an arrow
 * key. The component keeps no choice of its own: it emits `positionChange`, and the parent has to
 * pass the new value back through `position` before another button is marked. Just the marked
 * button is in the tab order, so Tab enters the group once and the arrow keys move within it.
 */
import type { ElementRef } from '@angular/core';
import { ChangeDetectionStrategy, Component, computed, input, output, viewChildren } from '@angular/core';
import type { WatermarkPosition } from '@orvend/workflow-utils';
import { WATERMARK_POSITIONS } from '@orvend/workflow-utils';

/**
 * Must match the `repeat(3, 32px)` of the styles, or the arrow keys would move differently from
 * what the eye sees.
 */
const COLUMNS = 3;

/** Chooses one of nine positions on a page. The arrow keys move to the neighbouring position. */
@Component({
  selector: 'orvend-position-picker',
  template: `
    <div class="spots" role="radiogroup" aria-label="Position">
      @for (spot of spots; track spot.value) {
        <button
          #button
          type="button"
          role="radio"
          [attr.aria-checked]="spot.value === position()"
          [attr.aria-label]="spot.label"
          [tabIndex]="spot.value === position() ? 0 : -1"
          (click)="positionChange.emit(spot.value)"
          (keydown)="onKey($event, $index)"
        ></button>
      }
    </div>
    <p class="line">{{ label() }}</p>
  `,
  styles: `
    .spots {
      display: grid;
      grid-template-columns: repeat(3, 32px);
      gap: var(--space-1);
      margin-bottom: 6px;
    }
    button {
      height: 32px;
      padding: 0;
      border: 1px solid var(--color-border-control);
      border-radius: var(--radius-sm);
      background: var(--color-surface);
    }
    button:hover {
      background: var(--color-sunken);
    }
    [aria-checked='true'] {
      border-color: var(--color-selection);
      background: var(--color-selection);
    }
    .line {
      margin: 0;
    }
  `,
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PositionPickerComponent {
  readonly position = input.required<WatermarkPosition>();
  readonly positionChange = output<WatermarkPosition>();

  /**
   * The order matters: the grid fills row by row, and `neighbour` calculates with the index.
   */
  protected readonly spots = WATERMARK_POSITIONS;
  protected readonly label = computed(() => this.spots.find(({ value }) => value === this.position())?.label);
  private readonly buttons = viewChildren<ElementRef<HTMLElement>>('button');

  protected onKey(event: KeyboardEvent, index: number): void {
    const target = neighbour(event.key, index);
    const spot = this.spots[target];
    // At an edge, and for keys such as Tab or Enter, nothing is emitted and the browser handles
    // the key.
    if (target === index || !spot) return;
    // Keeps the arrow key from scrolling as well.
    event.preventDefault();
    this.positionChange.emit(spot.value);
    this.buttons()[target]?.nativeElement.focus();
  }
}

/** The position that an arrow key leads to; `index` itself at the edge and for any other key. */
function neighbour(key: string, index: number): number {
  const column = index % COLUMNS;
  // Stops at the end of a row: index 2 has column 2, so it stays there and doesn't wrap to 3.
  if (key === 'ArrowLeft') return column > 0 ? index - 1 : index;
  if (key === 'ArrowRight') return column < COLUMNS - 1 ? index + 1 : index;
  const other = key === 'ArrowUp' ? index - COLUMNS : key === 'ArrowDown' ? index + COLUMNS : index;
  // From 4, up leads to 1 and down to 7. From 1, up would give -2, and from 7, down would give 10;
  // both are outside 0 to 8, so the index stays.
  return other >= 0 && other < COLUMNS * COLUMNS ? other : index;
}
