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
  // The styles must reach the projected name and controls, which shrink in a narrow window.
  encapsulation: ViewEncapsulation.None,
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class PageHeaderComponent {
  /** The name of the page that the link back leads to. */
  readonly parent = input.required<string>();
  readonly back = output();

  protected readonly chevron = faChevronRight;
}
