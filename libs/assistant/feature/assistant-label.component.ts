/*
 * Shows an accent-coloured icon and the word "Assistant" as a fixed heading without inputs or
 * state. Its negative bottom margin draws whatever follows closer by one --space-2, so changing
 * that variable also moves the next element.
 */
import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IconComponent } from '@orvend/shared-ui';
import { smartDocumentAssistantIcon } from '@orvend/shared-utils';

/** The heading of the assistant's messages. */
@Component({
  selector: 'orvend-assistant-label',
  template: `<orvend-icon class="small" [icon]="mark" />Assistant`,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: 6px;
      margin-bottom: calc(-1 * var(--space-2));
      color: var(--color-text-secondary);
      font: var(--font-heading);
    }
    .icon {
      color: var(--color-accent);
    }
  `,
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AssistantLabelComponent {
  protected readonly mark = smartDocumentAssistantIcon;
}
