import {
  ASSISTANT_TOOLS,
  OffscreenWorkflowApi,
  buildAssistantBlocks,
  executeAssistantTool,
  isAsyncTool,
  workflowSnapshot,
} from '@orvend/assistant-utils';
import { TOOL_CATALOG, getBlockById } from '@orvend/core-utils';
import { isKnownStep, validateForRun } from '@orvend/workflow-utils';
import { beforeAll, describe, expect, it } from 'vitest';
import { useCloud } from '../testing/use-cloud';
import { talk } from './testing/talk';
import { EVERYDAY_REQUESTS, FOLLOW_UPS, OPEN_WORKFLOW_REQUESTS } from './testing/everyday-requests';

/** What only the person can give. */
const LEFT_TO_THE_PERSON = /password|image|Type at least one page|Type a range|has no steps/i;

describe('everyday requests', () => {
  const services = useCloud();
  let session: { authorization: string };
  beforeAll(async () => {
    session = await services.signIn();
  });

  /** Sends a request as the application does, and lets the application's own tools carry out what comes back. */
  async function ask(
    text: string,
    standing: string,
    workflow = open(standing),
    earlier: object[] = [],
  ): Promise<string> {
    const messages = [...earlier, { role: 'user', content: [{ type: 'text', text }] }];
    const body = {
      messages,
      tools: ASSISTANT_TOOLS.map(({ name, description, input_schema }) => ({
        name,
        description,
        inputSchema: input_schema,
      })),
      blocks: buildAssistantBlocks(TOOL_CATALOG),
      currentWorkflow: workflowSnapshot(workflow),
      executionMode: 'hybrid',
    };
    const { calls } = await talk(services, body, session);
    const results: object[] = [];
    const others = calls.flatMap(({ id, name, input }) => {
      const isLeft = isAsyncTool(name) || name === 'explain_workflow';
      const result = isLeft ? { content: '{}', isError: false } : executeAssistantTool(name, input, workflow);
      expect(result).toMatchObject({ isError: false });
      results.push({ type: 'tool_result', toolUseId: id, content: result.content });
      if (isLeft) return [show(name, name === 'ask_question' ? {} : input)];
      return name === 'set_workflow_meta' ? [show(name, input)] : [];
    });
    const done = { role: 'assistant', content: 'Done.' };
    const turn = [
      { role: 'assistant', content: calls },
      { role: 'user', content: results },
    ];
    earlier.splice(0, earlier.length, ...messages, ...(calls.length > 0 ? turn : []), done);
    const issues = validateForRun(workflow.builder.steps(), { sourceFileNames: [] }, false);
    const isEdited = calls.length > others.length;
    if (isEdited) {
      expect(issues.filter(({ level, message }) => level === 'error' && !LEFT_TO_THE_PERSON.test(message))).toEqual([]);
    }
    return [...(isEdited ? [stepsOf(workflow)] : []), ...others].join('; ') || 'nothing';
  }

  it.each(EVERYDAY_REQUESTS)('%s → %s', async (request, expected) => {
    expect(await ask(request, '')).toBe(expected);
  });

  it.each(OPEN_WORKFLOW_REQUESTS)('with %s open: %s → %s', async (standing, request, expected) => {
    expect(await ask(request, standing)).toBe(expected);
  });

  it.each(FOLLOW_UPS)('with %s open: %s … %s → %s', async (standing, first, second, expected) => {
    const workflow = open(standing);
    const conversation: object[] = [];
    await ask(first, standing, workflow, conversation);
    expect(await ask(second, standing, workflow, conversation)).toBe(expected);
  });
});

function open(standing: string): OffscreenWorkflowApi {
  const workflow = new OffscreenWorkflowApi([], standing && 'Scans', '');
  for (const step of standing.split(', ').filter(Boolean)) addStep(workflow, step);
  return workflow;
}

function addStep(workflow: OffscreenWorkflowApi, step: string): void {
  const [blockId, ...settings] = step.split(' ');
  const parameters = Object.fromEntries(settings.map((setting) => setting.split('=')));
  expect(executeAssistantTool('add_step', { blockId, parameters }, workflow)).toMatchObject({ isError: false });
}

/** The steps with the settings that are not the catalogue's own. */
function stepsOf({ builder }: OffscreenWorkflowApi): string {
  const steps = builder.steps().filter(isKnownStep);
  return steps
    .map(({ block, parameterValues }) => {
      const usual = new Map(getBlockById(block.id)?.parameters.map(({ name, defaultValue }) => [name, defaultValue]));
      // Beside a password of their own, no rights are a setting too.
      const isSet = (name: string, value: string): boolean =>
        value !== '' || (name === 'permissions' && Boolean(parameterValues['ownerPassword']));
      const own = Object.entries(parameterValues).filter(
        ([name, value]) => isSet(name, value) && value !== usual.get(name),
      );
      return show(block.id, Object.fromEntries(own));
    })
    .join(', ');
}

function show(name: string, values: Record<string, unknown>): string {
  const all = Object.entries(values).map(([key, value]) => `${key}=${String(value)}`);
  // Whoever names no kind means what tells who somebody is.
  return [name, ...all].join(' ').replace(/piiTypes=NAME,DATE_OF_BIRTH,EMAIL\S*/, 'piiTypes=PERSONAL');
}
