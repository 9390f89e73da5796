import { Injectable, inject } from '@angular/core';
import type { AssistantQuestion, AssistantQuestionAnswer } from '@orvend/assistant-utils';
import { AssistantStore } from '../assistant-store';

const NOT_ANSWERED: AssistantQuestionAnswer = { answered: false, labels: [] };

/** The question that the running turn waits with; there is one at most. */
@Injectable({ providedIn: 'root' })
export class AssistantQuestions {
  private readonly store = inject(AssistantStore);
  private settle: ((answer: AssistantQuestionAnswer) => void) | undefined;

  ask(question: AssistantQuestion): Promise<AssistantQuestionAnswer> {
    this.store.askQuestion(question);
    return new Promise((resolve) => (this.settle = resolve));
  }

  /** What was chosen becomes the person's own message, and the reply goes below it. */
  answer(conversationId: string, answer: AssistantQuestionAnswer): void {
    if (!this.settle) return;
    if (answer.answered) {
      this.store.appendUserMessage(conversationId, answer.labels.join(', '));
      this.store.beginAssistantMessage(conversationId);
    }
    this.end(answer);
  }

  withdraw(): void {
    this.end(NOT_ANSWERED);
  }

  private end(answer: AssistantQuestionAnswer): void {
    this.store.clearQuestion();
    this.settle?.(answer);
    this.settle = undefined;
  }
}
