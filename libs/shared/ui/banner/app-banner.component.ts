import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import {
  FaToSvgIconPipe,
  faCircleCheck,
  faCircleExclamation,
  faCircleInfo,
  faCircleXmark,
  faFilePdf,
  faFolder,
  faXmark,
} from '@orvend/shared-utils';
import { FocusReturnDirective } from '../focus-return.directive';
import { IconComponent } from '../icon.component';
import type { AppBannerView } from './app-banner-view';

const TONE_ICONS = {
  success: faCircleCheck,
  warning: faCircleExclamation,
  error: faCircleXmark,
  neutral: faCircleInfo,
};

/**
 * The application's one banner: draws a view and reports which button was pressed. It never hides itself. With the class
 * "top" it spans the window above a page.
 */
@Component({
  selector: 'orvend-app-banner',
  templateUrl: './app-banner.component.html',
  styleUrl: './app-banner.component.scss',
  host: {
    role: 'status',
    'aria-live': 'polite',
    '[attr.data-tone]': 'view().tone',
    '[class.two-rows]': '!!view().secondRow',
  },
  hostDirectives: [FocusReturnDirective],
  imports: [FaToSvgIconPipe, IconComponent, MatTooltip],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AppBannerComponent {
  readonly view = input.required<AppBannerView>();
  /** The id of the pressed button, from either row. */
  readonly action = output<string>();
  readonly dismissed = output();

  protected readonly toneIcon = computed(() => TONE_ICONS[this.view().tone]);
  protected readonly closeIcon = faXmark;
  protected readonly actionIcons = { folder: faFolder, file: faFilePdf };
}
