import type { AssistantBlock, AssistantRequest } from './assistant-request';
import { FINDERS, rowOf } from './steps';
import type { Values } from './steps';

export interface Call {
  readonly name: string;
  readonly input: Readonly<Record<string, unknown>>;
}

interface DraftStep {
  readonly id: string;
  readonly values: Values;
  /** Where it stood when the person wrote. */
  readonly was?: number;
}

/** What a new workflow is called until somebody names it. */
const UNNAMED = /^(?:untitled|new) workflow\b|^$/i;

/** The workflow as it will be when the calls so far have run, since later calls count its steps. */
export class Draft {
  readonly calls: Call[] = [];
  readonly #blocks: readonly AssistantBlock[];
  #steps: readonly DraftStep[];
  readonly #isNamed: boolean;
  /** How many steps stood when the person wrote. */
  readonly lengthBefore: number;
  /** Place of a step that was taken out to be replaced. */
  #gap: number | undefined;

  constructor({ currentWorkflow, blocks }: AssistantRequest) {
    this.#blocks = blocks;
    this.#steps = currentWorkflow.steps.map(({ blockId, parameters }, was) => ({
      id: blockId,
      values: parameters,
      was,
    }));
    this.lengthBefore = this.length;
    this.#isNamed = !UNNAMED.test(currentWorkflow.name.trim());
  }

  get length(): number {
    return this.#steps.length;
  }

  idAt(index: number): string | undefined {
    return this.#steps[index]?.id;
  }

  /** Place of the latest step of a kind, or of the one with a certain setting; -1 when there is none. */
  indexOf(id: string, name?: string, value?: string): number {
    const isMeant = ({ values }: DraftStep): boolean =>
      name === undefined || value === undefined || values[name] === value;
    return this.#steps.findLastIndex((step) => step.id === id && isMeant(step));
  }

  /** Where the steps of a kind stand. */
  placesOf(id: string): number[] {
    return this.#steps.flatMap((step, index) => (step.id === id ? index : []));
  }

  /** Where a step stands by now that the person knows by its place. */
  placeNow(was: number): number {
    return this.#steps.findIndex((step) => step.was === was);
  }

  /** Whether the message that is being answered has added the step. */
  isNew(index: number): boolean {
    return this.#steps[index]?.was === undefined;
  }

  valuesAt(index: number): Values {
    return this.#steps[index]?.values ?? {};
  }

  /** A step that rules another one out: only one can come first, and only one last. */
  blockerOf(id: string): string | undefined {
    const stage = this.#stageOf(id);
    const isEdge = (other: number): boolean => (stage === 0 ? other === 0 : stage >= 3 && other >= 3);
    return this.#steps.find((step) => step.id !== id && isEdge(this.#stageOf(step.id)))?.id;
  }

  offers(id: string): boolean {
    return this.#blocks.some((block) => block.id === id);
  }

  hasPassword(id: string): boolean {
    return this.#blocks.some((block) => block.id === id && block.params?.some(({ type }) => type === 'password'));
  }

  nameOf(id: string): string {
    return this.#blocks.find((block) => block.id === id)?.name ?? id;
  }

  /** An empty workflow that the person has named is theirs to fill; any other one gets a name with its first step. */
  get isBlank(): boolean {
    return this.length === 0 && !this.#isNamed;
  }

  /** "Make searchable, compress and protect". */
  get title(): string {
    const titles = [...new Set(this.#steps.flatMap(({ id }) => rowOf(id)?.title || []))];
    const [first = 'New workflow', ...others] = titles
      .slice(0, 4)
      .map((title, index) => (index === 0 ? title : lowerFirst(title)));
    const last = others.pop();
    return [first, ...others].join(', ') + (last === undefined ? '' : ` and ${last}`);
  }

  clear(): void {
    this.#steps = [];
  }

  /** Adds a step as near to `wanted` as its kind allows: a converted file is no PDF, and a locked one can't be changed. */
  add(id: string, values: Values, wanted = this.#gap ?? this.length): number {
    const own = this.#stageOf(id);
    const stages = this.#steps.map((step) => this.#stageOf(step.id));
    const first = stages.findLastIndex((stage) => stage < own) + 1;
    const later = this.#steps.findIndex(
      (step, index) => (stages[index] ?? 0) > own || (id === 'ocr-pdf' && FINDERS.includes(step.id)),
    );
    const index = Math.max(first, Math.min(wanted, later === -1 ? this.length : later));
    const declared = this.#blocks.find((block) => block.id === id)?.params?.map(({ name }) => name) ?? [];
    const known = Object.entries(values).filter(([name]) => declared.includes(name));
    const parameters = known.length > 0 && { parameters: Object.fromEntries(known) };
    this.call('add_step', { blockId: id, ...parameters, ...(index < this.length && { index }) });
    this.#steps = this.#steps.toSpliced(index, 0, { id, values });
    this.#gap = undefined;
    return index;
  }

  remove(index: number, forAnother = false): void {
    if (!this.#steps[index]) return;
    this.#steps = this.#steps.toSpliced(index, 1);
    this.#gap = forAnother ? index : undefined;
    this.call('remove_step', { stepIndex: index });
  }

  /** Removes steps; with Redact, also those that find what it blacks out. */
  removeWithHelpers(places: readonly number[]): void {
    const isRedacted = places.some((index) => this.idAt(index) === 'redact-pdf');
    const helpers = isRedacted ? FINDERS.flatMap((id) => this.placesOf(id)) : [];
    for (const index of [...new Set([...places, ...helpers])].sort((a, b) => b - a)) this.remove(index);
  }

  move(from: number, to: number): void {
    const target = Math.max(0, Math.min(to, this.length - 1));
    const step = this.#steps[from];
    if (!step || from === target) return;
    this.#steps = this.#steps.toSpliced(from, 1).toSpliced(target, 0, step);
    this.call('move_step', { fromIndex: from, toIndex: target });
  }

  swap(one: number, other: number): void {
    const [low, high] = [Math.min(one, other), Math.max(one, other)];
    this.move(high, low);
    this.move(low + 1, high);
  }

  /** Changes what differs; false when nothing does. */
  update(index: number, values: Values): boolean {
    const step = this.#steps[index];
    const changed = Object.entries(values).filter(([name, value]) => step?.values[name] !== value);
    if (!step || changed.length === 0) return false;
    const parameters = Object.fromEntries(changed);
    this.#steps = this.#steps.with(index, { ...step, values: { ...step.values, ...parameters } });
    this.call('update_step_parameters', { stepIndex: index, parameters });
    return true;
  }

  call(name: string, input: Call['input'] = {}): void {
    this.calls.push({ name, input });
  }

  #stageOf(id: string): number {
    const placement = this.#blocks.find((block) => block.id === id)?.placement;
    if (placement) return placement === 'first' ? 0 : 4;
    if (id === 'unprotect-pdf') return 1;
    // After the conversion to PDF/A, any other change would make an ordinary PDF of it again.
    if (id === 'pdf-to-pdfa') return 2.5;
    return id === 'protect-pdf' ? 3 : 2;
  }
}

const lowerFirst = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1);
