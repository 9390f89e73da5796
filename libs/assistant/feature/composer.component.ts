import type { ElementRef } from '@angular/core';
import { ChangeDetectionStrategy, Component, input, model, output, viewChild } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, PAPER_PLANE_TOP_ICON, faStop } from '@orvend/shared-utils';

/** Where the person writes, and stops the assistant. Whether something is sent is decided by the panel. */
@Component({
  selector: 'orvend-composer',
  templateUrl: './composer.component.html',
  styleUrl: './composer.component.scss',
  imports: [FaToSvgIconPipe, IconComponent, MatTooltip],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ComposerComponent {
  readonly text = model.required<string>();
  readonly placeholder = input.required<string>();
  readonly canSend = input.required<boolean>();
  /** Shows Stop in place of Send. */
  readonly canStop = input.required<boolean>();
  readonly sent = output<'send_button' | 'enter_key'>();
  readonly stopped = output();

  private readonly box = viewChild.required<ElementRef<HTMLElement>>('box');

  protected readonly sendIcon = PAPER_PLANE_TOP_ICON;
  protected readonly stopIcon = faStop;

  focus(): void {
    this.box().nativeElement.focus();
  }

  protected onKeyDown(event: KeyboardEvent): void {
    // While an input method composes a word, Enter belongs to it.
    if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return;
    event.preventDefault();
    this.sent.emit('enter_key');
  }
}
