import {
  ASSISTANT_TOOLS,
  OffscreenWorkflowApi,
  buildAssistantBlocks,
  executeAssistantTool,
  executeAsyncAssistantTool,
  isAsyncTool,
  workflowSnapshot,
} from '@orvend/assistant-utils';
import type { AssistantToolContext } from '@orvend/assistant-utils';
import { RunEventType, TOOL_CATALOG, findPasswords, getBlockById } from '@orvend/core-utils';
import type { RunEvent } from '@orvend/core-utils';
import { isKnownStep, validateForRun } from '@orvend/workflow-utils';
import { thinkOf } from '../answer';
import { readAssistantRequest, recordsIn, toolUsesOf } from '../assistant-request';
import { prepare } from '../meaning/reader';

/** What a person has in front of them while they write to the assistant. */
export interface Scene {
  /** The steps that stand: "rotate-pdf amount=180, merge-pdfs". */
  readonly before?: string | undefined;
  /** What became of each document in the last run: "" for a success, or why it failed. None: nothing has run. */
  readonly lastRun?: Readonly<Record<string, string>> | undefined;
  /** What they pick where the assistant asks; whoever picks nothing leaves the question open. */
  readonly picks?: readonly string[] | undefined;
}

/** What one message led to. */
export interface Outcome {
  readonly steps: string;
  /** The calls that change no steps, with what they were given. */
  readonly calls: readonly string[];
  readonly said: string;
  /** What speaks against the workflow now and didn't before, but for what only the person can give. */
  readonly faults: readonly string[];
}

/** "rotate-pdf amount=180, merge-pdfs" are two, though a setting may have commas as well. */
export const stepsIn = (steps: string): string[] => steps.split(/, (?=[a-z]+(?:-[a-z]+)+\b)/).filter(Boolean);

const LEFT_TO_THE_PERSON = /password|image|Type at least one page|Type a range|has no steps/i;
const FOLDER = '/papers';

/** A conversation with the assistant, whose calls the application's own tools carry out. */
export class Rehearsal {
  readonly #workflow: OffscreenWorkflowApi;
  readonly #messages: object[] = [];
  readonly #picks: string[];
  readonly #knownFaults: readonly string[];
  #events: readonly RunEvent[];

  constructor({ before = '', lastRun = {}, picks = [] }: Scene) {
    this.#workflow = new OffscreenWorkflowApi([], before && 'Scans', '');
    for (const step of stepsIn(before)) this.#addStep(step);
    this.#picks = [...picks];
    this.#knownFaults = faultsOf(this.#workflow.builder.steps());
    this.#events = eventsOf(lastRun);
  }

  async say(text: string): Promise<Outcome> {
    await prepare();
    const calls: string[] = [];
    const said: string[] = [];
    this.#messages.push({ role: 'user', content: [{ type: 'text', text }] });
    for (;;) {
      const { content, stopReason } = thinkOf(readAssistantRequest(this.#request()));
      this.#messages.push({ role: 'assistant', content });
      said.push(...content.flatMap((block) => (block.type === 'text' ? block.text : [])));
      if (stopReason !== 'tool_use') break;
      const results: object[] = [];
      for (const { id, name, input } of toolUsesOf({ role: 'assistant', content: [...content] })) {
        const isAsync = isAsyncTool(name);
        const result = isAsync
          ? await executeAsyncAssistantTool(name, input, this.#workflow, this.#context())
          : executeAssistantTool(name, input, this.#workflow);
        if (!isAsync && result.isError) throw new Error(`${text}: ${result.content}`);
        const isOther = isAsync || name === 'explain_workflow' || name === 'set_workflow_meta';
        const options = recordsIn(input['options']).map(({ label }) => String(label));
        if (options.length > 0) said.push(`[${options.join('] [')}]`);
        if (isOther) calls.push(show(name, ['ask_question', 'get_run_log'].includes(name) ? {} : input));
        results.push({ type: 'tool_result', toolUseId: id, content: result.content, isError: result.isError });
      }
      this.#messages.push({ role: 'user', content: results });
    }
    const steps = this.#workflow.builder.steps();
    return {
      steps: this.steps(),
      calls,
      said: said.join('\n'),
      faults: faultsOf(steps).filter((fault) => !this.#knownFaults.includes(fault)),
    };
  }

  /** What the person changes in the steps themselves. */
  byHand(tool: 'add_step' | 'remove_step', input: Readonly<Record<string, unknown>>): void {
    const { isError, content } = executeAssistantTool(tool, { ...input }, this.#workflow);
    if (isError) throw new Error(content);
  }

  /** What no answer may repeat. */
  passwords(): string[] {
    return [...findPasswords(this.#workflow.builder.steps())];
  }

  #request(): object {
    return {
      messages: this.#messages,
      tools: ASSISTANT_TOOLS.map(({ name, description, input_schema }) => ({
        name,
        description,
        inputSchema: input_schema,
      })),
      blocks: buildAssistantBlocks(TOOL_CATALOG),
      currentWorkflow: workflowSnapshot(this.#workflow),
      executionMode: 'hybrid',
    };
  }

  #addStep(step: string): void {
    const [blockId, ...settings] = step.split(/ (?=\w+=)/);
    const own = Object.fromEntries(settings.map((setting) => setting.split('=') as [string, string]));
    // As the assistant adds it: only a password for permissions can forbid anything.
    const parameters = blockId === 'protect-pdf' ? { permissions: '', ...own } : own;
    this.byHand('add_step', { blockId, parameters });
  }

  /** With the settings that are not the catalogue's own. */
  steps(): string {
    const steps = this.#workflow.builder.steps().filter(isKnownStep);
    return steps
      .map(({ block, parameterValues }) => {
        const usual = new Map(getBlockById(block.id).parameters.map(({ name, defaultValue }) => [name, defaultValue]));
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

  #context(): AssistantToolContext {
    const files = ['Letter.pdf', 'Offer.pdf', 'One.pdf'];
    return {
      listSourceFiles: () => Promise.resolve(files.map((name) => `${FOLDER}/${name}`)),
      sourceFolder: () => FOLDER,
      destFolder: () => `${FOLDER}/Processed`,
      workflowId: () => 'w',
      workflowName: () => 'Scans',
      baseUrl: () => 'https://cloud.test',
      isSignedIn: () => true,
      saveWorkflow: () => undefined,
      startRun: () => {
        this.#events = eventsOf(Object.fromEntries(files.map((name) => [name, ''])));
        return true;
      },
      waitForRunCompletion: () =>
        Promise.resolve({
          succeeded: files.length,
          failed: 0,
          skipped: 0,
          excluded: 0,
          cancelled: false,
          outputFolder: `${FOLDER}/Processed`,
        }),
      getRunEvents: () => this.#events,
      getRunStatus: () => undefined,
      ensureSidebarEntry: () => undefined,
      askQuestion: () => {
        const pick = this.#picks.shift();
        return Promise.resolve({ answered: pick !== undefined, labels: pick === undefined ? [] : [pick] });
      },
      createResultsFolder: (name) => Promise.resolve({ path: `${FOLDER}/${name}` }),
      runContext: () => null,
      readRunLog: () => Promise.resolve(''),
    };
  }
}

const faultsOf = (steps: ReturnType<OffscreenWorkflowApi['builder']['steps']>): string[] =>
  validateForRun(steps, { sourceFileNames: [] }, false).flatMap(({ level, message }) =>
    level === 'error' && !LEFT_TO_THE_PERSON.test(message) ? message : [],
  );

function eventsOf(lastRun: Readonly<Record<string, string>>): RunEvent[] {
  const files = Object.entries(lastRun);
  if (files.length === 0) return [];
  const at = { timestampUtc: '2026-01-05T10:00:00.000Z' };
  const failedFiles = files.filter(([, error]) => error).length;
  return [
    ...files.flatMap(([fileName, error], fileIndex): RunEvent[] => {
      const step = { ...at, fileIndex, stepIndex: 0, stepName: 'OCR', blockId: 'ocr-pdf' };
      return [
        { ...at, type: RunEventType.FILE_STARTED, fileIndex, fileName },
        error
          ? { ...step, type: RunEventType.STEP_FAILED, error, failureKind: 'unknown', reasonId: 'ostrel-failed' }
          : { ...step, type: RunEventType.STEP_COMPLETED, outputBytes: 1 },
        { ...at, type: RunEventType.FILE_COMPLETED, fileIndex, fileName, success: !error, outputPaths: [] },
      ];
    }),
    {
      ...at,
      type: RunEventType.RUN_COMPLETED,
      succeededFiles: files.length - failedFiles,
      failedFiles,
      cancelled: false,
    },
  ];
}

function show(name: string, values: Readonly<Record<string, unknown>>): string {
  const all = Object.entries(values).map(([key, value]) => `${key}=${String(value)}`);
  // Whoever names no kind means what tells who somebody is.
  return [name, ...all].join(' ').replace(/piiTypes=NAME,DATE_OF_BIRTH,EMAIL,PHONE,ADDRESS\S*/, 'piiTypes=PERSONAL');
}
