import type { AssistantBlock, AssistantRequest } from './assistant-request';
import { parametersIn, rankBlocks } from './block-words';

export interface Call {
  name: string;
  input: Record<string, unknown>;
}

/** Below this a block was hardly meant: one common word of its description is not enough. */
const CLEARLY_MEANT = 2;

const QUOTE = /["“]([^"“”]*)["”]/g;

/** Turns what a person wrote into tool calls; none when nothing in it says what to do. */
export function planFor(ask: string, request: AssistantRequest): Call[] {
  const draft = new Draft(request);
  for (const clause of clausesOf(ask)) draft.follow(clause);
  return draft.calls;
}

/** Adds the blocks of these names, as an answered question gives them. */
export function planForBlocks(names: string[], request: AssistantRequest): Call[] {
  const draft = new Draft(request);
  for (const block of request.blocks) if (names.includes(block.name)) draft.add(block);
  return draft.calls;
}

/** One instruction each; what stands in quotation marks is never taken apart. */
function clausesOf(ask: string): { text: string; quotes: string[] }[] {
  const quotes: string[] = [];
  const masked = ask.replace(QUOTE, (_, quote: string) => `‹${quotes.push(quote) - 1}›`);
  return masked
    .split(/(?:[,;.!?\n]|\b(?:and|then|also)\b)+(?!\s*\d)/i)
    .map((text) => ({
      text: text.replace(/‹\d+›/g, ' ').trim(),
      quotes: [...text.matchAll(/‹(\d+)›/g)].map((match) => quotes[Number(match[1])] ?? ''),
    }))
    .filter(({ text, quotes: own }) => text !== '' || own.length > 0);
}

/** The workflow as it will be when the calls so far have run, since later calls count its steps. */
class Draft {
  readonly calls: Call[] = [];
  readonly #steps: string[];
  readonly #blocks: AssistantBlock[];

  constructor({ currentWorkflow, blocks }: AssistantRequest) {
    this.#steps = currentWorkflow.steps.map((step) => step.blockId);
    this.#blocks = blocks;
  }

  /** The first kind of instruction that fits counts, so the special ones stand before the general ones. */
  follow({ text, quotes }: { text: string; quotes: string[] }): void {
    const says = (pattern: RegExp): boolean => pattern.test(text.toLowerCase());
    const step = this.#stepMeantBy(text);

    if (says(/\bnew workflow\b|\bstart over\b|\bfrom scratch\b/)) this.#startNew(quotes[0]);
    else if (says(/\bsave\b/)) this.#call('save_workflow');
    else if (says(/\b(results?|output) folder\b/))
      this.#call('create_results_folder', quotes[0] ? { name: quotes[0] } : {});
    else if (says(/\b(rename|name|call)\b/) && quotes[0]) this.#call('set_workflow_meta', { name: quotes[0] });
    else if (says(/\b(log|wrong|failed|failures?)\b/)) this.#call('get_run_log');
    else if (says(/\b(which|what|list|show|how many)\b.*\b(files|documents)\b/)) this.#call('list_source_files');
    else if (says(/\b(explain|describe|summari[sz]e)\b|\bwhat does\b/)) this.#call('explain_workflow');
    else if (says(/\b(show|read|check|look at)\b.*\b(workflow|steps)\b/)) this.#call('get_workflow_state');
    else if (says(/\b(remove|delete|drop)\b.*\bstep\b/) && step !== undefined) this.#remove(step);
    else if (says(/\bmove\b/) && step !== undefined) this.#move(step, text);
    else if (says(/^(please )?(run|start|execute|go)\b/)) this.#call('run_workflow');
    else if (says(/\b(set|change|use|switch|make)\b/) && step !== undefined && this.#update(step, text, quotes)) return;
    else this.#addMeant(text, quotes);
  }

  #addMeant(text: string, quotes: string[]): void {
    const meant = rankBlocks(text, this.#blocks).filter(({ score }) => score >= CLEARLY_MEANT);
    const best = meant[0]?.block;
    if (!best) return;
    // "Redact personal information" names both the finding and what uses it.
    const user = meant.find(({ block }) => feeds(best, block))?.block;
    const parameters = (block: AssistantBlock) => parametersIn(text, block, [...quotes]);
    if (user) this.add(best, parameters(best));
    this.add(user ?? best, parameters(user ?? best));
  }

  add(block: AssistantBlock, parameters: Record<string, string> = {}): void {
    const present = this.#steps.filter((id) => id === block.id).length;
    if (present >= (block.maxOccurrences ?? Infinity)) return;

    if (this.#steps.length === 0 && !this.calls.some((call) => call.name === 'start_new_workflow')) this.#startNew();
    const feeders = this.#blocks.filter((other) => feeds(other, block));
    if (feeders[0] && !feeders.some(({ id }) => this.#steps.includes(id))) this.#insert(feeders[0], {});
    this.#insert(block, parameters);
  }

  #insert(block: AssistantBlock, parameters: Record<string, string>): void {
    const isLast = (id: string): boolean => this.#blocks.some((known) => known.id === id && known.placement === 'last');
    const end = this.#steps.findIndex(isLast);
    let index = end === -1 || block.placement === 'last' ? this.#steps.length : end;
    if (block.placement === 'first') index = 0;
    const place = index === this.#steps.length ? {} : { index };
    this.#steps.splice(index, 0, block.id);
    const values = Object.keys(parameters).length > 0 ? { parameters } : {};
    this.#call('add_step', { blockId: block.id, ...values, ...place });
  }

  #startNew(name?: string): void {
    this.#steps.length = 0;
    this.#call('start_new_workflow', { name: name ?? 'New workflow' });
  }

  #remove(step: number): void {
    this.#steps.splice(step, 1);
    this.#call('remove_step', { stepIndex: step });
  }

  #move(step: number, text: string): void {
    const last = this.#steps.length - 1;
    let target = /\b(end|last|bottom)\b/i.test(text) ? last : 0;
    if (/\bup\b/i.test(text)) target = Math.max(0, step - 1);
    if (/\bdown\b/i.test(text)) target = Math.min(last, step + 1);
    this.#steps.splice(target, 0, ...this.#steps.splice(step, 1));
    this.#call('move_step', { fromIndex: step, toIndex: target });
  }

  #update(step: number, text: string, quotes: string[]): boolean {
    const block = this.#blocks.find(({ id }) => id === this.#steps[step]);
    const parameters = block ? parametersIn(text, block, [...quotes]) : {};
    if (Object.keys(parameters).length === 0) return false;
    this.#call('update_step_parameters', { stepIndex: step, parameters });
    return true;
  }

  /** "step 2", or the step whose block the text speaks of. */
  #stepMeantBy(text: string): number | undefined {
    const number = Number(/\bstep (\d+)/i.exec(text)?.[1]) - 1;
    if (number >= 0 && number < this.#steps.length) return number;
    const present = this.#blocks.filter(({ id }) => this.#steps.includes(id));
    const best = rankBlocks(text, this.#blocks).find(
      ({ block, score }) => score >= CLEARLY_MEANT && present.includes(block),
    );
    return best && this.#steps.indexOf(best.block.id);
  }

  #call(name: string, input: Record<string, unknown> = {}): void {
    this.calls.push({ name, input });
  }
}

/** One finds what the other takes in besides documents; both say so with the same words. */
function feeds(finder: AssistantBlock, user: AssistantBlock): boolean {
  return finder.outputs.length > 1 && finder.outputs.some((output) => output !== 'PDF' && user.inputs.includes(output));
}

/** A question with the steps that come nearest to a vague request. */
export function questionFor(ask: string, { blocks }: AssistantRequest): Call | undefined {
  const near = rankBlocks(ask, blocks).map(({ block }) => block);
  const usual = blocks.filter(({ placement, inputs }) => !placement && inputs.length === 1);
  const options = [...new Set([...near, ...usual])].slice(0, 4);
  if (options.length < 2) return undefined;
  return {
    name: 'ask_question',
    input: {
      question: 'What should happen to your documents?',
      multiple: true,
      options: options.map((block) => ({ label: block.description.replace(/\.$/, ''), detail: block.name })),
    },
  };
}
