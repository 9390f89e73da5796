/*
 * Draws one checklist row and makes its host element the control. Whether the row has an action
 * decides its role, its tabindex, its chevron and whether a press emits anything. The surrounding
 * list chooses the line that Tab reaches, and uses `focusable`, `element` and `focus()` to move
 * between lines.
 */
import { ChangeDetectionStrategy, Component, ElementRef, computed, inject, input, output } from '@angular/core';
import type { RunFixAction } from '@orvend/core-utils';
import { IconComponent } from '@orvend/shared-ui';
import {
  FaToSvgIconPipe,
  faChevronRight,
  faFileLinesOutline,
  faFolderOutline,
  getBlockIcon,
} from '@orvend/shared-utils';
import type { ChecklistRow } from './checklist-rows';

/** One line of the checklist. The whole line is the button that fixes its problem. */
@Component({
  selector: 'orvend-checklist-item',
  template: `
    <span class="tile"><orvend-icon [icon]="icon() | faToSvgIcon" /></span>
    <div class="words">
      <div class="name">{{ row().title }}</div>
      <div class="line">{{ row().explanation }}</div>
    </div>
    @if (focusable()) {
      <orvend-icon class="small chevron" [icon]="chevron | faToSvgIcon" />
    }
  `,
  styleUrl: './checklist-item.component.scss',
  host: {
    '[attr.role]': "focusable() ? 'menuitem' : 'none'",
    '[attr.tabindex]': 'focusable() ? (tabbable() ? 0 : -1) : null',
    '[attr.data-severity]': 'row().severity',
    '(click)': 'onPress($event)',
    '(keydown.enter)': 'onPress($event)',
    '(keydown.space)': 'onPress($event)',
  },
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ChecklistItemComponent {
  readonly row = input.required<ChecklistRow>();
  /** Whether Tab reaches this line; the arrow keys lead from it to the others. */
  readonly tabbable = input(false);
  readonly fixClicked = output<RunFixAction>();

  /**
   * Also read by the list, which leaves lines without an action out of its arrow key order.
   */
  readonly focusable = computed(() => !!this.row().action);
  readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected readonly chevron = faChevronRight;
  protected readonly icon = computed(() => {
    const { icon, blockId = '' } = this.row();
    if (icon === 'step') return getBlockIcon(blockId);
    return icon === 'file' ? faFileLinesOutline : faFolderOutline;
  });

  focus(): void {
    // Works on a line with tabindex -1 too, which is how the arrows reach lines that Tab skips. A
    // line without an action has no tabindex and wouldn't take the focus.
    this.element.focus();
  }

  protected onPress(event: Event): void {
    const { action } = this.row();
    if (!action) return;
    // The host isn't a native button, so Enter and Space have to be handled here, and Space would
    // otherwise scroll the page. Without an action the key keeps its default effect.
    event.preventDefault();
    this.fixClicked.emit(action);
  }
}
