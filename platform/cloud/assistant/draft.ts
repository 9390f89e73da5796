import { isDeepStrictEqual } from 'node:util';
import type { AssistantBlock, AssistantRequest } from './assistant-request';
import type { Standing } from './meaning/standing';
import { settingsInWords } from './settings-in-words';
import { FINDERS, rowOf } from './steps';
import type { Values } from './steps';

export interface Call {
  readonly name: string;
  readonly input: Readonly<Record<string, unknown>>;
  /** What it does, after "I would …". */
  readonly deed?: string;
  /** Which kind of step it adds, changes or takes out. */
  readonly step?: string;
}

interface DraftStep {
  readonly id: string;
  readonly values: Values;
  /** Where it stood when the person wrote; undefined for a new one. */
  readonly was?: number;
}

const within = (title: string): string => title.charAt(0).toLowerCase() + title.slice(1);

/** What a new workflow is called until somebody names it. */
const UNNAMED = /^(?:untitled|new) workflow\b|^$/i;

/** Whether a step works on single pages. */
const hasPages = ({ values: { pageIndices, page_index: page = '-1' } }: DraftStep): boolean =>
  Boolean(pageIndices) || page !== '-1';

/** Whether a step finds what Redact blacks out, or does that. */
export const isSearch = (id: string): boolean => id === 'redact-pdf' || FINDERS.includes(id);

/** The steps as they shall be, and the calls that make them so. */
export class Draft {
  readonly #blocks: readonly AssistantBlock[];
  readonly #before: readonly DraftStep[];
  #steps: readonly DraftStep[];
  /** An empty workflow that the person has named is theirs to fill; any other one gets a name with its first step. */
  #isUnnamed: boolean;

  constructor({ currentWorkflow: { name, steps }, blocks }: AssistantRequest) {
    this.#blocks = blocks;
    this.#before = steps.map(({ blockId, parameters }, was) => ({ id: blockId, values: parameters, was }));
    this.#steps = this.#before;
    this.#isUnnamed = steps.length === 0 && UNNAMED.test(name.trim());
  }

  get length(): number {
    return this.#steps.length;
  }

  /** How many steps stood when the person wrote. */
  get lengthBefore(): number {
    return this.#before.length;
  }

  get ids(): string[] {
    return this.#steps.map(({ id }) => id);
  }

  /** Place of the latest step of a kind; -1 when there is none. */
  indexOf(id: string): number {
    return this.#steps.findLastIndex((step) => step.id === id);
  }

  /** Where a step stands by now that the person knows by its place. */
  placeNow(was: number): number {
    return this.#steps.findIndex((step) => step.was === was);
  }

  valuesAt(index: number): Values {
    const step = this.#steps[index];
    return step ? this.#chosenIn(step) : {};
  }

  /** What the steps have in their settings, but for what every new one has. */
  get standing(): Standing {
    return Object.fromEntries(
      this.#steps.flatMap((step) => [
        [step.id, ''],
        ...Object.entries(this.#chosenIn(step)).map(([name, value]) => [`${step.id} ${name}`, value]),
      ]),
    ) as Standing;
  }

  /** What a setting has, be it chosen or not. */
  settingAt = (index: number, name: string): string => this.#steps[index]?.values[name] ?? '';

  /** What somebody has set in a step. */
  #chosenIn({ id, values }: DraftStep): Values {
    const usual = new Map(this.blockOf(id)?.params?.map((param) => [param.name, param.default]));
    return Object.fromEntries(Object.entries(values).filter(([name, value]) => value && value !== usual.get(name)));
  }

  /** A step that rules another one out: only one can come first, and only one last, be it a lock or an archive file. */
  blockerOf(id: string): string | undefined {
    const stage = this.#stageOf(id);
    const isEdge = (other: number): boolean =>
      stage + other === 5.5 || (stage === 0 ? other === 0 : stage >= 3 && other >= 3);
    return this.#steps.find((step) => step.id !== id && isEdge(this.#stageOf(step.id)))?.id;
  }

  /** As the application describes it; undefined for what this version doesn't have. */
  blockOf = (id: string): AssistantBlock | undefined => this.#blocks.find((block) => block.id === id);

  nameOf = (id: string): string => this.blockOf(id)?.name ?? id;

  /** "“OCR” makes the text searchable (now: English)", or "“OCR” isn’t among the steps. It makes …". */
  explain(id: string): string {
    const { does = '', chooses = '', takes = {} } = rowOf(id) ?? {};
    const params =
      this.blockOf(id)?.params?.filter(({ name }) => name === chooses || name === 'permissions' || name in takes) ?? [];
    const usual = Object.fromEntries(params.map(({ name, default: value = '' }) => [name, value]));
    const at = this.indexOf(id);
    const settings = at === -1 ? '' : settingsInWords({ params }, { ...usual, ...this.valuesAt(at) }, true);
    const where = at === -1 && this.length > 0 ? ' isn’t among the steps. It' : '';
    return `“${this.nameOf(id)}”${where} ${does}${settings && ` (now: ${settings})`}.`;
  }

  /** Leaves the steps that stand to the workflow that has them. */
  startNew(): void {
    this.#steps = [];
    this.#isUnnamed = true;
  }

  /** Adds a step as near to `wanted` as its kind allows. */
  add(id: string, values: Values, wanted = this.length): number {
    const declared = this.blockOf(id)?.params?.map(({ name }) => name) ?? [];
    const known = Object.entries(values).filter(([name]) => declared.includes(name));
    const step = { id, values: Object.fromEntries(known) };
    // What comes back as it was has never gone.
    const isBack = (old: DraftStep, was: number): boolean =>
      !this.#isUnnamed &&
      old.id === id &&
      this.placeNow(was) === -1 &&
      isDeepStrictEqual(this.#chosenIn(old), this.#chosenIn(step));
    return this.#insert(this.#before.find(isBack) ?? step, wanted);
  }

  /** A converted file is no PDF, a locked one can't be changed, and Redact needs what was found. */
  #insert(step: DraftStep, wanted: number): number {
    const own = this.#stageOf(step.id);
    const stages = this.#steps.map(({ id }) => this.#stageOf(id));
    const first = stages.findLastIndex((stage) => stage < own) + 1;
    const later = this.#steps.findIndex(
      ({ id }, index) =>
        (stages[index] ?? 0) > own || (step.id === 'ocr-pdf' && (id === 'optimize-pdf' || rowOf(id)?.readsText)),
    );
    let index = Math.max(first, Math.min(wanted, later === -1 ? this.length : later));
    // What was found belongs to the step behind it.
    if (!isSearch(step.id)) while (FINDERS.includes(this.ids[index - 1] ?? '')) index -= 1;
    this.#steps = this.#steps.toSpliced(index, 0, step);
    return index;
  }

  /** Removes steps; with Redact, also those that find what it blacks out. */
  remove(...places: readonly number[]): void {
    const isRedacted = places.some((index) => this.ids[index] === 'redact-pdf');
    this.#steps = this.#steps.filter(
      ({ id }, index) => !places.includes(index) && !(isRedacted && FINDERS.includes(id)),
    );
  }

  /** Steps that had no pages of their own yet: those of a merged document are others than those of each file. */
  get newlyPaged(): number[] {
    const merge = this.indexOf('merge-pdfs');
    return this.#steps.flatMap((step, index) => {
      const old = this.#before[step.was ?? -1];
      return merge !== -1 && hasPages(step) && (!old || (index < merge && !hasPages(old))) ? index : [];
    });
  }

  /** Whether a step that works on single pages has stood before Merge. */
  get hasPagesBeforeMerge(): boolean {
    const merge = this.#before.findIndex(({ id }) => id === 'merge-pdfs');
    return this.#before.slice(0, Math.max(merge, 0)).some(hasPages);
  }

  move(from: number, to: number): void {
    const step = this.#steps[from];
    if (!step) return;
    this.#steps = this.#steps.toSpliced(from, 1);
    this.#insert(step, to);
  }

  /** Brings the steps into an order in which all of them can work. */
  sort(): void {
    this.#steps = this.#steps.toSorted((a, b) => this.#stageOf(a.id) - this.#stageOf(b.id));
  }

  update(index: number, values: Values): void {
    const step = this.#steps[index];
    if (step) this.#steps = this.#steps.with(index, { ...step, values: { ...step.values, ...values } });
  }

  /** What leads from the steps that stood to these: first what goes, then what moves, and then what is new or changed. */
  get calls(): Call[] {
    const calls: Call[] = [];
    const call = (name: string, step: string, input: Call['input'], deed: string): void =>
      void calls.push({ name, input, deed, step });
    const named = ({ id }: DraftStep): string => `“${this.nameOf(id)}”`;
    if (this.#isUnnamed && this.length > 0) calls.push({ name: 'start_new_workflow', input: { name: this.#title } });
    let now = this.#isUnnamed ? [] : this.#before;
    for (const step of now.toReversed()) {
      if (this.placeNow(step.was ?? -1) !== -1) continue;
      call('remove_step', step.id, { stepIndex: now.indexOf(step) }, `take out ${named(step)}`);
      now = now.filter((other) => other !== step);
    }
    const kept = this.#steps.filter(({ was }) => was !== undefined);
    for (const [to, step] of kept.entries()) {
      const from = now.findIndex(({ was }) => was === step.was);
      if (from === to) continue;
      const deed = `make ${named(step)} step ${this.#steps.indexOf(step) + 1}`;
      call('move_step', step.id, { fromIndex: from, toIndex: to }, deed);
      now = now.toSpliced(from, 1).toSpliced(to, 0, step);
    }
    for (const [index, step] of this.#steps.entries()) {
      const { id, values, was } = step;
      const old = this.#before[was ?? -1]?.values ?? {};
      const parameters = Object.fromEntries(Object.entries(values).filter(([name, value]) => old[name] !== value));
      const isChanged = Object.keys(parameters).length > 0;
      const settings = settingsInWords(this.blockOf(id) ?? {}, parameters, was !== undefined);
      const inWords = `${named(step)}${settings && ` (${settings})`}`;
      if (was === undefined) {
        const place = index < now.length && { index };
        // Behind a merge, page 2 is another one than before it.
        const before = this.#steps[index - 1];
        const isInEach = hasPages(step) && index < this.indexOf('merge-pdfs');
        const where = isInEach
          ? ' for each file, before they are merged'
          : kept.length === 0
            ? ''
            : before
              ? ` after ${named(before)}`
              : ' as the first step';
        call('add_step', id, { blockId: id, ...(isChanged && { parameters }), ...place }, `add ${inWords}${where}`);
        now = now.toSpliced(index, 0, step);
      } else if (isChanged) call('update_step_parameters', id, { stepIndex: index, parameters }, `change ${inWords}`);
    }
    return calls;
  }

  /** "Make searchable, compress and protect" */
  get #title(): string {
    const titles = [...new Set(this.ids.flatMap((id) => rowOf(id)?.title || []))];
    const [first = 'New workflow', ...others] = titles
      .slice(0, 4)
      .map((title, index) => (index === 0 ? title : within(title)));
    const last = others.pop();
    return [first, ...others].join(', ') + (last === undefined ? '' : ` and ${last}`);
  }

  #stageOf(id: string): number {
    const placement = this.blockOf(id)?.placement;
    if (placement) return placement === 'first' ? 0 : 4;
    if (id === 'unprotect-pdf') return 1;
    // After the conversion to PDF/A, any other change would make an ordinary PDF of it again.
    if (id === 'pdf-to-pdfa') return 2.5;
    return id === 'protect-pdf' ? 3 : 2;
  }
}
