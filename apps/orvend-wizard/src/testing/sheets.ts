/*
 * Starts the application and puts an object on `window` that writes a described scene straight
 * into the assistant's store. The conversations are loaded first, because the steps, the running
 * turn and its reply refer to them by id; the panel opens last, when the scene is complete. Added
 * steps go into the open workflow as well as into the chat, tied together by an undo record.
 */
import type { EnvironmentInjector } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { AssistantStore } from '@orvend/assistant-data-access';
import type { AssistantConversation } from '@orvend/assistant-utils';
import { getBlockById } from '@orvend/core-utils';
import { StepUndoService, WorkflowStore } from '@orvend/workflow-data-access';
import { buildDefaultParams, stepSummary } from '@orvend/workflow-utils';
import { config } from 'zod';
import { AppComponent } from '../app/app.component';
import { appConfig } from '../app/app.config';
import type { AssistantScene, AssistantStage } from './assistant-scene';

function openStage(injector: EnvironmentInjector): AssistantStage {
  const assistant = injector.get(AssistantStore);
  const workflow = injector.get(WorkflowStore);

  // The steps are read before and after the additions, because the undo record is made from both
  // states. Ids without a block are left out, so they appear neither in the workflow nor in the
  // message.
  const addSteps = (chatId: string, blockIds: readonly string[]) => {
    const before = workflow.builder.steps();
    const added = blockIds.flatMap((id) => {
      const block = getBlockById(id);
      return block ? [{ id, block, parameterValues: buildDefaultParams(block) }] : [];
    });
    for (const step of added) workflow.addStep(step);
    const change = injector.get(StepUndoService).record('', before, workflow.builder.steps());
    const steps = added.map((step) => ({ name: step.block.name, detail: stepSummary(step) }));
    assistant.appendStepsPart(chatId, { type: 'steps', steps, undoId: change?.id ?? '' });
  };

  return {
    show: ({ messages = [], addedBlocks, otherChats = [], fix, turn }: AssistantScene) => {
      const chat = (id: string, title: string, said = messages): AssistantConversation => ({
        id,
        title,
        workflowId: assistant.activeWorkflowId() ?? '',
        createdAt: '',
        updatedAt: '',
        messages: said,
        apiMessages: [],
      });
      const shown = 'shown';
      // Decides which chat receives the turn: the one on screen, or one that belongs to another
      // workflow.
      const working = turn?.isElsewhere ? 'elsewhere' : 'shown';
      const others = otherChats.map((text) => chat(text, text, [{ id: '', role: 'user', parts: [], createdAt: '' }]));
      // The chat `elsewhere` is loaded even if no turn uses it; its workflow `-` keeps it apart
      // from the chats of the active workflow.
      assistant.loadConversations([chat(shown, 'New chat'), ...others, { ...chat('elsewhere', ''), workflowId: '-' }]);
      assistant.setActiveConversation(shown);
      if (addedBlocks) addSteps(shown, addedBlocks);
      if (turn) assistant.beginAssistantMessage(working);
      // The pieces extend the message begun just before, one call for each, as in a streamed
      // reply.
      for (const piece of turn?.reply ?? []) assistant.appendStreamText(working, piece);
      if (turn?.tool) assistant.setRunningTool(turn.tool);
      if (turn?.question) assistant.askQuestion(turn.question);
      if (fix) assistant.offerFix(fix);
      assistant.open();
    },
    write: (piece) => assistant.appendStreamText('shown', piece),
  };
}

config({ jitless: true });
bootstrapApplication(AppComponent, appConfig).then(
  ({ injector }) => Object.assign(window, { orvendAssistant: openStage(injector) }),
  (error: unknown) => console.error(error),
);
