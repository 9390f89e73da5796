/*
 * Offers a few starter requests in a chat that has no messages yet. The buttons are drawn from the
 * shared suggestion list, and pressing one emits that suggestion to the parent. Nothing is sent or
 * stored here, so what happens after the press is up to the listener.
 */
import { ChangeDetectionStrategy, Component, output } from '@angular/core';
import { IconComponent } from '@orvend/shared-ui';
import { smartDocumentAssistantIcon } from '@orvend/shared-utils';
import { SUGGESTIONS } from './suggestions';
import type { AssistantSuggestion } from './suggestions';

/** Shown in a chat without messages: a greeting and suggestions. */
@Component({
  selector: 'orvend-empty-chat',
  template: `
    <span class="tile"><orvend-icon [icon]="mark" /></span>
    <h3>What should we automate?</h3>
    <p>Describe a document workflow and I'll build it on the canvas.</p>
    @for (suggestion of suggestions; track suggestion.id) {
      <button type="button" class="option" (click)="chosen.emit(suggestion)">{{ suggestion.text }}</button>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      align-items: center;
      gap: var(--space-2);
      margin: auto 0;
      text-align: center;
    }
    .tile {
      width: 56px;
      height: 56px;
      margin-bottom: var(--space-1);
      border-radius: var(--radius-lg);
    }
    .icon {
      width: 32px;
      height: 32px;
    }
    h3 {
      font: var(--weight-strong) var(--text-md) / 20px var(--font);
    }
    p {
      margin: -6px 0 var(--space-4);
      color: var(--color-text-secondary);
      text-wrap: balance;
    }
    .option {
      padding: 7px 11px;
      border-radius: var(--radius-md);
    }
  `,
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class EmptyChatComponent {
  /**
   * Carries the whole suggestion rather than its text, so that a listener also has the stable id
   * for analytics.
   */
  readonly chosen = output<AssistantSuggestion>();

  protected readonly mark = smartDocumentAssistantIcon;
  /**
   * Templates can read members of their component but not imported constants, hence this field.
   * Its ids serve as track keys in the loop and so have to be unique.
   */
  protected readonly suggestions = SUGGESTIONS;
}
