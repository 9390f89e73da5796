import { ChangeDetectionStrategy, Component, computed, input, model, output } from '@angular/core';
import { questionSubmitLabel } from '@orvend/assistant-utils';
import type { AssistantQuestion, AssistantQuestionOption } from '@orvend/assistant-utils';
import { IconComponent } from '@orvend/shared-ui';
import { FaToSvgIconPipe, faFolderOutline } from '@orvend/shared-utils';

/** The possible answers to a question. The question itself is part of the message above. */
@Component({
  selector: 'orvend-question-card',
  templateUrl: './question-card.component.html',
  styleUrls: ['./chat-card.scss', './question-card.component.scss'],
  host: { role: 'group', '[attr.aria-label]': 'question().text', '[class.card]': 'question().multiple' },
  imports: [FaToSvgIconPipe, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class QuestionCardComponent {
  readonly question = input.required<AssistantQuestion>();
  /** The ids of the ticked answers. */
  readonly picked = model.required<ReadonlySet<string>>();
  /** Raised when the person presses one of several exclusive answers. */
  readonly replied = output<AssistantQuestionOption>();
  /** The labels of the ticked answers, in the order in which they were offered. */
  readonly confirmed = output<readonly string[]>();

  protected readonly submitLabel = computed(() => questionSubmitLabel(this.question(), this.picked().size));
  protected readonly folderIcon = faFolderOutline;

  protected toggle(id: string): void {
    this.picked.update((before) => {
      const picked = new Set(before);
      if (!picked.delete(id)) picked.add(id);
      return picked;
    });
  }

  protected confirm(): void {
    const picked = this.question().options.filter(({ id }) => this.picked().has(id));
    this.confirmed.emit(picked.map(({ label }) => label));
  }
}
