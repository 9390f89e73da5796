import type { Draft } from '../draft';
import { ANYBODY, NO_LIMIT, SPLIT_LAST, inFullOnly } from '../notes';
import type { Edit, Part } from '../parts';
import { HOW_MANY_PAGES, WHICH_NUMBER } from '../questions';
import type { QuestionRow } from '../questions';
import type { Clause, Word } from '../reading/clauses';
import { isSecret } from '../reading/terms';
import { FINDERS, rowOf } from '../steps';
import type { StepRow, Values } from '../steps';
import { INSTEAD, NONE, grownBy, jointOf, settingOf } from './settings';

const REMOVING = /\b(?:remove|delete|take|took|off|away|without|no|not|dont|n['’]t|unlock|open|rid|drop|gone|out)\b/;
const STRONGER = /\b(?:more|still|further|even)\b/;
/** “Anna Berg”, who may also stand there as “Ms Berg”. */
const FULL_NAME = /^\p{Lu}\p{L}+ \p{Lu}\p{L}+$/u;

/** "It isn't German, it's Dutch" rejects the first. */
function isNegated({ words }: Clause, position: number): boolean {
  const before = words.slice(Math.max(0, position - 3), position);
  const own = before.slice(before.findLastIndex(({ term }) => term) + 1);
  return own.some(({ text }) => /^(?:not|no|(?:is|are|was|were|do|does|did|ca|wo)n['’]?t)$/i.test(text));
}

/** The steps as a message changes them, and what has to be said or asked about it. */
export class Changes {
  readonly told: string[] = [];
  /** What was asked for and is there already. */
  readonly unchanged: string[] = [];
  question: QuestionRow | undefined;
  /** The changes rest on a guess. */
  isUnsure = false;
  /** Steps that this message speaks of, the latest last. */
  readonly touched: string[] = [];
  /** Settings that this message gives: "ocr-pdf language". */
  readonly #given = new Set<string>();

  constructor(
    readonly draft: Draft,
    /** Every word that a change rests on counts as understood. */
    readonly used: Set<Word>,
  ) {}

  stands = (id: string): boolean => this.draft.indexOf(id) !== -1;

  /** Adds a step that somebody asks for, or changes the one that stands. */
  add(row: StepRow, { clause, edits }: Part): void {
    const { draft } = this;
    const has = (edit: Edit): boolean => edits.some((each) => each.edit === edit);
    // What the workflow itself locks needs no unlocking.
    const isOwnLock = row.id === 'unprotect-pdf' && this.stands('protect-pdf') && !this.stands(row.id);
    if (isOwnLock && !clause.words.some(({ term }) => isSecret(term))) {
      // "It asks for the password twice" wants it explained.
      if (REMOVING.test(clause.text)) this.drop('protect-pdf');
      return;
    }
    // "New password from the court, Elm#4" is for the documents that come locked; where both steps stand, who knows?
    const isVague = row.id === 'protect-pdf' && this.stands('unprotect-pdf') && !/\b(?:lock|protect)/.test(clause.text);
    if (isVague && this.stands(row.id)) {
      this.#sayItStands(row.id);
      return;
    }
    if (isVague && /\b(?:new|wrong|other|changed?)\b.*\bpassword\b/.test(clause.text)) return;
    if (!draft.blockOf(row.id)) {
      this.told.push(`This version has no step that ${row.does}.`);
      return;
    }
    // "As PNG, page 2 only": that page belongs to what was asked for before.
    const takesPages = (id: string): boolean => id !== row.id && rowOf(id)?.takes?.pages !== undefined;
    const isOther =
      /\b(?:on|in|for) (?:the )?(?:\w+ )?page/.test(clause.text) || [...this.touched, ...draft.ids].some(takesPages);
    if (row.id === 'split-pdf' && INSTEAD.test(clause.text) && isOther) return;
    const isNew = this.touched.includes(row.id);
    this.touched.push(row.id);
    const standing = draft.indexOf(row.id);
    const values = this.valuesFor(row, clause);
    const place = has('first') ? 0 : has('last') ? draft.length : undefined;
    if (standing === -1) this.insert(row.id, { ...row.usual, ...values }, place);
    else if (Object.keys(values).length > 0) this.grow(standing, values, clause);
    else if (place !== undefined) this.move(standing, place);
    else if (STRONGER.test(clause.text) && row.id === 'optimize-pdf') this.update(standing, row.usual ?? {});
    else if (!isNew) this.#sayItStands(row.id);
  }

  #sayItStands(id: string): void {
    this.unchanged.push(`“${this.draft.nameOf(id)}” is one of the steps already: open its settings to change it.`);
  }

  insert(id: string, values: Values, place?: number): void {
    // "Only page 1 of each, then all in one"
    if (id === 'merge-pdfs' && this.touched.includes('split-pdf') && this.draft.lengthBefore === 0) {
      this.told.push(SPLIT_LAST);
      this.isUnsure = true;
      return;
    }
    const blocker = this.draft.blockerOf(id);
    if (blocker) {
      const [name, other] = [id, blocker].map((each) => this.draft.nameOf(each));
      this.told.push(`“${name}” and “${other}” can’t stand in one workflow, so I left the first one out.`);
      return;
    }
    const { page_index: pages = '', ...others } = values;
    // Each page takes a step of its own.
    for (const page of pages.split(',')) this.draft.add(id, { ...others, ...(page && { page_index: page }) }, place);
    this.touched.push(id);
  }

  grow(index: number, values: Values, clause: Clause): void {
    const row = rowOf(this.draft.ids[index] ?? '');
    const standing = this.draft.valuesAt(index);
    const all = row ? grownBy(row, standing, values, clause) : {};
    const isSame = Object.entries(all).every(([name, value]) => standing[name] === value);
    if (isSame && row?.id !== 'extract-pii')
      this.unchanged.push(`“${this.draft.nameOf(row?.id ?? '')}” is set like that already.`);
    else this.update(index, all);
  }

  update(index: number, values: Values): void {
    const id = this.draft.ids[index] ?? '';
    const [page, ...others] = values['page_index']?.split(',') ?? [];
    this.draft.update(index, { ...values, ...(page && { page_index: page }) });
    for (const other of others) this.draft.add(id, { ...this.draft.valuesAt(index), page_index: other }, index + 1);
    this.touched.push(id);
  }

  move(from: number, to: number): void {
    const before = this.draft.ids;
    this.draft.move(from, to);
    // What Redact blacks out has to be found right before it.
    for (const id of before[from] === 'redact-pdf' ? FINDERS : []) {
      const [own, redact] = [this.draft.indexOf(id), this.draft.indexOf('redact-pdf')];
      this.draft.move(own, own < redact ? redact - 1 : redact);
    }
    if (before.join() === this.draft.ids.join()) {
      const id = before[from] ?? '';
      const reason = id === 'protect-pdf' ? 'no step can change a locked document' : 'other steps need what it makes';
      this.told.push(`“${this.draft.nameOf(id)}” has to stand where it is: ${reason}.`);
    }
  }

  drop(id: string): void {
    const index = this.draft.indexOf(id);
    if (index !== -1) this.draft.remove(index);
  }

  takes(id: string, { term }: Word): boolean {
    const row = rowOf(id);
    const name = term && row?.takes?.[term.kind];
    const isFree = name !== undefined && (row?.lists?.includes(name) === true || !this.#given.has(`${id} ${name}`));
    return isFree && this.stands(id);
  }

  /** The settings that a clause gives to a step. */
  valuesFor(row: StepRow, clause: Clause): Values {
    const values: Record<string, string> = {};
    for (const [position, word] of clause.words.entries()) {
      const { term } = word;
      const name = term && row.takes?.[term.kind];
      if (!term || name === undefined || this.used.has(word)) continue;
      const isList = row.lists?.includes(name) === true;
      // "German, not Dutch"
      const isRejected = isNegated(clause, position) && !isList;
      if (this.#given.has(`${row.id} ${name}`) && !isList && !isRejected) continue;
      this.used.add(word);
      this.#comment(row, term);
      if (isRejected || !name) continue;
      const standing = values[name] ?? this.draft.valuesAt(this.draft.indexOf(row.id))[name];
      const value = settingOf(row, term, clause, standing);
      if (value === '') {
        const question = { pages: WHICH_NUMBER, cut: HOW_MANY_PAGES }[term.kind as string];
        if (question) this.question = question;
        else this.isUnsure = true;
        continue;
      }
      this.#given.add(`${row.id} ${name}`);
      values[name] = values[name] && isList ? `${values[name]}${jointOf(row)}${value}` : value;
    }
    return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, value === NONE ? '' : value]));
  }

  /** What the person has to know about a value. */
  #comment({ id }: StepRow, { kind, value, isGuess = false }: NonNullable<Word['term']>): void {
    this.isUnsure ||= isGuess;
    if (kind === 'master' && isGuess) this.told.push(ANYBODY);
    if (kind === 'limit') this.told.push(NO_LIMIT);
    if (id === 'watermark-pdf' && (kind === 'text' || kind === 'name'))
      this.told.push(`A watermark is a picture here, not text: choose one that shows “${value}”.`);
    if (id === 'extract-text-bounding-boxes' && FULL_NAME.test(value)) this.told.push(inFullOnly(value));
  }
}
