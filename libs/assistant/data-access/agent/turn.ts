import type { AssistantRunContext } from '@orvend/assistant-utils';
import type { OpenedStep } from '@orvend/workflow-utils';
import { isKnownStep } from '@orvend/workflow-utils';

/** What is known of the turn that is running. */
export class Turn {
  readonly startedAt = Date.now();
  /** The id of the pending request. */
  requestId: string | undefined;
  requestCount = 0;
  toolCallCount = 0;
  /** Whether the service has answered with a text or a tool call. */
  hadOutput = false;
  canvasChanges = new CanvasChanges();
  /** The workflow's steps as the service knows them, which names them by their places. */
  toldSteps: readonly OpenedStep[] = [];
  /** The workflows, with their folders and steps, whose runs have made results since the person last said something. */
  readonly hasRun = new Set<string>();

  private readonly stopping = new AbortController();
  readonly whenStopped = new Promise<undefined>((resolve) =>
    this.stopping.signal.addEventListener('abort', () => resolve(undefined)),
  );

  constructor(
    /** Everything that the turn writes goes there, whichever conversation is on screen. */
    readonly conversationId: string,
    /** The run in History that the person asks about. */
    readonly runContext: AssistantRunContext | null,
  ) {}

  /** The person has pressed Stop, or deleted the conversation. */
  isStopped(): boolean {
    return this.stopping.signal.aborted;
  }

  stop(): void {
    this.stopping.abort();
  }
}

/** What a turn has done to the steps on the canvas. */
export class CanvasChanges {
  private readonly addedIds = new Set<string>();
  private first: readonly OpenedStep[] | undefined;
  private last: readonly OpenedStep[] | undefined;
  private isWhole = true;

  note(before: readonly OpenedStep[], after: readonly OpenedStep[]): void {
    this.first ??= before;
    // The steps were changed by the person in between, and an undo would revert that as well.
    if (this.last && this.last !== before) this.isWhole = false;
    this.last = after;
    const known = new Set(before.map(({ id }) => id));
    after.filter(({ id }) => !known.has(id)).forEach(({ id }) => this.addedIds.add(id));
  }

  /** The steps that the turn has added, in the workflow's order. */
  addedAmong(steps: readonly OpenedStep[]) {
    return steps.filter(isKnownStep).filter(({ id }) => this.addedIds.has(id));
  }

  /** The steps before the turn, for an undo; undefined if the undo would also revert changes by the person. */
  beforeThem(steps: readonly OpenedStep[]): readonly OpenedStep[] | undefined {
    return this.isWhole && this.last === steps ? this.first : undefined;
  }
}
