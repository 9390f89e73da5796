import { ChangeDetectionStrategy, Component, computed, input, linkedSignal } from '@angular/core';
import type { WatermarkPosition, WatermarkSize } from '@orvend/workflow-utils';

/** In pixels; larger than to scale, so that the image can be made out. */
const STAMPS: Readonly<Record<WatermarkSize, { readonly width: number; readonly height: number }>> = {
  small: { width: 24, height: 8 },
  medium: { width: 34, height: 11 },
  large: { width: 46, height: 15 },
};

/** About 200 MB of memory. A file of a few kilobytes can hold a far larger picture. */
const MOST_PIXELS = 50_000_000;

/** A page with the watermark where it will be: the image itself or, where it can't be drawn, a plain mark. */
@Component({
  selector: 'orvend-watermark-page',
  template: `
    <i></i><i></i><i></i><i></i><i></i>
    <!-- Drawn as img, never inline: an SVG file can contain scripts, which don't run within an img. -->
    @if (image()) {
      <!-- Hidden until its size is known, since the browser allocates a picture's memory when it shows it. -->
      <img
        #picture
        class="stamp"
        alt=""
        [hidden]="!isDrawn()"
        [src]="image()"
        [style]="place()"
        (load)="isDrawn.set(picture.naturalWidth * picture.naturalHeight <= mostPixels)"
        (error)="isDrawn.set(false)"
      />
    }
    @if (!isDrawn()) {
      <span class="stamp mark" [style]="place()"></span>
    }
  `,
  styles: `
    /* The page stays white in the dark theme, so that a dark watermark is visible on it. */
    :host {
      position: relative;
      flex: none;
      width: 108px;
      height: 150px;
      padding: 16px 12px;
      border: 1px solid var(--color-border-control);
      border-radius: 3px;
      background: white;
    }
    i {
      display: block;
      height: 4px;
      margin-bottom: 10px;
      border-radius: 2px;
      background: rgb(0 0 0 / 12%);
    }
    i:nth-of-type(3) {
      width: 60%;
    }
    i:nth-of-type(5) {
      width: 70%;
    }
    .stamp {
      position: absolute;
      object-fit: contain;
    }
    .mark {
      border-radius: 2px;
      background: var(--color-selection);
      opacity: 0.75;
    }
  `,
  host: { 'aria-hidden': 'true' },
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WatermarkPageComponent {
  readonly position = input.required<WatermarkPosition>();
  readonly size = input.required<WatermarkSize>();
  /** The watermark as a data URL. */
  readonly image = input<string>();

  protected readonly mostPixels = MOST_PIXELS;
  /** Each new image is hidden until it has loaded. */
  protected readonly isDrawn = linkedSignal({ source: this.image, computation: () => false });

  protected readonly place = computed(() => {
    const { width, height } = STAMPS[this.size()];
    const [row = '', column = row] = this.position().split('-');
    return {
      width: `${width}px`,
      height: `${height}px`,
      ...(column === 'left' && { left: '8px' }),
      ...(column === 'right' && { right: '8px' }),
      ...(column === 'center' && { left: `calc(50% - ${width / 2}px)` }),
      ...(row === 'top' && { top: '8px' }),
      ...(row === 'bottom' && { bottom: '8px' }),
      ...((row === 'middle' || row === 'center') && { top: `calc(50% - ${height / 2}px)` }),
    };
  });
}
