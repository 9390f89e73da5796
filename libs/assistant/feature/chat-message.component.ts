import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { AssistantChatMessage, AssistantProblemAction } from '@orvend/assistant-utils';
import { AppBannerComponent } from '@orvend/shared-ui';
import { MarkdownViewComponent } from '@orvend/shared-ui-markdown';
import { AddedStepsComponent } from './added-steps.component';
import { AssistantLabelComponent } from './assistant-label.component';
import { DeedsCardComponent } from './deeds-card.component';
import { deedsOf, isUnanswered, problemCard, showsSomething } from './message-view';

/** One message of a chat. It is drawn anew only when it changes, however long the chat is. */
@Component({
  selector: 'orvend-chat-message',
  templateUrl: './chat-message.component.html',
  styleUrl: './chat-message.component.scss',
  imports: [
    AddedStepsComponent,
    AppBannerComponent,
    AssistantLabelComponent,
    DeedsCardComponent,
    MarkdownViewComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ChatMessageComponent {
  readonly message = input.required<AssistantChatMessage>();
  readonly isLast = input(false);
  /** The service may still be writing it. */
  readonly isArriving = input(false);
  /** Names of files, workflows and steps that the message may contain, and that aren't read as Markdown. */
  readonly names = input<readonly string[]>([]);
  readonly problemAction = output<AssistantProblemAction>();

  protected readonly isUnanswered = isUnanswered;
  protected readonly isPersons = computed(() => this.message().role === 'user');
  protected readonly hasLabel = computed(() => !this.isPersons() && showsSomething(this.message()));
  protected readonly deeds = computed(() => deedsOf(this.message()));
  protected readonly problem = computed(() => problemCard(this.message(), this.isLast()));
}
