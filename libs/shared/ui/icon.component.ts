import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { DomSanitizer } from '@angular/platform-browser';
import type { SvgIcon } from '@orvend/shared-utils';

/** Draws an icon in the current text colour: `<orvend-icon [icon]="faPlus | faToSvgIcon" />`. Silent for screen readers. */
@Component({
  selector: 'orvend-icon',
  template: `<svg [attr.viewBox]="icon().viewBox" [innerHTML]="drawing()"></svg>`,
  styles: `
    :host {
      display: inline-flex;
      flex: none;
      vertical-align: -0.2em;
    }
    svg {
      width: 100%;
      height: 100%;
      fill: currentColor;
    }
  `,
  host: { 'aria-hidden': 'true', '[style.width.px]': 'size()', '[style.height.px]': 'size()' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class IconComponent {
  readonly icon = input.required<SvgIcon>();
  readonly size = input(16);

  private readonly sanitizer = inject(DomSanitizer);
  // Angular strips drawings from inner markup; every icon is a constant of this application.
  protected readonly drawing = computed(() => this.sanitizer.bypassSecurityTrustHtml(this.icon().content));
}
