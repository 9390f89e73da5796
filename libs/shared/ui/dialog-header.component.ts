import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { MatDialogClose, MatDialogTitle } from '@angular/material/dialog';
import { FaToSvgIconPipe, faXmark } from '@orvend/shared-utils';
import { IconComponent } from './icon.component';

/** The title bar of every dialog; its content names the dialog, its button closes it without a value. */
@Component({
  selector: 'orvend-dialog-header',
  template: `
    <h2 mat-dialog-title><ng-content /></h2>
    @if (closable()) {
      <button type="button" class="icon-button" mat-dialog-close aria-label="Close">
        <orvend-icon class="small" [icon]="closeIcon | faToSvgIcon" />
      </button>
    }
  `,
  styleUrl: './dialog-header.component.scss',
  imports: [FaToSvgIconPipe, IconComponent, MatDialogClose, MatDialogTitle],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class DialogHeaderComponent {
  /** False for a dialog that can only be closed by its own buttons. */
  readonly closable = input(true);

  protected readonly closeIcon = faXmark;
}
