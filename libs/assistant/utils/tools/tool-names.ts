/** These tools only make sense together with an Import data step. */
export const DATA_TOOLS: ReadonlySet<string> = new Set(['configure_data_source', 'set_output_naming']);

export const REVIEW_TOOL = 'set_pause_for_review';

const ASYNC_TOOLS: ReadonlySet<string> = new Set([
  'save_workflow',
  'run_workflow',
  'list_source_files',
  'get_run_log',
  'ask_question',
  'create_results_folder',
]);

/** Whether a tool reaches beyond the workflow's steps, and is waited for. */
export function isAsyncTool(name: string): boolean {
  return ASYNC_TOOLS.has(name);
}

/** Tools that change a workflow. Saving and running aren't among them. */
export const WORKFLOW_EDITING_TOOLS: ReadonlySet<string> = new Set([
  'start_new_workflow',
  'add_step',
  'update_step_parameters',
  'remove_step',
  'move_step',
  REVIEW_TOOL,
  'set_workflow_meta',
  ...DATA_TOOLS,
]);

/** Whether a successful call has an effect that the chat shows to the person. Saving isn't shown. */
export function changesWorkflow(name: string): boolean {
  return WORKFLOW_EDITING_TOOLS.has(name) || name === 'run_workflow' || name === 'create_results_folder';
}
