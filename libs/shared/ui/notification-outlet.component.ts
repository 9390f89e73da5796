import { LiveAnnouncer } from '@angular/cdk/a11y';
import { createOverlayRef } from '@angular/cdk/overlay';
import type { OverlayRef } from '@angular/cdk/overlay';
import { TemplatePortal } from '@angular/cdk/portal';
import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  Injector,
  ViewContainerRef,
  afterRenderEffect,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';
import type { TemplateRef } from '@angular/core';
import { FaToSvgIconPipe, faCircleInfo, faXmark } from '@orvend/shared-utils';
import { FocusReturnDirective } from './focus-return.directive';
import { IconComponent } from './icon.component';

/** The part of a toast that is drawn. */
interface VisibleNotification {
  readonly id: string;
  readonly message: string;
  readonly action?: { readonly label: string } | undefined;
}

/** Draws the toast queue above everything, over the content column. The queue alone decides what is in it. */
@Component({
  selector: 'orvend-notification-outlet',
  templateUrl: './notification-outlet.component.html',
  styleUrl: './notification-outlet.component.scss',
  imports: [FaToSvgIconPipe, FocusReturnDirective, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class NotificationOutletComponent {
  /** Oldest first. */
  readonly notifications = input.required<readonly VisibleNotification[]>();
  /** The id of a toast that the person closed. */
  readonly dismissed = output<string>();
  /** The id of the toast whose button was pressed. */
  readonly actionPressed = output<string>();

  protected readonly icon = faCircleInfo;
  protected readonly closeIcon = faXmark;

  private readonly toasts = viewChild.required<TemplateRef<unknown>>('toasts');
  private readonly view = inject(ViewContainerRef);
  private readonly announcer = inject(LiveAnnouncer);
  private readonly injector = inject(Injector);
  private overlay?: OverlayRef;
  private shown = new Set<string>();

  constructor() {
    inject(DestroyRef).onDestroy(() => this.overlay?.dispose());
    afterRenderEffect(() => {
      const notifications = this.notifications();
      // A new overlay for the first toast, which puts it above a dialog that is open by then.
      if (notifications.length > 0 && this.shown.size === 0) {
        this.overlay?.dispose();
        this.overlay = createOverlayRef(this.injector);
        this.overlay.attach(new TemplatePortal(this.toasts(), this.view));
      }
      const news = notifications.filter(({ id }) => !this.shown.has(id)).map(({ message }) => message);
      if (news.length > 0) {
        // Announced together, since another announcement would replace one that wasn't read out yet.
        void this.announcer.announce(news.join('\n'));
      }
      this.shown = new Set(notifications.map(({ id }) => id));
    });
  }
}
