import { ChangeDetectionStrategy, Component, ElementRef, computed, inject, input, linkedSignal } from '@angular/core';
import type { WorkflowVariables } from '@orvend/core-utils';

const ROWS_AT_ONCE = 100;

/** Rows of a data file. A long file is drawn as far as the person scrolls. */
@Component({
  selector: 'orvend-data-table',
  template: `
    <table>
      <thead>
        <tr>
          @for (column of columns(); track column) {
            <th scope="col" class="cut" [title]="column">{{ column }}</th>
          }
        </tr>
      </thead>
      <tbody>
        @for (row of drawnRows(); track $index) {
          <tr>
            @for (column of columns(); track column) {
              <td class="cut" [title]="row[column] ?? ''">{{ row[column] }}</td>
            }
          </tr>
        }
      </tbody>
    </table>
  `,
  styleUrl: './data-table.component.scss',
  host: { role: 'region', 'aria-label': 'Data Preview', tabindex: '0', '(scroll)': 'onScroll()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DataTableComponent {
  readonly columns = input.required<readonly string[]>();
  readonly rows = input.required<readonly WorkflowVariables[]>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef);
  private readonly drawnCount = linkedSignal({ source: this.rows, computation: () => ROWS_AT_ONCE });
  protected readonly drawnRows = computed(() => this.rows().slice(0, this.drawnCount()));

  protected onScroll(): void {
    const { scrollTop, clientHeight, scrollHeight } = this.element.nativeElement;
    const isNearEnd = scrollTop + 2 * clientHeight > scrollHeight;
    if (isNearEnd && this.drawnCount() < this.rows().length) this.drawnCount.update((count) => count + ROWS_AT_ONCE);
  }
}
