/*
 * Chooses the progress line for a waiting person from the running tool or, without one, from the
 * assistant's status.
 */
import type { AssistantStatus } from '@orvend/assistant-data-access';

/**
 * Keys have to match the tool names exactly. A tool without an entry still works but gets the
 * general wording.
 */
const TOOL_WORDS: ReadonlyMap<string, string> = new Map([
  ['start_new_workflow', 'Starting a new workflow...'],
  ['add_step', 'Adding a step...'],
  ['update_step_parameters', 'Updating parameters...'],
  ['remove_step', 'Removing a step...'],
  ['move_step', 'Reordering steps...'],
  ['set_workflow_meta', 'Updating workflow details...'],
  ['get_workflow_state', 'Reading the workflow...'],
  ['save_workflow', 'Saving the workflow...'],
  ['run_workflow', 'Running the workflow...'],
  ['list_source_files', 'Checking source files...'],
  ['explain_workflow', 'Explaining the workflow...'],
  ['get_run_log', 'Reading the run log...'],
  ['ask_question', 'Asking...'],
  ['create_results_folder', 'Creating the results folder...'],
]);

/** What the assistant is doing, for the person who waits. */
export function workingWords(status: AssistantStatus, toolName: string | null): string {
  // A running tool takes precedence over the status: "add_step" gives "Adding a step..." even
  // while streaming. Any name missing from the map gives "Working...".
  if (toolName !== null) return TOOL_WORDS.get(toolName) ?? 'Working...';
  return status === 'streaming' ? 'Writing...' : 'Thinking...';
}
