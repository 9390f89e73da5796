/*
 * Declares the tools that the service's model can call, each as a name, a description and a JSON
 * Schema for its input. The small builders at the top make the schemas, and `tool` wraps a tool's
 * properties in a closed object. Descriptions mention other tools by name, and tool-names.ts sorts
 * the same names into sets, so a renamed tool has to be changed in all these places. The schemas
 * only tell the model what to send: the input of a call still counts as unchecked when it arrives.
 */
import type { LlmToolDefinition } from '@orvend/bridge-contract';

// The service's model is instructed by the texts of this file: every character of them counts.

type Schema = Readonly<Record<string, unknown>>;

/**
 * Spreading `undefined` adds no member, so `text()` gives just `{ type: 'string' }`, without a
 * `description` key. `integer` and `flag` work the same way.
 */
const text = (description?: string): Schema => ({ type: 'string', ...(description && { description }) });
/**
 * Agrees with `integerInput`, which takes 2 but treats 2.5 and "2" as missing. The schema sets no
 * range: that an index counts from zero, or that `maxEvents` ends at 200, stands only in the
 * descriptions, so a negative or too large number still fits the schema.
 */
const integer = (description?: string): Schema => ({ type: 'integer', ...(description && { description }) });
/**
 * No flag below is in a `required` list, so the model may leave any of them out, and code that
 * reads one has to expect `undefined` besides true and false.
 */
const flag = (description?: string): Schema => ({ type: 'boolean', ...(description && { description }) });
/**
 * An open map from name to text, for members that can't be listed here because they depend on the
 * block of the step. The description is mandatory, as nothing else in this schema tells the model
 * what the keys are. Values have to be strings: a setting of 150 is sent as "150".
 */
const texts = (description: string): Schema => ({
  type: 'object',
  description,
  additionalProperties: { type: 'string' },
});

/**
 * A closed object: members that aren't listed in `properties` don't fit the schema. It serves for
 * whole tool inputs and for the single answers inside `ask_question`. The names in `required` are
 * plain strings that the compiler doesn't compare with `properties`; a misspelled one would demand
 * a member that the closed object forbids, and then no input could fit. When nothing is required,
 * the key is left out instead of being sent as an empty list.
 */
const record = (properties: Readonly<Record<string, Schema>>, required: readonly string[] = []): Schema => ({
  type: 'object',
  properties,
  ...(required.length > 0 && { required }),
  additionalProperties: false,
});

/**
 * Called with a name and a description alone, as for `save_workflow`, it declares a tool whose
 * input is an empty closed object. A missing `required` is passed on as `undefined`, which makes
 * `record` use its own default, the empty list.
 */
const tool = (
  name: string,
  description: string,
  properties: Readonly<Record<string, Schema>> = {},
  required?: readonly string[],
): LlmToolDefinition => ({ name, description, input_schema: record(properties, required) });

/**
 * Shared by both forms of `set_pause_for_review`, so a change here reaches both; the full form
 * adds `reviewMergeOrder`. The two have the same name, so one list of tools should contain only
 * one of them. The full form also begins with the description of `PAUSE_ONLY`, which therefore has
 * to be declared before the array.
 */
const PAUSE_INPUTS = { stepIndex: integer(), pause: flag() };

/** In place of the full `set_pause_for_review` where nobody can review the order of a merge. */
export const PAUSE_ONLY = tool(
  'set_pause_for_review',
  'Enable or disable review pauses on a step. Use `pause` to review output after a step completes.',
  PAUSE_INPUTS,
  ['stepIndex'],
);

/** Every tool that there is, in the order in which the service is told about them. */
export const ALL_ASSISTANT_TOOLS: readonly LlmToolDefinition[] = [
  tool(
    'start_new_workflow',
    'Clear the canvas and start a fresh workflow with a name and description. Call this first when the user asks to build a new workflow. Do NOT call it when the user asks to modify the workflow already on the canvas.',
    {
      name: text('Short workflow name, e.g. "Compress and merge invoices"'),
      description: text('One-sentence description of what the workflow does'),
    },
    ['name'],
  ),
  tool(
    'add_step',
    'Add a block from the catalog as a step. Steps run in order, top to bottom. Omit "index" to append at the end. Parameters not provided keep their defaults.',
    {
      blockId: text('Block id from the catalog, e.g. "optimize-pdf"'),
      parameters: texts('Parameter values by parameter name. All values are strings.'),
      index: integer('Zero-based position to insert at (omit to append)'),
    },
    ['blockId'],
  ),
  tool(
    'update_step_parameters',
    'Change one or more parameter values on an existing step.',
    {
      stepIndex: integer('Zero-based index of the step to change'),
      parameters: texts('Parameter values to set, by parameter name. All values are strings.'),
    },
    ['stepIndex', 'parameters'],
  ),
  tool(
    'remove_step',
    'Remove a step from the workflow.',
    { stepIndex: integer('Zero-based index of the step to remove') },
    ['stepIndex'],
  ),
  tool('move_step', 'Move a step to a different position.', { fromIndex: integer(), toIndex: integer() }, [
    'fromIndex',
    'toIndex',
  ]),
  tool(
    'set_pause_for_review',
    `${PAUSE_ONLY.description} Use \`reviewMergeOrder\` (merge steps only) to review and reorder files before merging.`,
    { ...PAUSE_INPUTS, reviewMergeOrder: flag() },
    ['stepIndex'],
  ),
  tool('set_workflow_meta', 'Rename the workflow or update its description without touching the steps.', {
    name: text(),
    description: text(),
  }),
  tool(
    'get_workflow_state',
    'Read the current workflow: name, steps with their parameter values, and validation issues.',
  ),
  tool(
    'configure_data_source',
    'Set up data-driven document generation by configuring an Import data step. If no Import data step exists, one is inserted at position 0 automatically. One output is produced per CSV/JSON row (e.g. personalised letters). Column headers become {{variables}} usable in downstream step parameters.',
    { dataSourcePath: text('Path to the CSV or JSON data file') },
    ['dataSourcePath'],
  ),
  tool(
    'set_output_naming',
    'Set the output naming template on the Import data step. Use {{ColumnName}} tokens to produce personalised output file names. Use / to create subfolders, e.g. "{{Name}}/{{Name}}" creates a subfolder per row. Fails if no Import data step exists — call configure_data_source first.',
    { namingTemplate: text('Template with {{variable}} tokens, e.g. "{{Name}}/{{Name}}"') },
    ['namingTemplate'],
  ),
  tool(
    'save_workflow',
    "Save the current workflow to the app's saved workflows list. The workflow must have at least one step. Call this after building or modifying a workflow.",
  ),
  tool(
    'run_workflow',
    'Run the current workflow against the configured source files. Requires a source folder (with files), destination folder, and an active API connection profile. Blocks until the run completes, then returns a summary with succeeded/failed file counts. The user can cancel the run from the UI while it is in progress.',
  ),
  tool(
    'list_source_files',
    'List the files in the configured source folder. Returns file names and count. Use this to understand what files the user wants to process before suggesting a workflow.',
  ),
  tool(
    'explain_workflow',
    'Generate a structured summary of the current workflow suitable for explaining to the user or sharing with colleagues. Returns the workflow name, a step-by-step description, and any validation issues.',
  ),
  tool(
    'get_run_log',
    "Read the most recent run log for the current workflow. Returns the last run events including errors, step timings, and file results. Use this to diagnose failures or explain what happened during the last run. When the user asked about a run from History, this reads that run's own saved log instead.",
    { maxEvents: integer('Maximum number of events to return (default 50, max 200)') },
  ),
  tool(
    'ask_question',
    'Ask the user ONE question with pickable answers instead of guessing, when a request is too vague to build from (e.g. "clean up my scans"). The app shows the answers as checkboxes when several can be picked and as buttons when only one can, and returns what was picked. Nothing is added to the workflow until the answer comes back, so ask before calling add_step rather than after. Ask at most one question per turn, and only when the answer changes which steps you would add.',
    {
      question: text('One short question, e.g. "What should \\"clean up\\" include? Pick any."'),
      multiple: flag('True to let the user pick several answers. Omit for a single choice.'),
      options: {
        type: 'array',
        description: 'Two to six answers, in the order to show them.',
        items: record(
          {
            label: text('The answer in the user\'s words, e.g. "Make text searchable"'),
            detail: text(
              'The step or steps it would add, named exactly as the block catalog names them, e.g. "OCR". Shown under the answer.',
            ),
            selected: flag('Tick this answer by default.'),
            action: {
              type: 'string',
              enum: ['choose-folder'],
              description: 'Picking this opens the system folder picker and answers with the folder the user chose.',
            },
          },
          ['label'],
        ),
      },
      submitLabel: text('Label for the confirm button. Defaults to "Add N steps" for the ticked answers.'),
    },
    ['question', 'options'],
  ),
  tool(
    'create_results_folder',
    'Create a new folder for the results inside the documents folder, and save the workflow\'s results there. Use it when the user asks for the results to go somewhere new rather than into the folder the documents come from — the app suggests a "Processed" folder inside the documents folder. Requires a documents folder.',
    { name: text('Folder name, one level only. Defaults to "Processed".') },
  ),
];
