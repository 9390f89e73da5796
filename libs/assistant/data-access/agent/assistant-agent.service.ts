import { Injectable, computed, effect, inject, untracked } from '@angular/core';
import type { AssistantProblemKind, AssistantQuestionAnswer } from '@orvend/assistant-utils';
import { ASSISTANT_TOOLS, buildAssistantBlocks, problemKindFromErrorType } from '@orvend/assistant-utils';
import type { LlmMessage, LlmStreamEventPayload, LlmStreamResult } from '@orvend/bridge-data-access';
import { LlmBridgeService } from '@orvend/bridge-data-access';
import { TOOL_CATALOG } from '@orvend/core-utils';
import { AssistantHistoryService } from '../assistant-history.service';
import { AssistantStore } from '../assistant-store';
import { AssistantQuestions } from './assistant-questions';
import { historyFor, toolUsesOf, withoutDanglingToolUse } from './replay-history';
import { readReply } from './service-reply';
import { Turn } from './turn';
import { TurnReports } from './turn-reports';
import { TurnTools } from './turn-tools';

/** The most requests that one turn makes. */
export const MAX_ITERATIONS = 25;

interface TurnProblem {
  readonly text: string;
  readonly kind: AssistantProblemKind;
}

const REQUEST_FAILED = 'The assistant request failed.';
const DECLINED: TurnProblem = { text: 'The assistant declined this request.', kind: 'declined' };

/**
 * Carries out what a person asks the assistant for: asks the service, does what its tools ask for, and answers it, until
 * it is done. One turn at a time in the whole application; the store's status is the lock.
 */
@Injectable({ providedIn: 'root' })
export class AssistantAgentService {
  private readonly store = inject(AssistantStore);
  private readonly history = inject(AssistantHistoryService);
  private readonly llm = inject(LlmBridgeService);
  private readonly tools = inject(TurnTools);
  private readonly questions = inject(AssistantQuestions);
  private readonly reports = inject(TurnReports);

  private readonly blocks = buildAssistantBlocks(TOOL_CATALOG);
  /** The last one, once it has ended. */
  private turn: Turn | undefined;

  /** While a question waits for the person, in the conversation in which the assistant is at work. */
  readonly isAwaitingAnswer = computed(() => this.store.pendingQuestion() !== null);

  private readonly isOrphaned = computed(() => {
    const workingId = this.store.workingConversationId();
    return workingId !== null && !this.store.conversations().some(({ id }) => id === workingId);
  });

  constructor() {
    // Nobody could answer a question, or read the reply, in a conversation that was deleted with its workflow.
    effect(() => {
      if (this.isOrphaned()) untracked(() => this.cancel());
    });
  }

  /**
   * Into the chat on screen, and about the run on screen, unless told otherwise. Ends with the turn and never fails. While
   * another runs, it does nothing.
   */
  async send(text: string, chat = this.store.activeConversation(), run = this.store.runContext()): Promise<void> {
    if (this.store.isWorking()) return;
    const conversation = chat ?? this.store.newConversation();
    const { id } = conversation;
    const messages = historyFor(conversation, text);
    const turn = new Turn(id, run);
    this.turn = turn;
    this.store.appendUserMessage(id, text);
    this.store.beginAssistantMessage(id);

    let problem: TurnProblem | undefined;
    try {
      problem = await this.converse(turn, messages);
      this.tools.recordTurnSteps(turn);
    } catch {
      // Whatever it was, the next message must find the assistant free.
      problem = { text: REQUEST_FAILED, kind: 'generic' };
    }
    this.store.setApiMessages(id, withoutDanglingToolUse(messages));
    this.store.completeAssistantMessage(id, problem?.text, problem?.kind);
    this.history.save(this.store.conversations()).catch(() => {
      // The next turn writes the whole list again.
    });
  }

  /** Does nothing when no question waits, or when its conversation isn't the one on screen. */
  answerQuestion(answer: AssistantQuestionAnswer): void {
    if (this.turn && this.store.isWorkingOnActive()) this.questions.answer(this.turn.conversationId, answer);
  }

  /** Stop; harmless at any time. A run that the assistant has started goes on, and the turn ends after it. */
  cancel(): void {
    const { turn } = this;
    if (!turn || turn.isStopped() || !this.store.isWorking()) return;
    turn.stop();
    this.questions.withdraw();
    if (turn.requestId) {
      this.llm.cancel(turn.requestId).catch(() => {
        // Nobody waits for the answer any more.
      });
    }
    this.reports.trackStop(turn);
  }

  /** Goes on with the history as long as the service calls tools. Answers what went wrong, if the person has to know. */
  private async converse(turn: Turn, messages: LlmMessage[]): Promise<TurnProblem | undefined> {
    let stopReason: string | null = null;
    let goesOn = true;
    while (goesOn && turn.requestCount < MAX_ITERATIONS) {
      turn.requestCount++;
      const answer = await this.streamOnce(turn, messages);
      if (turn.isStopped()) return undefined;
      const content = readReply(answer);
      if (!content) {
        return { text: answer?.error?.message || REQUEST_FAILED, kind: problemKindFromErrorType(answer?.error?.type) };
      }
      const reply: LlmMessage = { role: 'assistant', content };
      messages.push(reply);
      if (content.length > 0) turn.hadOutput = true;
      stopReason = answer?.stopReason ?? null;
      const calls = toolUsesOf(reply);
      goesOn = calls.length > 0 && stopReason === 'tool_use';
      if (goesOn) {
        messages.push(await this.tools.runTools(turn, calls));
        // The next reply speaks of what the tools have answered, and is drawn by it.
        this.store.setApiMessages(turn.conversationId, [...messages]);
      }
      if (turn.isStopped()) return undefined;
    }
    this.reports.trackTurnEnd(turn, stopReason, goesOn);
    return stopReason === 'refusal' ? DECLINED : undefined;
  }

  /** Nothing when the main process has refused the request, or failed, or the person didn't wait for its answer. */
  private async streamOnce(turn: Turn, messages: readonly LlmMessage[]): Promise<LlmStreamResult | undefined> {
    const requestId = crypto.randomUUID();
    turn.requestId = requestId;
    try {
      const request = {
        requestId,
        tools: ASSISTANT_TOOLS,
        blocks: this.blocks,
        currentWorkflow: this.tools.workflowContextFor(turn),
        executionMode: 'hybrid' as const,
        messages: [...messages],
      };
      // A sign-in that is being renewed, for one, can take a minute to notice that the request was cancelled.
      return await Promise.race([this.llm.stream(request, (event) => this.takeNotice(turn, event)), turn.whenStopped]);
    } catch {
      return undefined;
    } finally {
      turn.requestId = undefined;
    }
  }

  private takeNotice(turn: Turn, event: LlmStreamEventPayload): void {
    if (turn.isStopped()) return;
    if (event.type === 'text_delta') {
      turn.hadOutput = true;
      this.store.appendStreamText(turn.conversationId, event.text);
    } else if (event.blockType === 'tool_use' && event.toolName) {
      this.store.setRunningTool(event.toolName);
    }
  }
}
