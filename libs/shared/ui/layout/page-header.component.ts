import { ChangeDetectionStrategy, Component, ViewEncapsulation, input, output } from '@angular/core';
import { FaToSvgIconPipe, faChevronRight } from '@orvend/shared-utils';
import { IconComponent } from '../icon.component';

/**
 * The head of one workflow or one run: the way back, its name, what there is to say about it, and what it can do.
 * Slots: `h1` (the name; a long one is cut), `pageStatus` (a line under it) and the controls.
 */
@Component({
  selector: 'orvend-page-header',
  template: `
    <div class="place">
      <nav class="crumb" aria-label="Breadcrumb">
        <button type="button" (click)="back.emit()">{{ parent() }}</button>
        <orvend-icon class="small" [icon]="chevron | faToSvgIcon" />
        <ng-content select="h1" />
      </nav>
      <ng-content select="[pageStatus]" />
    </div>
    <div class="run"><ng-content /></div>
  `,
  styleUrl: './page-header.component.scss',
  // The name and the controls are drawn by the page, and give way here.
  encapsulation: ViewEncapsulation.None,
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PageHeaderComponent {
  /** The page that it belongs to. */
  readonly parent = input.required<string>();
  readonly back = output();

  protected readonly chevron = faChevronRight;
}
