import type { ElementRef } from '@angular/core';
import { ChangeDetectionStrategy, Component, input, output, viewChild } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { smartDocumentAssistantIcon } from '@orvend/shared-utils';
import { IconComponent } from './icon.component';

/** Opens the assistant's panel. The two are never on screen together; the host sees to that. */
@Component({
  selector: 'orvend-assistant-fab',
  template: `
    <button
      #button
      type="button"
      aria-label="Ostrel Assistant"
      matTooltip="Ostrel Assistant"
      matTooltipPosition="left"
      [class.working]="working()"
      (click)="pressed.emit()"
    >
      <orvend-icon class="large" [icon]="icon" />
    </button>
  `,
  styleUrl: './assistant-fab.component.scss',
  imports: [IconComponent, MatTooltip],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AssistantFabComponent {
  /** The assistant is in the middle of a turn on the open workflow. */
  readonly working = input(false);
  readonly pressed = output();

  protected readonly icon = smartDocumentAssistantIcon;
  private readonly button = viewChild.required<ElementRef<HTMLElement>>('button');

  focus(): void {
    this.button().nativeElement.focus();
  }
}
