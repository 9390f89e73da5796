import { LiveAnnouncer } from '@angular/cdk/a11y';
import type { ElementRef } from '@angular/core';
import {
  ChangeDetectionStrategy,
  Component,
  afterNextRender,
  afterRenderEffect,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { MatMenu, MatMenuItem, MatMenuTrigger } from '@angular/material/menu';
import { MatTooltip } from '@angular/material/tooltip';
import {
  AssistantAgentService,
  AssistantHandOffService,
  AssistantHistoryService,
  AssistantStore,
} from '@orvend/assistant-data-access';
import { namesTold } from '@orvend/assistant-utils';
import type { AssistantFixOffer, AssistantProblemAction, AssistantQuestionOption } from '@orvend/assistant-utils';
import { AnalyticsService, DialogService } from '@orvend/bridge-data-access';
import { AnalyticsEventName } from '@orvend/core-utils';
import { IconComponent, MenuPressOutsideDirective, SpokenDirective } from '@orvend/shared-ui';
import {
  FaToSvgIconPipe,
  PREVIOUS_CHATS_ICON,
  WorkflowManagerService,
  faPlus,
  faXmark,
  smartDocumentAssistantIcon,
} from '@orvend/shared-utils';
import { AssistantLabelComponent } from './assistant-label.component';
import { ChatMessageComponent } from './chat-message.component';
import { ComposerComponent } from './composer.component';
import { EmptyChatComponent } from './empty-chat.component';
import { FixCardComponent } from './fix-card.component';
import { showsSomething } from './message-view';
import { QuestionCardComponent } from './question-card.component';
import { SUGGESTIONS } from './suggestions';
import type { AssistantSuggestion } from './suggestions';
import { WaitingTextsComponent } from './waiting-texts.component';
import { workingWords } from './working-words';

/** More messages than the panel shows at once, but few enough to be drawn without a delay. */
const MESSAGES_AT_ONCE = 20;
/** Milliseconds between drawing groups of earlier messages, so that the window can show the latest ones first. */
const PAUSE = 30;

/** "Try again" is reported as "send_button". */
type SendMethod = 'send_button' | 'enter_key' | 'suggestion';

/** The panel with the chat. A running turn continues when the panel is closed. */
@Component({
  selector: 'orvend-assistant-panel',
  templateUrl: './assistant-panel.component.html',
  styleUrl: './assistant-panel.component.scss',
  host: { role: 'complementary', 'aria-label': 'Ostrel Assistant', '(focusout)': 'onFocusOut($event)' },
  imports: [
    AssistantLabelComponent,
    ChatMessageComponent,
    ComposerComponent,
    EmptyChatComponent,
    FaToSvgIconPipe,
    FixCardComponent,
    IconComponent,
    MatMenu,
    MatMenuItem,
    MatMenuTrigger,
    MenuPressOutsideDirective,
    MatTooltip,
    QuestionCardComponent,
    SpokenDirective,
    WaitingTextsComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class AssistantPanelComponent {
  readonly showClose = input(true);
  /** Actions of an error card that the host has to carry out, such as signing in. */
  readonly problemAction = output<AssistantProblemAction>();
  readonly fixAccepted = output<AssistantFixOffer>();

  protected readonly store = inject(AssistantStore);
  private readonly agent = inject(AssistantAgentService);
  private readonly dialogs = inject(DialogService);
  private readonly analytics = inject(AnalyticsService);
  private readonly workflows = inject(WorkflowManagerService);

  private readonly transcript = viewChild.required<ElementRef<HTMLElement>>('transcript');
  private readonly composer = viewChild.required(ComposerComponent);

  protected readonly draft = signal('');
  protected readonly messages = computed(() => this.store.activeConversation()?.messages ?? []);
  protected readonly waitingTexts = inject(AssistantHandOffService).waitingHere;
  /** How many of the earliest messages are still to be drawn. */
  protected readonly undrawn = linkedSignal({
    source: this.store.activeConversationId,
    computation: () => Math.max(0, untracked(this.messages).length - MESSAGES_AT_ONCE),
  });
  protected readonly drawnMessages = computed(() => this.messages().slice(this.undrawn()));
  /** These messages stay the same while a reply streams in, so the names in them aren't collected again. */
  private readonly history = computed(() => this.store.activeConversation()?.apiMessages ?? []);
  private readonly workflowNames = computed(
    () => [this.workflows.name(), ...this.workflows.savedWorkflows().map(({ name }) => name)],
    { equal: (before, after) => before.join('\n') === after.join('\n') },
  );
  protected readonly names = computed(() => [...new Set([...namesTold(this.history()), ...this.workflowNames()])]);
  protected readonly previousChats = computed(() =>
    this.store.workflowConversations().filter(({ messages }) => messages.length > 0),
  );

  /** The question is shown only in its own chat, since it makes no sense elsewhere. */
  protected readonly question = computed(() => (this.store.isWorkingOnActive() ? this.store.pendingQuestion() : null));
  protected readonly picked = linkedSignal<ReadonlySet<string>>(() => {
    const options = this.store.pendingQuestion()?.options ?? [];
    return new Set(options.filter(({ selected }) => selected).map(({ id }) => id));
  });

  /** While the assistant waits for an answer, here or in another chat, the person may say and do anything. */
  private readonly isBusy = computed(() => this.store.isWorking() && !this.store.isAsking());
  protected readonly isAtWork = computed(() => this.isBusy() && this.store.isWorkingOnActive());
  protected readonly canSend = computed(() => this.draft().trim() !== '' && !this.isBusy());
  /** Says why no message can be sent in this chat at the moment. */
  protected readonly holdUp = computed(() => {
    const isHeldUp = this.isBusy() && !this.store.isWorkingOnActive() && this.waitingTexts().length === 0;
    return isHeldUp && this.draft().trim() ? 'The assistant is still at work in another chat.' : '';
  });
  protected readonly workingWords = computed(() => workingWords(this.store.status(), this.store.activeToolLabel()));
  /** The status line needs the assistant's label only until the reply shows something, which has its own. */
  protected readonly isWorkingLabelled = computed(() => {
    const last = this.messages().at(-1);
    return last?.role !== 'assistant' || !showsSomething(last);
  });

  protected readonly icons = { faPlus, faXmark, mark: smartDocumentAssistantIcon, previous: PREVIOUS_CHATS_ICON };

  constructor() {
    void inject(AssistantHistoryService).ensureLoaded();
    afterNextRender(() => this.composer().focus());
    // The latest messages are drawn first, and earlier ones bit by bit.
    effect((onCleanup) => {
      if (this.undrawn() === 0) return;
      const timer = setTimeout(() => this.undrawn.update((count) => Math.max(0, count - MESSAGES_AT_ONCE)), PAUSE);
      onCleanup(() => clearTimeout(timer));
    });
    afterRenderEffect(() => {
      this.store.activeConversation();
      this.waitingTexts();
      this.store.pendingFix();
      this.store.status();
      const { nativeElement } = this.transcript();
      nativeElement.scrollTop = nativeElement.scrollHeight;
    });
    const announcer = inject(LiveAnnouncer);
    let workedOn: string | null = null;
    afterRenderEffect(() => {
      const chat = this.store.activeConversationId();
      const isAtWork = this.isAtWork();
      if (!isAtWork && chat && chat === workedOn) void announcer.announce(lastReply(this.transcript().nativeElement));
      workedOn = isAtWork ? chat : null;
    });
  }

  /** Some buttons disappear when they are pressed; without a new focus, Tab would start at the top of the window. */
  protected onFocusOut({ target }: FocusEvent): void {
    queueMicrotask(() => {
      const isGone = target instanceof Node && !target.isConnected;
      if (isGone && document.activeElement === document.body) this.composer().focus();
    });
  }

  protected onChatChosen(id: string): void {
    if (!this.isBusy()) this.store.setActiveConversation(id);
  }

  protected onNewChat(): void {
    if (this.isBusy()) return;
    this.analytics.track(AnalyticsEventName.AssistantConversationStarted, {
      abandoned_message_count: this.messages().length,
    });
    this.store.offerFix(null);
    this.store.newConversation();
    this.composer().focus();
  }

  protected onSuggestion(suggestion: AssistantSuggestion): void {
    this.analytics.track(AnalyticsEventName.AssistantSuggestionClicked, {
      suggestion_id: suggestion.id,
      suggestion_index: SUGGESTIONS.indexOf(suggestion),
      suggestion_text: suggestion.text,
      suggestion_count: SUGGESTIONS.length,
    });
    this.startTurn(suggestion.text, 'suggestion');
  }

  protected onSent(method: SendMethod): void {
    const text = this.draft().trim();
    if (!text || !this.canSend()) return;
    this.draft.set('');
    this.composer().focus();
    // While a question is open, a typed text counts as the answer to it.
    if (this.question()) this.agent.answerQuestion({ answered: true, labels: [text] });
    else this.startTurn(text, method);
  }

  protected onStopped(): void {
    this.agent.cancel();
  }

  protected onProblemAction(action: AssistantProblemAction): void {
    if (action !== 'retry') {
      this.problemAction.emit(action);
      return;
    }
    const lastSaid = this.messages().findLast(({ role }) => role === 'user');
    const text = lastSaid?.parts.find((part) => part.type === 'text')?.text.trim();
    if (text) this.startTurn(text, 'send_button');
  }

  protected onConfirmed(labels: readonly string[]): void {
    this.agent.answerQuestion({ answered: true, labels });
  }

  protected async onReplied({ label, action }: AssistantQuestionOption): Promise<void> {
    const labels = [label];
    if (action !== 'choose-folder') {
      this.agent.answerQuestion({ answered: true, labels });
      return;
    }
    const asked = this.store.pendingQuestion();
    // A picker that fails has picked nothing.
    const path = await this.dialogs.openFolder().catch(() => null);
    // Meanwhile the person may have typed an answer, and another question may wait.
    if (path !== null && asked === this.store.pendingQuestion()) {
      this.agent.answerQuestion({ answered: true, labels, path });
    }
  }

  private startTurn(text: string, method: SendMethod): void {
    if (this.isBusy()) return;
    this.analytics.track(AnalyticsEventName.AssistantMessageSent, {
      send_method: method,
      draft_length: text.length,
      conversation_message_count: this.messages().length,
      turn_index: this.store.activeConversation()?.apiMessages.length ?? 0,
    });
    void this.agent.send(text);
  }
}

/** All that was drawn since the person last said something, with the answers to pick. */
function lastReply(transcript: HTMLElement): string {
  const drawn = [...transcript.children].filter((element) => element instanceof HTMLElement);
  const said = drawn.findLastIndex((element) => element.querySelector('.said'));
  return drawn
    .slice(said + 1)
    .map(({ innerText }) => innerText)
    .join('\n');
}
