import { Injectable, inject } from '@angular/core';
import type { AssistantToolResult } from '@orvend/assistant-utils';
import {
  WORKFLOW_EDITING_TOOLS,
  describeAddedStep,
  describeChangedValues,
  emptyWorkflowSnapshot,
  executeAssistantTool,
  executeAsyncAssistantTool,
  haveSamePlaces,
  isAsyncTool,
  namesPlace,
  workflowSnapshot,
} from '@orvend/assistant-utils';
import type { WorkflowSnapshot } from '@orvend/assistant-utils';
import type { LlmMessage, LlmToolResultBlock, LlmToolUseBlock } from '@orvend/bridge-data-access';
import { StepUndoService, WorkflowStore } from '@orvend/workflow-data-access';
import { AssistantStore } from '../assistant-store';
import { AssistantWorkflows } from './assistant-workflows';
import { STOPPED, ToolContexts } from './tool-contexts';
import { CanvasChanges } from './turn';
import type { Turn } from './turn';
import { TurnReports } from './turn-reports';

const START_NEW = 'start_new_workflow';
/** Tools that aren't started after Stop, since they would continue without the person. */
const NOT_AFTER_STOP: ReadonlySet<string> = new Set(['run_workflow', 'ask_question']);

const GONE = 'The user has deleted this conversation and its workflow.';
const UNREAD = 'The user has to open this workflow in the builder before you can work with it.';
const CHANGED = 'The user has changed the steps meanwhile. Call again with their places in the current workflow.';
const RUNNING = 'This workflow is running. It can be changed when the run has ended.';

/** What became of a call, with the values that it has changed. */
interface ShownResult extends AssistantToolResult {
  readonly detail?: string;
}

/** Carries out the service's tool calls on the workflow that the conversation is about, wherever the person is. */
@Injectable({ providedIn: 'root' })
export class TurnTools {
  private readonly store = inject(AssistantStore);
  private readonly workflows = inject(AssistantWorkflows);
  private readonly contexts = inject(ToolContexts);
  private readonly reports = inject(TurnReports);
  private readonly builder = inject(WorkflowStore);
  private readonly lastChange = inject(StepUndoService);

  /** The workflow as the service is told about it with every request. */
  workflowContextFor(turn: Turn): WorkflowSnapshot {
    const id = this.workflowOf(turn);
    if (!id) return emptyWorkflowSnapshot();
    const copy = this.workflows.copyOf(id);
    turn.toldSteps = copy.builder.steps();
    return workflowSnapshot(copy);
  }

  /** Runs the calls one after the other. Each gets a result, even if it fails, since the service requires one. */
  async runTools(turn: Turn, calls: readonly LlmToolUseBlock[]): Promise<LlmMessage> {
    const content: LlmToolResultBlock[] = [];
    for (const call of calls) {
      const startedAt = Date.now();
      const isAsync = isAsyncTool(call.name);
      const refusal = this.refusalOf(turn, call.name);
      const { detail, ...result } = refusal
        ? refused(call.name, refusal)
        : isAsync
          ? await this.runAsync(turn, call)
          : this.edit(turn, call);
      turn.toolCallCount++;
      this.reports.trackToolCall(call.name, !result.isError, isAsync, startedAt);
      const { label, isError } = result;
      const part = { type: 'tool', name: call.name, label, ok: !isError } as const;
      this.store.appendToolPart(turn.conversationId, { ...part, ...(detail && { detail }) });
      content.push({
        type: 'tool_result',
        tool_use_id: call.id,
        content: result.content,
        ...(isError && { is_error: true }),
      });
    }
    this.store.setRunningTool(null);
    return { role: 'user', content };
  }

  /** The card for what the turn has added to the canvas, as long as the canvas still shows that workflow. */
  recordTurnSteps({ conversationId, canvasChanges }: Turn): void {
    const id = this.workflowIdOf(conversationId);
    if (!id || !this.workflows.isOnCanvas(id)) return;
    const steps = this.builder.builder.steps();
    const added = canvasChanges.addedAmong(steps);
    const [first] = added;
    if (!first) return;
    const label = `Added ${added.length === 1 ? first.block.name : `${added.length} steps`}`;
    const before = canvasChanges.beforeThem(steps);
    const undoId = (before && this.lastChange.record(label, before, steps)?.id) ?? '';
    this.store.appendStepsPart(conversationId, { type: 'steps', steps: added.map(describeAddedStep), undoId });
  }

  /** Why a call isn't carried out, in words for the service. */
  private refusalOf(turn: Turn, tool: string): string | undefined {
    if (!this.store.conversations().some(({ id }) => id === turn.conversationId)) return GONE;
    if (turn.isStopped() && NOT_AFTER_STOP.has(tool)) return STOPPED;
    const id = this.workflowOf(turn);
    if (!id || tool === START_NEW) return undefined;
    if (this.workflows.isUnread(id)) return UNREAD;
    return WORKFLOW_EDITING_TOOLS.has(tool) && this.workflows.isRunning(id) ? RUNNING : undefined;
  }

  /** The tool gets a copy of the current steps, so that later changes by the person don't affect it. */
  private runAsync(turn: Turn, { name, input }: LlmToolUseBlock): Promise<ShownResult> {
    const id = this.workflowOf(turn);
    const copy = id ? this.workflows.copyOf(id) : this.workflows.emptyCopy();
    return executeAsyncAssistantTool(name, input, copy, this.contexts.buildToolContext(turn, id));
  }

  /** The tool works on a copy: a workflow is changed, or a new one begun, only when it has succeeded. */
  private edit(turn: Turn, { name, input }: LlmToolUseBlock): ShownResult {
    const id = this.workflowOf(turn);
    const isNew = !id || name === START_NEW;
    const copy = isNew ? this.workflows.emptyCopy() : this.workflows.copyOf(id);
    const stateOf = () => ({ name: copy.builder.name(), steps: copy.builder.steps() });
    const old = stateOf();
    const before = old.steps;
    const isAsTold = isNew || haveSamePlaces(turn.toldSteps, before);
    if (!isAsTold && namesPlace(input)) return refused(name, CHANGED);
    const result = executeAssistantTool(name, input, copy);
    const after = copy.builder.steps();
    if (isAsTold) turn.toldSteps = after;
    if (result.isError || !WORKFLOW_EDITING_TOOLS.has(name)) return result;
    const changedId = isNew ? this.workflows.create(copy, id) : id;
    if (isNew) this.fileUnder(turn, changedId);
    else this.workflows.write(id, copy, before);
    if (this.workflows.isOnCanvas(changedId) && after !== before) turn.canvasChanges.note(before, after);
    if (isNew || after !== before) {
      this.reports.attempt('Listing the assistant workflow threw', () => this.workflows.show(changedId));
    }
    this.reports.attempt('Builder analytics threw', () => this.reports.trackBuilderMutations(changedId, before, after));
    return isNew ? result : { ...result, detail: describeChangedValues(old, stateOf()) };
  }

  private fileUnder(turn: Turn, workflowId: string): void {
    turn.canvasChanges = new CanvasChanges();
    if (this.workflows.isOnCanvas(workflowId)) {
      this.store.moveConversationToWorkflow(turn.conversationId, workflowId);
    } else {
      this.store.fileConversation(turn.conversationId, workflowId);
    }
  }

  /** The id of the chat's workflow; "" if it has none yet. */
  private workflowOf({ conversationId }: Turn): string {
    const id = this.workflowIdOf(conversationId);
    return this.workflows.exists(id) ? id : '';
  }

  private workflowIdOf(conversationId: string): string {
    return this.store.conversations().find(({ id }) => id === conversationId)?.workflowId ?? '';
  }
}

function refused(tool: string, error: string): ShownResult {
  return { content: JSON.stringify({ error }), isError: true, label: tool };
}
