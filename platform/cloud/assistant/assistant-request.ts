import * as z from 'zod';
import { Problem } from '../http';

const TOOL_NAMES = [
  'start_new_workflow',
  'add_step',
  'update_step_parameters',
  'remove_step',
  'move_step',
  'set_workflow_meta',
  'get_workflow_state',
  'save_workflow',
  'run_workflow',
  'list_source_files',
  'explain_workflow',
  'get_run_log',
  'ask_question',
  'create_results_folder',
] as const;

const text = z.string();
const record = z.record(text, z.unknown());

const TextBlock = z.strictObject({ type: z.literal('text'), text });
const ToolUseBlock = z.strictObject({ type: z.literal('tool_use'), id: text, name: text, input: record });
const ToolResultBlock = z.strictObject({
  type: z.literal('tool_result'),
  toolUseId: text,
  content: text,
  isError: z.boolean().optional(),
});

const Message = z.strictObject({
  role: z.enum(['user', 'assistant']),
  content: z.union([text, z.array(z.discriminatedUnion('type', [TextBlock, ToolUseBlock, ToolResultBlock])).min(1)]),
});

const Choice = z.strictObject({ value: text, label: text });
const Parameter = z.strictObject({
  name: text,
  label: text,
  type: text,
  allowed: z.array(Choice).min(1).optional(),
  default: text.optional(),
});

const Block = z.strictObject({
  id: text,
  name: text,
  category: text,
  description: text,
  inputs: z.array(text).min(1),
  outputs: z.array(text).min(1),
  requiresCloud: z.boolean().optional(),
  placement: z.enum(['first', 'last']).optional(),
  cardinality: z.enum(['many-to-one', 'one-to-many']).optional(),
  maxOccurrences: z.int().min(1).optional(),
  guidance: text.optional(),
  params: z.array(Parameter).min(1).optional(),
});

const Step = z.strictObject({
  index: z.int().min(0),
  blockId: text,
  blockName: text,
  parameters: z.record(text, text),
  pauseForReview: z.boolean(),
  reviewMergeOrder: z.boolean(),
});

const Workflow = z.strictObject({
  name: text,
  description: text,
  steps: z.array(Step),
  validationIssues: z.array(z.strictObject({ level: z.enum(['error', 'warning']), stepIndex: z.int(), message: text })),
});

const AssistantRequest = z.strictObject({
  messages: z.array(Message).min(1),
  tools: z.array(z.strictObject({ name: z.enum(TOOL_NAMES), description: text, inputSchema: record })),
  blocks: z.array(Block),
  currentWorkflow: Workflow,
  executionMode: z.literal('hybrid'),
});

export type AssistantRequest = z.infer<typeof AssistantRequest>;
export type AssistantMessage = z.infer<typeof Message>;
export type AssistantBlock = z.infer<typeof Block>;
export type ToolUse = z.infer<typeof ToolUseBlock>;
export type ToolResult = z.infer<typeof ToolResultBlock>;
export type WorkflowSnapshot = z.infer<typeof Workflow>;

/** The request as it came, or the answer that says what is wrong with it. */
export function readAssistantRequest(body: unknown): AssistantRequest {
  const request = AssistantRequest.safeParse(body);
  if (!request.success) throw invalid(z.prettifyError(request.error));
  const open = request.data.messages.findIndex(hasOpenCall);
  if (open !== -1) throw invalid(`A tool call of message ${open} has no result in the next message.`);
  return request.data;
}

/** A workflow snapshot as the editing tools return it; undefined for anything else. */
export function readSnapshot(value: unknown): WorkflowSnapshot | undefined {
  return Workflow.safeParse(value).data;
}

/** The records in a list that came from the application, whatever else it holds. */
export function recordsIn(value: unknown): Record<string, unknown>[] {
  const isRecord = (item: unknown): item is Record<string, unknown> => record.safeParse(item).success;
  return Array.isArray(value) ? value.filter(isRecord) : [];
}

export function toolUsesOf(message: AssistantMessage | undefined): ToolUse[] {
  return typeof message?.content === 'object' ? message.content.filter((block) => block.type === 'tool_use') : [];
}

export function toolResultsOf(message: AssistantMessage | undefined): ToolResult[] {
  return typeof message?.content === 'object' ? message.content.filter((block) => block.type === 'tool_result') : [];
}

function hasOpenCall(message: AssistantMessage, index: number, messages: AssistantMessage[]): boolean {
  const answered = toolResultsOf(messages[index + 1]).map((result) => result.toolUseId);
  return toolUsesOf(message).some((call) => !answered.includes(call.id));
}

function invalid(title: string): Problem {
  return new Problem(400, { status: 400, type: 'InvalidRequestError', title });
}
