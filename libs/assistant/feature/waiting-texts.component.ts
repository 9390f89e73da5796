/*
 * Lists texts that are queued for this chat, and explains the delay if the assistant is busy with
 * a different one.
 */
import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';
import { AssistantStore } from '@orvend/assistant-data-access';

/** Messages from other pages that wait until the assistant is free. */
@Component({
  selector: 'orvend-waiting-texts',
  template: `
    @for (text of texts(); track $index) {
      <p class="said" dir="auto">{{ text }}</p>
    }
    @if (isBusyElsewhere()) {
      <p class="line" role="status">The assistant is still at work in another chat. It answers here right after.</p>
    }
  `,
  styleUrl: './chat-message.component.scss',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class WaitingTextsComponent {
  /**
   * Tracked by index in the template, because the same text may wait twice and has no id.
   */
  readonly texts = input.required<readonly string[]>();

  private readonly store = inject(AssistantStore);
  /**
   * False while the assistant works on the open chat, and false when it is idle, so the notice
   * needs both conditions.
   */
  protected readonly isBusyElsewhere = computed(() => this.store.isWorking() && !this.store.isWorkingOnActive());
}
