/*
 * Saves the workflow, lists the source files and creates a folder for the results, all through
 * functions of the context. Each tool first checks what it depends on, either steps or a source
 * folder, and answers with a sentence that tells the assistant what has to happen first.
 */
import { folderName, getFileName, UNTITLED_WORKFLOW } from '@orvend/core-utils';
import type { AssistantToolContext } from './tool-context';
import { textInput } from './tool-input';
import type { AssistantToolInput, AssistantToolResult } from './tool-result';
import { failed, succeeded } from './tool-result';
import type { WorkflowStoreApi } from './workflow-store-api';

const DEFAULT_RESULTS_FOLDER = 'Processed';
const MAX_LISTED_FILES = 100;

export function saveWorkflow({ builder }: WorkflowStoreApi, context: AssistantToolContext): AssistantToolResult {
  const steps = builder.steps();
  if (steps.length === 0) {
    return failed('Save workflow', 'Cannot save an empty workflow. Add at least one step first.');
  }
  // An empty name counts as missing, and the answer reports the name that was really used.
  const name = builder.name() || UNTITLED_WORKFLOW;
  context.saveWorkflow(steps, name, builder.description());
  return succeeded(`Saved: ${name}`, { saved: true, name, stepCount: steps.length });
}

export async function listSourceFiles(context: AssistantToolContext): Promise<AssistantToolResult> {
  const sourceFolder = context.sourceFolder();
  if (!sourceFolder) {
    return failed('List source files', 'No source folder configured. The user needs to select a source folder first.');
  }
  const paths = await context.listSourceFiles();
  const fileCount = paths.length;
  // The count covers all files, but the list stops at the limit: 250 files give `fileCount` 250,
  // 100 names and `truncated` true.
  return succeeded(`${fileCount} file(s) in source folder`, {
    sourceFolder,
    fileCount,
    files: paths.slice(0, MAX_LISTED_FILES).map(getFileName),
    truncated: fileCount > MAX_LISTED_FILES,
  });
}

export async function createResultsFolder(
  input: AssistantToolInput,
  context: AssistantToolContext,
): Promise<AssistantToolResult> {
  // A missing name and one of spaces both lead to the default folder.
  const name = textInput(input, 'name')?.trim() || DEFAULT_RESULTS_FOLDER;
  if (!context.sourceFolder()) {
    return failed(
      'Create results folder',
      'There is no documents folder yet, so there is nowhere to create the folder inside. Ask the user to choose the documents folder first.',
    );
  }
  const made = await context.createResultsFolder(name);
  // The context reports a refusal as a value, so it has to be looked for here; no `catch` would
  // see it.
  if ('error' in made) return failed('Create results folder', made.error);
  const destFolder = made.path;
  return succeeded(`Results now save to "${folderName(destFolder)}"`, { created: true, destFolder });
}
