/*
 * Offers the actions of a workflow in a menu and reports the chosen one in two steps. A click on
 * an item only notes the action in `chosen`; when the menu has closed, `onClosed` clears the note
 * and raises `selected`. A menu closed without a choice reports nothing. The component carries out
 * no action itself, which is up to the host.
 */
import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { MatMenu, MatMenuContent, MatMenuItem, MatMenuTrigger } from '@angular/material/menu';
import { MatTooltip } from '@angular/material/tooltip';
import {
  FaToSvgIconPipe,
  faArrowUpFromBracket,
  faEllipsis,
  faEllipsisVertical,
  faPen,
  faTrashCan,
} from '@orvend/shared-utils';
import { IconComponent } from './icon.component';
import { MenuPressOutsideDirective } from './menu-press-outside.directive';

/**
 * Each of these has a menu item and an icon of the same name in `icons`.
 */
export type WorkflowMenuAction = 'rename' | 'export' | 'delete';

/** The menu with the actions of a workflow, opened by a button with three dots. Its clicks don't reach its host. */
@Component({
  selector: 'orvend-workflow-menu',
  template: `
    <button
      type="button"
      class="icon-button"
      [class.large]="size() === 'medium'"
      [attr.aria-label]="label()"
      [matTooltip]="label()"
      [matMenuTriggerFor]="menu"
      (menuClosed)="onClosed()"
    >
      <orvend-icon [class.large]="size() === 'medium'" [icon]="icons[orientation()] | faToSvgIcon" />
    </button>
    <mat-menu #menu xPosition="before" [aria-label]="label()">
      <ng-template matMenuContent>
        <button type="button" mat-menu-item (click)="chosen = 'rename'">
          <orvend-icon matMenuItemIcon [icon]="icons.rename | faToSvgIcon" />
          <span>Rename</span>
        </button>
        <button type="button" mat-menu-item (click)="chosen = 'export'">
          <orvend-icon matMenuItemIcon [icon]="icons.export | faToSvgIcon" />
          <span>Export workflow</span>
        </button>
        <button type="button" mat-menu-item class="danger" [disabled]="deleteDisabled()" (click)="chosen = 'delete'">
          <orvend-icon matMenuItemIcon [icon]="icons.delete | faToSvgIcon" />
          <span>Delete</span>
        </button>
        <div class="footnote">Changes save automatically</div>
      </ng-template>
    </mat-menu>
  `,
  host: { '(click)': '$event.stopPropagation()' },
  imports: [
    FaToSvgIconPipe,
    IconComponent,
    MatMenu,
    MatMenuContent,
    MatMenuItem,
    MatMenuTrigger,
    MatTooltip,
    MenuPressOutsideDirective,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WorkflowMenuComponent {
  /** Names the button and the menu. */
  readonly label = input('More actions');
  /**
   * Turns off only the "Delete" item; the other two stay usable.
   */
  readonly deleteDisabled = input(false);
  /**
   * Looked up as a key in `icons`, so a new value needs an icon of that name.
   */
  readonly orientation = input<'vertical' | 'horizontal'>('vertical');
  /**
   * `medium` puts the class `large` on both the button and its icon; `small` adds nothing.
   */
  readonly size = input<'small' | 'medium'>('small');
  /**
   * Raised at most once for each time the menu closes.
   */
  readonly selected = output<WorkflowMenuAction>();

  /**
   * Two kinds of keys share this object: the orientations for the button's icon and the actions
   * for the items' icons.
   */
  protected readonly icons = {
    vertical: faEllipsisVertical,
    horizontal: faEllipsis,
    rename: faPen,
    export: faArrowUpFromBracket,
    delete: faTrashCan,
  };
  /**
   * Holds a value only between the click on an item and the closing of the menu.
   */
  protected chosen: WorkflowMenuAction | undefined;

  /** Raised only after the menu has returned the focus to its button, so that the host can move the focus on. */
  protected onClosed(): void {
    // Taken and cleared before the event is raised, so that no choice is reported twice. After
    // "Rename", opening the menu again and leaving it with Escape finds `undefined` here and
    // raises nothing.
    const action = this.chosen;
    this.chosen = undefined;
    if (action) this.selected.emit(action);
  }
}
