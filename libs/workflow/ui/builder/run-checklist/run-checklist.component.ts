/*
 * Turns the checks into rows and runs them as a menu with a single tab stop. A line that gains the
 * focus records its index, from which `tabStop` derives the line that Tab reaches. An arrow key
 * focuses another line, which records its index in turn.
 */
import { ChangeDetectionStrategy, Component, computed, input, output, signal, viewChildren } from '@angular/core';
import type { RunFixAction } from '@orvend/core-utils';
import type { RunChecks } from '@orvend/workflow-utils';
import { runChecklistHeading } from '@orvend/workflow-utils';
import { ChecklistItemComponent } from './checklist-item.component';
import { checklistRows, nextRowIndex } from './checklist-rows';

/** Lists what keeps a workflow from running, and what the person has to decide before a run. */
@Component({
  selector: 'orvend-run-checklist',
  template: `
    <div class="heading">{{ heading() }}</div>
    <div class="lines" [attr.role]="tabStop() < 0 ? 'group' : 'menu'" [attr.aria-label]="heading()">
      @for (row of rows(); track $index) {
        <orvend-checklist-item
          [row]="row"
          [tabbable]="$index === tabStop()"
          (fixClicked)="fixClicked.emit($event)"
          (focusin)="focused.set($index)"
          (keydown)="onKeyDown($event)"
        />
      }
    </div>
  `,
  styleUrl: './run-checklist.component.scss',
  imports: [ChecklistItemComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class RunChecklistComponent {
  readonly checks = input.required<RunChecks>();
  readonly automatic = input(false);
  readonly fixClicked = output<RunFixAction>();

  private readonly items = viewChildren(ChecklistItemComponent);

  protected readonly heading = computed(() => runChecklistHeading(this.checks(), this.automatic()));
  protected readonly rows = computed(() => checklistRows(this.checks()));
  /** The line that had the focus last. */
  protected readonly focused = signal(0);
  protected readonly tabStop = computed(() => {
    const rows = this.rows();
    // The checks can shrink while `focused` keeps its old value: 5 with three rows left becomes 2.
    // Without rows this is -1, and the search below gives -1 too, which turns the menu role into a
    // plain group.
    const last = Math.min(this.focused(), rows.length - 1);
    return rows[last]?.action ? last : rows.findIndex(({ action }) => action);
  });

  protected onKeyDown(event: KeyboardEvent): void {
    // Places here count only the lines that can be pressed. If the second of four can't, place 1
    // is the third line.
    const items = this.items().filter((item) => item.focusable());
    const current = items.findIndex(({ element }) => event.target instanceof Node && element.contains(event.target));
    const next = nextRowIndex(event.key, current, items.length);
    // Other keys keep their default effect, so Tab still leaves the list.
    if (next === undefined) return;
    event.preventDefault();
    items[next]?.focus();
  }
}
