/*
 * Maps the name of a call to the function that does its work and passes that function only the
 * arguments it needs, out of the input, the workflow and the context. What the function returns
 * goes back to the caller unchanged. An unknown name and a thrown error both become a failed
 * result, so the caller has one kind of answer to handle.
 */
import { cleanErrorText } from '@orvend/core-utils';
import { askQuestion } from './ask-question-tool';
import { createResultsFolder, listSourceFiles, saveWorkflow } from './library-tools';
import { getRunLog } from './run-log-tool';
import { runWorkflow } from './run-tool';
import type { AssistantToolContext } from './tool-context';
import type { AssistantToolInput, AssistantToolResult } from './tool-result';
import { failed } from './tool-result';
import type { WorkflowStoreApi } from './workflow-store-api';

/** Carries out a call that reaches beyond the steps, and waits for its end. It never rejects. */
export async function executeAsyncAssistantTool(
  name: string,
  input: AssistantToolInput,
  workflow: WorkflowStoreApi,
  context: AssistantToolContext,
): Promise<AssistantToolResult> {
  try {
    switch (name) {
      case 'save_workflow':
        return saveWorkflow(workflow, context);
      case 'run_workflow':
        // The `await` keeps a rejection inside this `try`. With a bare `return` of the promise,
        // the `catch` below would be left before the run had failed.
        return await runWorkflow(workflow, context);
      case 'list_source_files':
        return await listSourceFiles(context);
      case 'get_run_log':
        return await getRunLog(input, workflow, context);
      case 'ask_question':
        return await askQuestion(input, context);
      case 'create_results_folder':
        return await createResultsFolder(input, context);
      default:
        return failed('Unknown tool', `Unknown async tool: ${name}`);
    }
  } catch (error) {
    return failed(name, cleanErrorText(error));
  }
}
