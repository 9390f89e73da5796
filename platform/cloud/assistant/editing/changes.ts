import type { Draft } from '../draft';
import * as notes from '../notes';
import { HOW_MANY_PAGES, OTHER_PAGES, WHICH_NUMBER } from '../questions';
import type { QuestionRow } from '../questions';
import type { Term } from '../reading/terms';
import { rowOf } from '../steps';
import type { StepRow, Values } from '../steps';
import { MORE, NONE, grownBy, jointOf, settingOf } from './settings';

/** Steps that take pages without leaving out others. */
const PAGE_STEPS = ['pdf-to-image', 'rotate-pdf', 'watermark-pdf'];
interface Said {
  readonly text: string;
}

/** The steps as a message changes them, and what has to be said or asked about it. */
export class Changes {
  readonly told: string[] = [];
  question: QuestionRow | undefined;
  /** Something rests on a guess. */
  isUnsure = false;
  /** Steps that this message speaks of, the latest last. */
  readonly touched: string[] = [];
  /** Values that a step has taken. */
  readonly used = new Set<Term>();
  /** Settings that this message gives: "ocr-pdf language". */
  readonly #given = new Set<string>();

  constructor(readonly draft: Draft) {}

  stands = (id: string): boolean => this.draft.indexOf(id) !== -1;
  gives = (id: string, setting: string): boolean => this.#given.has(`${id} ${setting}`);

  insert = (id: string, values: Values = {}, place?: number): void => {
    const blocker = this.draft.blockerOf(id);
    if (blocker) {
      const [name, other] = [id, blocker].map((each) => this.draft.nameOf(each));
      this.told.push(`“${name}” and “${other}” can’t stand in one workflow, so I left the first one out.`);
      this.isUnsure = true;
      return;
    }
    // Each page takes a step of its own.
    const { page_index: pages = '', ...others } = values;
    for (const page of pages.split(',')) this.draft.add(id, { ...others, ...(page && { page_index: page }) }, place);
    this.touched.push(id);
  };

  /** Sets a step's values, or makes its lists longer by them. */
  grow(at: number, values: Values, said: Said): void {
    const id = this.draft.ids[at] ?? '';
    const row = rowOf(id);
    if (!row || Object.keys(values).length === 0) return;
    const all = grownBy(row, this.draft.valuesAt(at), values, said);
    const [page, ...others] = all['page_index']?.split(',') ?? [];
    this.draft.update(at, { ...all, ...(page && { page_index: page }) });
    for (const other of others) this.draft.add(id, { ...this.draft.valuesAt(at), page_index: other }, at + 1);
    this.touched.push(id);
  }

  drop(id: string): void {
    const at = this.draft.indexOf(id);
    if (at !== -1) this.draft.remove(at);
  }

  /** The settings that values give to a step. */
  valuesFor(row: StepRow, terms: readonly Term[], said: Said): Values {
    const values: Record<string, string> = {};
    // "1 and 2 are German, 3 and 4 English" are two files.
    const isParted = row.id === 'split-pdf' && terms.filter(({ kind }) => kind === 'pages').length > 1;
    for (const term of terms) {
      const name = row.takes?.[term.kind];
      if (name === undefined || this.used.has(term)) continue;
      this.used.add(term);
      // "Our logo, but not on page 1": the others have to be named.
      if (term.isRejected && term.kind === 'pages' && PAGE_STEPS.includes(row.id) && !this.#leaveOut(row, term))
        this.question ??= OTHER_PAGES;
      if (term.isRejected) continue;
      this.#comment(row, term);
      if (!name) continue;
      const standing = values[name] ?? this.draft.valuesAt(this.draft.indexOf(row.id))[name];
      const own = settingOf(row, term, said, standing);
      const value = isParted ? own.replaceAll('|', ',') : own;
      if (value === '') {
        const question = { pages: WHICH_NUMBER, cut: HOW_MANY_PAGES }[term.kind as string];
        if (question) this.question ??= question;
        else this.isUnsure = true;
      } else if (row.lists?.includes(name))
        values[name] = [...new Set([values[name] ?? [], value].flat())].join(jointOf(row));
      else {
        // "It’s German, some are Dutch" names two, and so does "Dutch as well" beside the step.
        const isMore = ['conformance', 'language'].includes(term.kind) && this.stands(row.id) && MORE.test(said.text);
        const isSecond = (isMore || this.gives(row.id, name)) && standing !== value;
        this.isUnsure ||= isSecond;
        if (isSecond && term.kind === 'language') this.told.push(notes.ONE_LANGUAGE);
        else values[name] = value;
      }
      this.#given.add(`${row.id} ${name}`);
    }
    return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, value === NONE ? '' : value]));
  }

  /** Takes a page out of those that a step names. Answers whether any are left. */
  #leaveOut({ id }: StepRow, { value }: Term): boolean {
    const at = this.draft.indexOf(id);
    const old = this.draft.valuesAt(at)['pageIndices'];
    if (!old) return false;
    const left = old.split(',').filter((page) => !value.split(/[|,]/).includes(page));
    this.draft.update(at, { pageIndices: left.join(',') });
    return left.length > 0;
  }

  /** What the person has to know about a value. */
  #comment({ id }: StepRow, { kind, value, isGuess = false }: Term): void {
    this.isUnsure ||= isGuess;
    if (kind === 'limit') this.told.push(notes.NO_LIMIT);
    if (id === 'extract-text-bounding-boxes' && /^\p{Lu}\p{L}+ \p{Lu}\p{L}+$/u.test(value))
      this.told.push(notes.inFullOnly(value));
  }
}
