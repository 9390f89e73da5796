import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faCircleInfoOutline } from '@orvend/shared-utils';

/** Something to know about a step, before its fields or under the one that it explains. */
@Component({
  selector: 'orvend-settings-note',
  template: `
    <orvend-icon [icon]="infoIcon | faToSvgIcon" />
    <span><ng-content /></span>
  `,
  host: { class: 'note', role: 'note' },
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class SettingsNoteComponent {
  protected readonly infoIcon = faCircleInfoOutline;
}
