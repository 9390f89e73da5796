import { Injectable, inject } from '@angular/core';
import type { AssistantQuestion, AssistantQuestionAnswer } from '@orvend/assistant-utils';
import { AssistantStore } from '../assistant-store';

const NOT_ANSWERED: AssistantQuestionAnswer = { answered: false, labels: [] };

/** Holds the question that the running turn is waiting for. */
@Injectable({ providedIn: 'root' })
export class AssistantQuestions {
  private readonly store = inject(AssistantStore);
  private settle: ((answer: AssistantQuestionAnswer) => void) | undefined;

  ask(question: AssistantQuestion): Promise<AssistantQuestionAnswer> {
    this.store.askQuestion(question);
    return new Promise((resolve) => (this.settle = resolve));
  }

  /** Adds the answer to the chat as the person's message, and begins a new reply below it. */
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
