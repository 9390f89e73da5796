/*
 * Plays random sequences of a person's actions and a service's answers against the assistant, then
 * checks what is left in memory and on disk. Requests to the service stay open until a later
 * action answers them, so turns overlap with navigation, edits, deletions and restarts. Meanwhile
 * a ledger of step titles is kept: promised once a tool call has succeeded or a step was added by
 * hand, removed once the step was deleted or undone. The sequence has to be brought to rest before
 * the checks, because they compare this ledger with the saved workflows.
 */
import { TestBed } from '@angular/core/testing';
import type { AssistantConversation } from '@orvend/assistant-utils';
import type { LlmMessage, LlmStreamResult } from '@orvend/bridge-contract';
import { BridgeService } from '@orvend/bridge-data-access';
import { getBlockById } from '@orvend/core-utils';
import type { SavedWorkflowEntry } from '@orvend/shared-utils';
import { StepUndoService } from '@orvend/workflow-data-access';
import * as fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { OpenWorkflow } from '../../../workflow/feature/builder/open-workflow';
import { settle } from '../../../workflow/feature/builder/testing/builder-desk';
import { readyEntry } from '../../../workflow/feature/builder/testing/run-desk';
import { WorkflowDeletion } from '../../../workflow/feature/builder/workflow-deletion';
import { WorkflowPersistence } from '../../../workflow/feature/builder/workflow-persistence';
import { AssistantHandOffService } from '../assistant-hand-off.service';
import { AssistantDesk } from '../testing/assistant-desk';
import type { Call } from '../testing/scripted-service';
import { calls, fails, looseEndOf, says } from '../testing/scripted-service';

/** `node e2e/run.mjs stress/assistant-turns` asks for more. */
const SEQUENCES = Number(process.env['ASSISTANT_SEQUENCES'] ?? 40);

/**
 * Steps without a title drop out, and an entry without a document gives an empty list, so only
 * steps that were added during a sequence are compared.
 */
const marksOf = (entry: SavedWorkflowEntry | undefined): string[] =>
  entry?.document?.steps.flatMap(({ parameterValues }) => parameterValues['title'] ?? []) ?? [];

/**
 * A person who does random things at any time, and a service that answers at any time. Each step's title tells where it
 * belongs: "a/3" was added by the person to workflow a, "chat:1/3" by the assistant to the second workflow of a chat.
 */
class Restless {
  desk = new AssistantDesk();
  /** Titles of steps whose tool call was reported as successful. */
  readonly promised = new Set<string>();
  /** Titles of steps that were deleted afterwards. */
  readonly removed = new Set<string>();
  /**
   * Collects the runs of desks that a restart has replaced; those of the last desk join only in
   * comeToRest, so the list is complete only after that.
   */
  readonly runs: AssistantDesk['runs'][number][] = [];
  turns = 0;
  /**
   * What the current desk was started with, which still counts as stored as long as this desk has
   * written no conversations itself.
   */
  private conversationsAtStart: AssistantConversation[] = [];
  /**
   * Resolvers of the open requests, oldest first; an answer goes to the one that has waited
   * longest.
   */
  private readonly waiting: ((answer: LlmStreamResult) => void)[] = [];
  /**
   * How many workflows each chat was told to start, by conversation id.
   */
  private readonly begun = new Map<string, number>();
  /**
   * Leads from the id of a tool call to the title of its step, because a tool result names only
   * the id.
   */
  private readonly markOfCall = new Map<string, string>();
  private count = 0;
  private restarts = 0;

  /**
   * The handler must be in place before the entries are loaded, so that no request goes past it.
   * It notes the results that a request brings and then leaves the request open.
   */
  async begin(...entries: readonly SavedWorkflowEntry[]): Promise<this> {
    this.desk.service.otherwise = ({ messages }) => {
      this.hear(messages);
      return new Promise((resolve) => this.waiting.push(resolve));
    };
    await this.desk.load(...entries);
    return this;
  }

  readonly actions: Readonly<Record<string, (which: number) => unknown>> = {
    say: () => {
      // Sending is tried while a turn is running as well, but only a message sent at rest is
      // counted as a turn.
      if (!this.desk.assistant.isWorking()) this.turns++;
      void this.desk.agent.send('Go on');
    },
    add: () => this.reply(this.addition(), this.addition()),
    // The count goes up before the addition is built, so the step already carries the number of
    // the new workflow. In chat c, the first call names the workflow "c:1" and titles the step
    // "c:0.1/7" if it is the seventh mark.
    startNew: () => {
      const chat = this.workingChat;
      this.begun.set(chat, (this.begun.get(chat) ?? 0) + 1);
      this.reply(['start_new_workflow', { name: `${chat}:${this.begun.get(chat)}` }], this.addition());
    },
    askFirst: () =>
      this.reply(['ask_question', { question: '?', options: [{ label: 'A' }, { label: 'B' }] }], this.addition()),
    run: () => this.reply(['run_workflow'], this.addition()),
    save: () => this.reply(['save_workflow'], ['set_workflow_meta', { description: 'Saved' }]),
    finish: () => this.waiting.shift()?.(says('Done.')),
    fail: () => this.waiting.shift()?.(fails('ServiceUnavailableError')),
    answer: () => this.desk.agent.answerQuestion({ answered: true, labels: ['A'] }),
    stop: () => this.desk.agent.cancel(),
    navigate: () => this.desk.settle(),
    open: (which) => {
      const { id } = this.entryAt(which) ?? {};
      if (id !== undefined) this.desk.open(id);
    },
    begin: () => {
      this.desk.manager.createBlank();
      this.desk.enter();
    },
    describeOnHome: () => {
      this.desk.leave();
      this.desk.manager.createBlank();
      this.desk.manager.pendingAssistantPrompt.set('Go on');
      this.desk.enter();
    },
    leave: () => this.desk.leave(),
    askInHistory: (which) => {
      this.desk.leave();
      const entry = this.entryAt(which);
      if (!entry) return;
      this.desk.assistant.setActiveWorkflow(entry.id);
      // The number makes each question different, since a text that is still waiting or being
      // answered would be ignored as a repetition.
      void TestBed.inject(AssistantHandOffService).say(entry.id, `Why? ${++this.count}`);
    },
    newChat: () => this.desk.assistant.isWorking() || this.desk.assistant.newConversation(),
    addByHand: () => {
      if (!this.canEdit()) return;
      const mark = `${this.desk.manager.id()}/${++this.count}`;
      const block = getBlockById('set-pdf-properties');
      this.desk.store.addStep({ id: crypto.randomUUID(), block, parameterValues: { title: mark } }, 0);
      this.desk.get(WorkflowPersistence).save();
      // Nothing has to confirm a step added by hand, so it is promised at once.
      this.promised.add(mark);
    },
    removeByHand: () => {
      if (!this.canEdit()) return;
      // The title has to be read before the step is gone. On an empty canvas this notes an empty
      // title, which matches no promised one.
      this.removed.add(this.marksOnCanvas()[0] ?? '');
      this.desk.store.removeStep(0);
      this.desk.get(WorkflowPersistence).save();
    },
    undo: () => {
      const parts = this.desk.assistant.conversations().flatMap(({ messages }) => messages.flatMap((m) => m.parts));
      const card = parts.findLast((part) => part.type === 'steps');
      // The titles are read before and after the undo, and those missing afterwards count as
      // removed. If the undo is refused, the ledger stays as it is.
      const before = this.marksOnCanvas();
      if (!card || !this.canEdit() || TestBed.inject(StepUndoService).undo(card.undoId) !== 'undone') return;
      const left = this.marksOnCanvas();
      before.filter((mark) => !left.includes(mark)).forEach((mark) => this.removed.add(mark));
    },
    delete: (which) => {
      const entry = this.entryAt(which);
      if (!entry) return;
      TestBed.inject(WorkflowDeletion).delete(entry.id);
      // The titles count as removed only if the entry has really left the list; a refused deletion
      // must not excuse lost steps.
      if (!this.entries.some(({ id }) => id === entry.id)) marksOf(entry).forEach((mark) => this.removed.add(mark));
    },
    endRuns: () => Promise.all(this.desk.runs.map((run) => this.desk.finish(run))),
    // Disk, conversations and runs are taken from the old desk before it is replaced, and the new
    // one starts from them. The ledger lives on, so steps promised before the restart must still
    // be there after it.
    restart: () => {
      const { disk } = this.desk;
      const conversations = this.storedConversations;
      this.conversationsAtStart = conversations;
      this.runs.push(...this.desk.runs);
      // Pending requests of the closed window are never answered.
      this.waiting.length = 0;
      this.restarts++;
      // What the closed window was about to do would reach the main process of the next one.
      TestBed.inject(BridgeService).invoke = () => new Promise(() => undefined);
      this.desk = new AssistantDesk({ 'settings:get': conversations });
      return this.begin(...disk);
    },
  };

  get entries(): readonly SavedWorkflowEntry[] {
    return this.desk.manager.savedWorkflows();
  }

  /**
   * Other settings may be written over the same channel, so the last write that holds
   * conversations counts. The clone keeps the next desk from sharing objects with the closed one.
   */
  get storedConversations(): AssistantConversation[] {
    const written = this.desk.main.sent('settings:set') as { assistantConversations?: AssistantConversation[] }[];
    const last = written.findLast(({ assistantConversations }) => assistantConversations);
    return structuredClone(last?.assistantConversations ?? this.conversationsAtStart);
  }

  async comeToRest(): Promise<void> {
    this.desk.agent.cancel();
    // Ending a turn or a run may set off the next request, such as that of a message that was
    // waiting, so one round of answers is not enough.
    for (let round = 0; round < 30; round++) {
      this.waiting.splice(0).forEach((answer) => answer(says('Done.')));
      await this.actions['endRuns']?.(0);
      await this.desk.settle();
    }
    this.runs.push(...this.desk.runs);
    // Results of a turn that was stopped may never have gone out with a request, so the end of
    // each conversation is heard as well.
    this.desk.assistant.conversations().forEach(({ apiMessages }) => this.hear(apiMessages));
  }

  /**
   * Wraps round the list: with two entries, 5 picks the second. With none, the remainder is NaN
   * and the result undefined, which the callers have to handle.
   */
  private entryAt = (which: number) => this.entries[which % this.entries.length];
  private canEdit = () => this.desk.isOnPage && !this.desk.get(OpenWorkflow).isLocked();
  private marksOnCanvas = () => this.desk.store.builder.steps().map((step) => step.parameterValues['title'] ?? '');

  private get workingChat(): string {
    return this.desk.assistant.workingConversationId() ?? '';
  }

  /**
   * The part before the slash names the owner, which is one workflow of one chat between two
   * restarts; the number after it makes the title unique.
   */
  private addition(): Call {
    const chat = this.workingChat;
    // After a restart the chat continues with the workflow that was stored with it, so the count begins anew.
    const title = `${chat}:${this.restarts}.${this.begun.get(chat) ?? 0}/${++this.count}`;
    return ['add_step', { blockId: 'set-pdf-properties', parameters: { title } }];
  }

  /**
   * The titles are noted before the answer goes out, so that its results can be matched. If no
   * request is open, the answer is dropped and its titles are never promised.
   */
  private reply(...tools: readonly Call[]): void {
    const answer = calls(...tools);
    answer.content?.forEach((block, index) => {
      const { parameters } = (tools[index]?.[1] ?? {}) as { parameters?: { title: string } };
      if ('id' in block && parameters) this.markOfCall.set(String(block.id), parameters.title);
    });
    this.waiting.shift()?.(answer);
  }

  /** Notes the steps whose tool calls have succeeded. */
  private hear(messages: readonly LlmMessage[]): void {
    // Only the last message is looked at, since older results were last in an earlier request.
    const { content = [] } = messages.at(-1) ?? {};
    for (const block of typeof content === 'string' ? [] : content) {
      if (block.type !== 'tool_result' || 'is_error' in block) continue;
      const mark = this.markOfCall.get((block as { tool_use_id: string }).tool_use_id);
      if (mark !== undefined) this.promised.add(mark);
    }
  }
}

describe('whatever happens in whatever order', () => {
  // The time limit grows with the number of sequences: 40 of them get 200 seconds.
  it(
    'conversations stay valid, and each workflow keeps its own steps',
    async () => {
      let turns = 0;
      // These names are added to the full list of actions, which makes them likelier: "say" takes
      // 4 of the 32 places, "stop" only one.
      const often = ['say', 'say', 'say', 'add', 'add', 'finish', 'open', 'run', 'endRuns'];
      const names = [...Object.keys(new Restless().actions), ...often];
      const doing = fc.record({ name: fc.constantFrom(...names), which: fc.nat(5) });
      await fc.assert(
        fc.asyncProperty(fc.array(doing, { maxLength: 100, size: 'max' }), async (sequence) => {
          const somebody = await new Restless().begin(readyEntry('a'), readyEntry('b'));
          for (const { name, which } of sequence) {
            await somebody.actions[name]?.(which);
            await settle();
          }
          await somebody.comeToRest();
          turns += somebody.turns;
          // Read only now, because a restart replaces the desk, and the entries and stored
          // conversations are computed at the moment of access.
          const { desk, entries, promised, removed, runs, storedConversations } = somebody;

          expect([desk.assistant.isWorking(), desk.agent.isAwaitingAnswer()]).toEqual([false, false]);
          for (const { apiMessages } of [...desk.assistant.conversations(), ...storedConversations]) {
            expect(looseEndOf(apiMessages)).toBeUndefined();
          }
          expect(JSON.stringify(storedConversations)).not.toContain('InvalidRequestError');

          // The stored workflows equal those in memory.
          const stepsById = (list: readonly SavedWorkflowEntry[]) =>
            Object.fromEntries(list.map((entry) => [entry.id, marksOf(entry)]));
          expect(stepsById(desk.disk)).toEqual(stepsById(entries));
          // The first workflow in which an assistant's owner turns up becomes its home, and its
          // other steps must be there too. With "c:0.1/7" in workflow x, finding "c:0.1/8" in y
          // fails. A title without a colon, like "a/3", names its workflow directly.
          const homes = new Map<string, string>();
          for (const entry of entries) {
            for (const mark of marksOf(entry)) {
              const [owner = ''] = mark.split('/');
              const home = owner.includes(':') ? (homes.get(owner) ?? entry.id) : owner;
              // The title is compared along with the id so that a failure tells which step went
              // astray.
              expect([mark, entry.id]).toEqual([mark, home]);
              homes.set(owner, entry.id);
            }
          }
          const kept = entries.flatMap(marksOf);
          // No step may have been stored twice, be it in one workflow or in two.
          expect(new Set(kept).size).toBe(kept.length);
          // A promised step may be missing only if it was removed. The reverse is not demanded: a
          // step may be kept although its success was never heard.
          expect([...promised].filter((mark) => !kept.includes(mark) && !removed.has(mark))).toEqual([]);
          for (const { request } of runs) {
            expect(
              request.sourceFiles.every((file) => request.destDir === file.replace(/^\/in-(\w+).*/, '/out-$1')),
            ).toBe(true);
          }
        }),
        { numRuns: SEQUENCES },
      );
      // Guards against sequences in which hardly anything happens: with 40 of them, at least 41
      // turns must have been begun.
      expect(turns).toBeGreaterThan(SEQUENCES);
    },
    SEQUENCES * 5000,
  );
});
