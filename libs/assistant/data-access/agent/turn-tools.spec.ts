/*
 * Plays whole chat turns against a scripted service and checks what the tool calls do to
 * workflows, runs, canvas and chat. A test queues replies, says something and, where a run or an
 * answer is awaited, lets the desk settle before it acts as the person. Many cases change page,
 * workflow or steps between two replies, since the calls must stay with the conversation's
 * workflow and not with whatever is open. The desk is made anew for each test, so queued replies
 * and stored workflows don't carry over.
 */
import { TestBed } from '@angular/core/testing';
import type { LlmStreamResult } from '@orvend/bridge-contract';
import { StepUndoService, WorkflowRunService } from '@orvend/workflow-data-access';
import { beforeEach, describe, expect, it } from 'vitest';
import { newStep } from '../../../workflow/feature/builder/testing/builder-desk';
import { readyEntry } from '../../../workflow/feature/builder/testing/run-desk';
import { WorkflowDeletion } from '../../../workflow/feature/builder/workflow-deletion';
import { WorkflowPersistence } from '../../../workflow/feature/builder/workflow-persistence';
import { AssistantDesk } from '../testing/assistant-desk';
import type { Call } from '../testing/scripted-service';
import { calls, says } from '../testing/scripted-service';

const ADD_OCR: Call = ['add_step', { blockId: 'ocr-pdf' }];
const ADD_PROTECT: Call = ['add_step', { blockId: 'protect-pdf' }];
const START_NEW: Call = ['start_new_workflow', { name: 'New' }];

let desk: AssistantDesk;
/**
 * Gives the names of the steps, such as "OCR", whereas stepsOnCanvas lists block ids, such as
 * "ocr-pdf".
 */
const stepsById = () => Object.fromEntries(desk.manager.savedWorkflows().map(({ id }) => [id, desk.stepsOf(id)]));
/**
 * For tests in which a new workflow gets an id that isn't known beforehand. Two workflows of the
 * same name would fall into one entry.
 */
const stepsByName = () =>
  Object.fromEntries(desk.manager.savedWorkflows().map(({ id, name }) => [name, desk.stepsOf(id)]));
/**
 * Looks at the last message alone; undefined if that has no steps card.
 */
const card = () => desk.chat.messages.at(-1)?.parts.find((part) => part.type === 'steps');
/**
 * Reads the tool results out of the latest request, in the order of the calls. They can be seen
 * there only after the service has been asked again; a block without content gives "".
 */
const results = () => {
  const { content = [] } = desk.service.requests.at(-1)?.messages.at(-1) ?? {};
  return typeof content === 'string' ? [] : content.map((block) => ('content' in block ? String(block.content) : ''));
};
/** A reply with tool calls that arrives only after the person has done something. */
const meanwhile =
  (doings: () => unknown, ...tools: readonly Call[]) =>
  async () => {
    // The doings come after the request was sent and have settled before the calls arrive. The
    // calls were thus chosen for a state that no longer holds, which is what these tests need.
    await doings();
    await desk.settle();
    return calls(...tools);
  };
/** Leaves the builder and selects a workflow, as the detail page of a run does. */
const askInHistory = (id: string) => {
  desk.leave();
  desk.assistant.setActiveWorkflow(id);
};

beforeEach(async () => {
  desk = new AssistantDesk();
  // Both workflows begin with one Optimize PDF step. Their folders and the step's profile carry
  // the id, so a mix-up shows in the values.
  await desk.load(readyEntry('a'), readyEntry('b'));
});

describe('in the conversation about a workflow', () => {
  it('that one runs, whichever was open last, and is counted when its run ends', async () => {
    desk.open('b');
    askInHistory('a');
    desk.service.will(calls(['run_workflow']));
    const turn = desk.say('Run it again');
    // The turn isn't awaited yet, since it goes on only when the run has ended; settling is enough
    // for the run to start.
    await desk.settle();
    const [run] = desk.runs;
    expect(run?.request).toMatchObject({
      destDir: '/out-a',
      sourceFiles: ['/in-a/a.pdf', '/in-a/b.pdf'],
      steps: [{ parameterValues: { profile: 'a' } }],
    });
    await desk.finish(run!, { succeededFiles: 1, failedFiles: 1 });
    // Takes the run away before the turn goes on. The expected counts can then come only from the
    // moment when the run ended.
    desk.store.resetRun('a');
    await turn;
    expect(JSON.parse(results()[0] ?? '')).toMatchObject({ status: 'completed_with_errors', succeeded: 1, failed: 1 });
  });

  it('that one runs again only changed, or when the person says so', async () => {
    desk.open('a');
    const run = calls(['run_workflow']);
    const question = { question: 'Run it again?', options: [{ label: 'Yes' }, { label: 'No' }] };
    // Each noting reply first looks at the results sent with the request that it answers, so a
    // refusal is collected one reply after the call that caused it.
    const refusals: string[] = [];
    const noting = (reply: LlmStreamResult) => () => {
      refusals.push(...results().filter((text) => text.includes('has just run')));
      return reply;
    };
    // The first run saves documents, so the second call is refused. The answered question clears
    // that memory and the same work runs a second time; the added OCR step then makes it different
    // work, which runs a third time without a question.
    desk.service.will(run, noting(run), noting(calls(['ask_question', question])), noting(run), noting(calls(ADD_OCR)));
    desk.service.will(run, noting(says('Done.')));
    const turn = desk.say('Run it');
    for (const runs of [1, 2, 3]) {
      await desk.settle();
      // The second run can't start before the question is answered, so this round settles once
      // more.
      if (runs === 2) {
        desk.agent.answerQuestion({ answered: true, labels: ['Yes'] });
        await desk.settle();
      }
      expect(desk.runs).toHaveLength(runs);
      await desk.finish(desk.runs.at(-1)!);
    }
    await turn;
    expect(refusals).toHaveLength(1);
  });

  it('that one runs again at once when its run has saved nothing', async () => {
    desk.open('a');
    desk.service.will(calls(['run_workflow']), calls(['run_workflow']));
    const turn = desk.say('Run it');
    for (const runs of [1, 2]) {
      await desk.settle();
      expect(desk.runs).toHaveLength(runs);
      // With 0 saved documents the work isn't remembered, so the second call passes without a
      // question although nothing has changed.
      await desk.finish(desk.runs.at(-1)!, { succeededFiles: 0, failedFiles: 2 });
    }
    await turn;
  });

  it.each<[string, () => unknown]>([
    ['a step', () => desk.store.addStep(newStep('mine'))],
    ['a folder', () => desk.manager.setDestFolder('/elsewhere')],
  ])('that one waits for the person who changes %s while its documents are looked for', async (_, change) => {
    desk.open('a');
    // The change happens inside the answer to the folder listing, after the tool got its copy of
    // the steps and before the run starts. The comparison at the start has to notice it.
    desk.main.answer('folder:list-supported', async () => {
      change();
      return ['/in-a/a.pdf'];
    });
    desk.service.will(calls(['run_workflow']));
    await desk.say('Run it');
    expect([desk.runs, results()]).toEqual([[], [expect.stringContaining('has changed this workflow')]]);
  });

  it('that one is changed and shown, also from another page', async () => {
    desk.open('b');
    askInHistory('a');
    // The page has its turn between two answers, as it always has with the real service.
    desk.service.will(
      calls(ADD_OCR),
      meanwhile(() => undefined, ADD_PROTECT),
    );
    await desk.say('Make it searchable');
    // The edit has also brought the person from History to the builder, with workflow "a" on the
    // canvas instead of "b".
    expect([desk.isOnPage, desk.manager.id(), desk.stepsOnCanvas]).toEqual([
      true,
      'a',
      ['optimize-pdf', 'ocr-pdf', 'protect-pdf'],
    ]);
    expect(stepsById()).toEqual({ a: ['Optimize PDF', 'OCR', 'Protect PDF'], b: ['Optimize PDF'] });
    const events = desk.main.events() as { name: string; properties: Record<string, unknown> }[];
    const structures = events.filter(({ name }) => name === 'WorkflowStructureSaved');
    expect(structures.at(-1)?.properties).toMatchObject({
      workflow_id: 'a',
      step_chain: 'optimize-pdf>ocr-pdf>protect-pdf',
    });
  });

  it('the chat tells the values that a call has changed, but no password', async () => {
    desk.open('a');
    desk.service.will(
      calls(ADD_PROTECT),
      calls(
        ['update_step_parameters', { stepIndex: 0, parameters: { profile: 'print' } }],
        ['update_step_parameters', { stepIndex: 1, parameters: { userPassword: 'Elm-4', permissions: 'print,copy' } }],
        ['set_workflow_meta', { name: 'Letters' }],
      ),
    );
    await desk.say('Change all that');
    // Four calls give three details: adding a step changes no existing value, so that part has no
    // detail and is dropped here.
    const details = desk.chat.messages.at(-1)?.parts.flatMap((part) => (part.type === 'tool' && part.detail) || []);
    // The first "a" is the old profile value, the last one the old name of the workflow. The
    // password appears only as "new password", without its text.
    expect(details).toEqual([
      'a → Print (full resolution)',
      'Print → Print, Copy text / graphics · new password',
      'a → Letters',
    ]);
  });

  it('it goes on there while the person works on another one, and leaves no card on that', async () => {
    desk.open('a');
    desk.service.will(
      calls(ADD_OCR),
      meanwhile(() => desk.open('b'), ADD_PROTECT, ['create_results_folder', {}]),
    );
    // Builds the path from the parent that was asked for, so the result shows whose source folder
    // was used.
    desk.main.answer('folder:create-results', ({ parent, name }) => ({ path: `${parent}/${name}` }));
    const turn = desk.say('Search, then protect');
    await turn;
    expect([desk.manager.id(), desk.stepsOnCanvas]).toEqual(['b', ['optimize-pdf']]);
    expect(stepsById()).toEqual({ a: ['Optimize PDF', 'OCR', 'Protect PDF'], b: ['Optimize PDF'] });
    // The folder tool, too, acts on "a" while "b" is on the canvas; the results folder of "b"
    // stays as it was.
    expect([desk.stored('a')?.destFolder, desk.stored('b')?.destFolder]).toEqual(['/in-a/Processed', '/out-b']);
    desk.open('a');
    expect(desk.stepsOnCanvas).toHaveLength(3);
    // Opening "a" again brings no card later: it is decided at the end of the turn, when the
    // canvas showed "b".
    expect(card()).toBeUndefined();
  });

  it('a new results folder is also that of its automatic runs', async () => {
    desk.manager.changeEntry('a', { mode: 'auto', watchEnabled: true });
    desk.open('a');
    desk.main.answer('folder:create-results', { path: '/in-a/Processed' });
    desk.service.will(calls(['create_results_folder', {}]));
    await desk.say('Put the results into a new folder');
    // The array must match in length as well, so a second save of the watch settings would fail
    // the test.
    expect(desk.main.sent('watch:save')).toMatchObject([{ id: 'a', watchPath: '/in-a', destPath: '/in-a/Processed' }]);
  });

  it('it keeps its steps while it runs, and Stop leaves that run alone', async () => {
    desk.open('a');
    desk.service.will(calls(['run_workflow']));
    const turn = desk.say('Run it');
    await desk.settle();
    desk.agent.cancel();
    await desk.settle();
    // After Stop the turn still counts as working, because its call waits for the end of the run,
    // whose cancel token stays untouched.
    expect([desk.assistant.isWorking(), desk.runs[0]?.request.cancelToken?.cancelled]).toEqual([true, false]);
    await desk.finish(desk.runs[0]!);
    await turn;

    // A reservation is enough to make the workflow count as running, so the edit is refused
    // without a real run.
    TestBed.inject(WorkflowRunService).reserveStart('a');
    desk.service.will(calls(ADD_OCR));
    await desk.say('Make it searchable');
    expect(results()[0]).toContain('This workflow is running.');
    expect(desk.stepsOnCanvas).toEqual(['optimize-pdf']);
  });

  it('a step that is added from History has its card and its Undo', async () => {
    desk.open('b');
    askInHistory('a');
    desk.service.will(calls(ADD_OCR), calls(ADD_PROTECT));
    await desk.say('Fix this');
    desk.enter();
    await desk.settle();
    expect([desk.stepsOnCanvas, card()?.steps.map(({ name }) => name)]).toEqual([
      ['optimize-pdf', 'ocr-pdf', 'protect-pdf'],
      ['OCR', 'Protect PDF'],
    ]);
    // Both steps came in separate replies but in one turn, so a single undo takes them away
    // together.
    expect(TestBed.inject(StepUndoService).undo(card()?.undoId ?? '')).toBe('undone');
    await desk.settle();
    expect(stepsById()).toEqual({ a: ['Optimize PDF'], b: ['Optimize PDF'] });
  });

  it('a step that the person has moved or removed meanwhile is not mistaken for another', async () => {
    desk.open('a');
    // The steps are now optimize, watermark, protect, flatten at places 0 to 3.
    for (const id of ['watermark-pdf', 'protect-pdf', 'flatten-pdf']) desk.store.addStep(newStep('', id));
    const refusals: string[] = [];
    const remove = (stepIndex: number): Call => ['remove_step', { stepIndex }];
    desk.service.will(
      meanwhile(() => desk.store.moveStep(1, 3), ADD_OCR, remove(1), remove(1)),
      () => {
        refusals.push(...results().filter((text) => text.includes('has changed the steps')));
        // This request has told the service the current order, with OCR at place 4. Removing 3
        // takes the watermark; place 1 is not shifted by that and still holds the protection.
        return calls(remove(3), remove(1));
      },
    );
    await desk.say('Take out the watermark and the protection, and make them searchable');
    expect(refusals).toHaveLength(2);
    expect(desk.stepsOnCanvas).toEqual(['optimize-pdf', 'flatten-pdf', 'ocr-pdf']);
  });

  it('Undo never takes away what the person has done in between', async () => {
    desk.open('a');
    desk.service.will(
      calls(ADD_OCR),
      meanwhile(() => desk.store.addStep(newStep('mine')), ADD_PROTECT),
    );
    await desk.say('Search, then protect');
    // The person's own step stands between the two on the canvas but isn't listed on the
    // assistant's card.
    expect(card()?.steps.map(({ name }) => name)).toEqual(['OCR', 'Protect PDF']);
    // No undo is on offer here, since going back to the steps before the turn would also remove
    // the person's step.
    expect(TestBed.inject(StepUndoService).undo(card()?.undoId ?? '')).toBe('unknown');
  });
});

describe('a new workflow', () => {
  it.each<[string, () => void]>([
    ['waits', () => undefined],
    ['goes to another page', () => desk.leave()],
    ['opens another workflow', () => desk.open('b')],
  ])('fills the blank one that the person has just begun, and who then %s', async (_, doings) => {
    desk.manager.createBlank({ sourceFolder: '/picked' });
    desk.enter();
    await desk.settle();
    const id = desk.manager.id();
    desk.service.will(meanwhile(doings, START_NEW, ADD_OCR));
    await desk.say('Make them searchable');
    // The blank workflow keeps its id and the picked folder and gets the new name; the next
    // expectation shows that no further workflow was created.
    expect(desk.stored(id)).toMatchObject({ name: 'New', sourceFolder: '/picked' });
    expect(stepsById()).toEqual({ [id]: ['OCR'], a: ['Optimize PDF'], b: ['Optimize PDF'] });
  });

  it('takes the place of the one on the canvas, which stays stored, and an undo leads back to an empty one', async () => {
    desk.open('a');
    // All three calls come in one reply, so the workflow changes in the middle of it: the
    // protection goes to "a", OCR to the new one.
    desk.service.will(calls(ADD_PROTECT, START_NEW, ADD_OCR));
    await desk.say('And a new one');
    expect(stepsByName()).toEqual({ New: ['OCR'], a: ['Optimize PDF', 'Protect PDF'], b: ['Optimize PDF'] });
    expect([desk.chat.workflowId, desk.assistant.activeWorkflowId()]).toEqual([desk.manager.id(), desk.manager.id()]);
    // The record of canvas changes begins anew with the new workflow, so this undo covers OCR
    // alone and leaves the protection in "a".
    expect(TestBed.inject(StepUndoService).undo(card()?.undoId ?? '')).toBe('undone');
    expect(desk.stepsOnCanvas).toEqual([]);
  });

  it.each<[string, Call[]]>([
    ['with its name', [START_NEW, ADD_OCR, ADD_PROTECT]],
    ['with its first step', [ADD_OCR, ADD_PROTECT]],
  ])('begins %s where no workflow is on the screen, and leaves the last one alone', async (_, tools) => {
    desk.open('b');
    desk.leave();
    // The conversation has no workflow yet, so the removal meets an empty copy. It must neither
    // create a workflow nor take the step of "b", which was open last.
    desk.service.will(calls(['remove_step', { stepIndex: 0 }]), calls(...tools));
    await desk.say('Make them searchable');
    expect(desk.service.requests[0]?.currentWorkflow).toMatchObject({ name: '', steps: [] });
    expect([desk.isOnPage, desk.stepsOnCanvas]).toEqual([true, ['ocr-pdf', 'protect-pdf']]);
    expect(Object.values(stepsById())).toEqual([['OCR', 'Protect PDF'], ['Optimize PDF'], ['Optimize PDF']]);
    expect(card()?.steps).toHaveLength(2);
  });

  it('is shown also after the open one was deleted', async () => {
    desk.open('b');
    desk.leave();
    TestBed.inject(WorkflowDeletion).delete('b');
    desk.service.will(calls(ADD_OCR));
    await desk.say('Make them searchable');
    // No name was given by a call, so the workflow that the first step begins is called "Untitled
    // workflow".
    expect([desk.isOnPage, desk.stepsOnCanvas, stepsByName()]).toEqual([
      true,
      ['ocr-pdf'],
      { 'Untitled workflow': ['OCR'], a: ['Optimize PDF'] },
    ]);
  });

  it('leaves an empty one alone that the person has left', async () => {
    desk.manager.createBlank();
    desk.enter();
    await desk.settle();
    desk.get(WorkflowPersistence).rename('Mine');
    // The person leaves before the message is sent. In the earlier test they leave during the
    // turn, and there the blank workflow is still filled.
    desk.leave();
    desk.service.will(calls(START_NEW, ADD_OCR));
    await desk.say('Make them searchable');
    expect(stepsByName()).toMatchObject({ New: ['OCR'], Mine: [] });
  });

  it('never empties what the person has opened meanwhile', async () => {
    desk.open('a');
    // The conversation belongs to "a" while "b" is on the canvas, so the new workflow is created
    // without being shown, and "b" also stays the active one.
    desk.service.will(meanwhile(() => desk.open('b'), START_NEW, ADD_OCR));
    await desk.say('And a new one');
    expect([desk.manager.id(), desk.stepsOnCanvas]).toEqual(['b', ['optimize-pdf']]);
    expect(stepsByName()).toEqual({ New: ['OCR'], a: ['Optimize PDF'], b: ['Optimize PDF'] });
    expect(desk.assistant.activeWorkflowId()).toBe('b');
  });
});

it('does nothing more for a workflow that was deleted, and begins no other in its place', async () => {
  desk.open('a');
  // The deletion happens while the first call waits for its answer, so the two calls after it find
  // their conversation gone. Even the one that would begin a new workflow is refused.
  desk.main.answer('folder:list-supported', () => {
    TestBed.inject(WorkflowDeletion).delete('a');
    return [];
  });
  desk.service.will(calls(['list_source_files'], ADD_OCR, START_NEW));
  await desk.say('Go on');
  expect([stepsById(), desk.assistant.isWorking()]).toEqual([{ b: ['Optimize PDF'] }, false]);
});

it('neither runs nor asks after Stop, but gives every call its result', async () => {
  desk.open('a');
  const ask: Call = ['ask_question', { question: '?', options: [{ label: 'A' }, { label: 'B' }] }];
  // Stop comes while the first run call lists its documents. That call fails when it tries to
  // start the run; the second run and the question aren't begun at all.
  desk.main.answer('folder:list-supported', (folder) => {
    desk.agent.cancel();
    return [`${folder}/a.pdf`];
  });
  desk.service.will(calls(['run_workflow'], ['run_workflow'], ask, ADD_OCR), says('Never said.'));
  await desk.say('Run it');
  expect(desk.runs).toEqual([]);
  // The results aren't sent to the service, so the second reply stays unused. They are still kept
  // in the history, where every call needs its result.
  expect(desk.service.requests).toHaveLength(1);
  // The last entry is the added step, which isn't among the tools held back after Stop.
  expect(desk.chat.apiMessages.at(-1)?.content).toMatchObject([
    { is_error: true },
    { is_error: true },
    { is_error: true },
    { type: 'tool_result' },
  ]);
  // A call is counted when it has ended, and Stop came during the first one, hence 0.
  expect(desk.reported('AssistantStopped')).toMatchObject([{ tool_call_count: 0 }]);
});
