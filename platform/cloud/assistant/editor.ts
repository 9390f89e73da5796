import { SURE, isClear } from './certainty';
import type { Draft } from './draft';
import { Changes, PAGE_STEPS } from './editing/changes';
import { CONVERTING, MAKE_PDFS, convert } from './editing/conversions';
import { editByPlace, endIn, placeBeside } from './editing/places';
import { hide, spare } from './editing/things';
import type { Message } from './message';
import { ARCHIVE_OPEN, CLOCKWISE, NO_LAST, ONLY_OWNERS, OTHER_LANGUAGE, SPLIT_IS_LAST, STAMP_SETTINGS } from './notes';
import { PAGES_OF_WHAT, PASSWORD_FOR_WHAT, WHICH_PAGES, WHO_NEEDS_PASSWORD } from './questions';
import type { Clause } from './reading/clauses';
import { DOCUMENT_KINDS } from './reading/document-kinds';
import { isSpared, saidWith } from './reading/spared';
import { REGRET, isSecret } from './reading/terms';
import type { Term, TermKind } from './reading/terms';
import { FINDERS, STEP_ROWS, rowOf } from './steps';

export const isStep = (label: string): boolean => label === 'to-pdf' || rowOf(label) !== undefined;

const NEEDS_PAGES = ['delete-pages', 'split-pdf'];
const OTHER_LOCK: Readonly<Record<string, string>> = {
  'protect-pdf': 'unprotect-pdf',
  'unprotect-pdf': 'protect-pdf',
};

/** "Page 2 of every file", "the first page from all letters" */
const OF_EACH = new RegExp(
  String.raw`\b(?:each|every)\b(?! (?:\w+ )?pages?\b)|\b(?:of|from|in|on|off) (?:(?:all|both|the|my|our|these|those|of) )*(?:them|${DOCUMENT_KINDS}s|files|documents|pdfs)\b`,
  'i',
);
const OF_MERGED =
  /\b(?:merged|joined|combined|whole|final|finished|big|resulting) (?:\w+ )?(?:one|file|pdf|document|result)\b/i;

const KEEPS = /\b(?:stays?|keep|remains?)\b/i;
const KEPT = /\b(?:stays?|keep|kept|remains?|never|not|except)\b|n['’]t\b/i;
const KEEPS_THEM =
  /\bkeep (?:them|it|that|those|this|these|both)\b|\b(?:they|it|that|both) (?:\w+ )?(?:stays?|remains?)\b/i;
const STRONGER = /\b(?:more|still|further|even|smaller)\b/i;

/** What people say beside their wishes as often as in them. */
const ASIDE = new Set<TermKind>(['aside', 'called', 'file', 'limit', 'size', 'some', 'step']);

/** "Pages 2 to 4 except 3" */
const without = (pages: Term, kept: readonly Term[]): Term => {
  const left = kept.flatMap(({ value }) => value.split(/[|,]/));
  return left.length > 0
    ? {
        ...pages,
        value: pages.value
          .split(/[|,]/)
          .filter((page) => !left.includes(page))
          .join(),
      }
    : pages;
};

/** Changes the steps as a message says. */
export class Editor {
  readonly changes: Changes;

  constructor(
    private readonly draft: Draft,
    private readonly message: Message,
  ) {
    this.changes = new Changes(draft);
  }

  /** Carries out wishes and refusals. */
  carryOut(deeds: readonly Clause[]): void {
    const { message, changes } = this;
    this.#keepLast();
    hide(message, changes);
    const [refusals, wishes] = [true, false].map((isNot) =>
      deeds.filter(({ stance }) => (stance.label === 'dont') === isNot),
    ) as [Clause[], Clause[]];
    const isConverting = message.clauses.some(({ what }) => CONVERTING.includes(what.label));
    if (isConverting || wishes.length > 0) convert(message, wishes, changes);
    for (const clause of wishes) this.#want(clause);
    for (const clause of refusals) this.#reject(clause);
    if (this.draft.lengthBefore === 0) this.#readImplied();
  }

  /** "Always keep the last page": where documents differ in length, that one has no number. */
  #keepLast(): void {
    const { changes, message } = this;
    for (const term of message.terms) {
      const said = message.text.slice(term.start, term.end);
      if (term.kind !== 'pages' || !/\b(?:last|final)\b/i.test(said)) continue;
      if (!KEPT.test(saidWith(term, message.text))) continue;
      changes.used.add(term);
      changes.told.push(NO_LAST);
      changes.isUnsure = true;
    }
  }

  /** Adds the step that a clause wants, or changes the one that stands. */
  #want(clause: Clause): void {
    const { changes, draft, message } = this;
    const { label } = clause.what;
    if (editByPlace(clause, changes) || placeBeside(clause, changes)) return;
    if (label === 'redact-pdf' || CONVERTING.includes(label)) return;
    if (!NEEDS_PAGES.includes(label)) {
      this.#add(label, clause);
      return;
    }
    const pages = clause.terms.filter(({ kind }) => kind === 'pages' || kind === 'cut');
    // "Only page 4, as a picture"
    if (pages.length > 0 && draft.ids.some((id) => PAGE_STEPS.includes(id))) return;
    // "Always keep the last page" deletes no other.
    if (pages.length > 0 && pages.every((term) => changes.used.has(term))) return;
    if (label === 'split-pdf') this.#add(label, clause);
    else {
      const listed = draft.valuesAt(draft.indexOf(label))['pageIndices']?.split(',') ?? [];
      // "Page 1 has the map on it, keep that"
      const kept = pages.filter((term) => isSpared(term, message.text) || (listed.length > 0 && this.#isKept(term)));
      if (listed.length > 0) spare(kept, message.text, changes);
      this.#add(label, { ...clause, terms: pages.filter((term) => !kept.includes(term)).map((p) => without(p, kept)) });
      for (const term of pages) changes.used.add(term);
    }
  }

  /** Takes out the step that a clause doesn't want. */
  #reject(clause: Clause): void {
    const { changes, message } = this;
    const { label } = clause.what;
    // "The password stays" and "keep only the merging", but not "they stay separate"
    const keeps = label === 'merge-pdfs' ? /\bkeep (?:\w+ ){0,2}merg/i : KEEPS;
    if (label === 'redact-pdf' || editByPlace(clause, changes)) return;
    if (label === 'delete-pages') {
      // "They are on page 4 now, 2 can stay"
      const kept = clause.terms.filter((term) => isSpared(term, message.text));
      spare(kept.length > 0 ? kept : clause.terms, message.text, changes);
      return;
    }
    // "JPEG is better, not all pages"
    if (keeps.test(clause.text) || changes.touched.includes(label)) return;
    for (const id of label === 'to-pdf' ? MAKE_PDFS : [label]) changes.drop(id);
  }

  /** "The order of service is 3 Word files, needs to be one PDF": what goes without saying in a new workflow. */
  #readImplied(): void {
    // "One PDF per object, no wait, all in one"
    const text = this.message.text.split(REGRET).at(-1) ?? '';
    const { insert, stands, touched } = this.changes;
    for (const { id, says, usual = {} } of STEP_ROWS) {
      const found = touched.length > 0 && !stands(id) ? says?.exec(text) : undefined;
      if (found && !(id === 'merge-pdfs' && touched.includes('split-pdf')))
        insert(id, usual, id === 'merge-pdfs' ? 0 : undefined);
    }
    // Nothing is found in a scan before its text is recognised.
    const isScanned = /(?<!\b(?:not|no) )\bscan/i.test(text);
    if (isScanned && !stands('ocr-pdf') && this.draft.ids.some((id) => rowOf(id)?.readsText)) insert('ocr-pdf');
  }

  /** Gives the steps what the other clauses say, and asks for what is missing. Answers the values that nothing takes. */
  settle(): readonly Term[] {
    const { changes, draft, message } = this;
    const { touched, gives, stands, told } = changes;
    const left = message.clauses
      // "Half of them are Danish" is true of none.
      .filter(({ stance, terms }) => stance.label !== 'ask' && !terms.some(({ kind }) => kind === 'some'))
      .flatMap((clause) => clause.terms.filter((term) => !changes.used.has(term) && !this.#place(term, clause)));
    // "Is Turkish"
    if (touched.includes('ocr-pdf') && message.terms.some(({ kind, value }) => kind === 'language' && value === '')) {
      if (draft.isNew('ocr-pdf')) changes.drop('ocr-pdf');
      told.push(OTHER_LANGUAGE);
    }
    const isBoth = (...ids: readonly string[]): boolean => ids.every((each) => touched.includes(each));
    changes.isUnsure ||=
      // "Only the merging" may want the others gone.
      draft.calls.filter(({ name }) => name === 'remove_step').length > 1 ||
      isBoth('protect-pdf', 'unprotect-pdf') ||
      isBoth('merge-pdfs', 'split-pdf') ||
      // Which pages go, and which stay: one wish said in two ways.
      isBoth('delete-pages', 'split-pdf');
    const isOpen = !draft.valuesAt(draft.indexOf('protect-pdf'))['ownerPassword'];
    if (gives('protect-pdf', 'permissions') && gives('protect-pdf', 'userPassword') && isOpen)
      changes.question ??= WHO_NEEDS_PASSWORD;
    if (
      ['protect-pdf', 'pdf-to-pdfa'].every(stands) &&
      (touched.includes('protect-pdf') || touched.includes('pdf-to-pdfa'))
    ) {
      told.push(ARCHIVE_OPEN);
      changes.isUnsure = true;
    }
    // Without that password, the documents allow everything.
    if (draft.isNew('protect-pdf') && gives('protect-pdf', 'permissions') && isOpen && !changes.question)
      told.push(ONLY_OWNERS);
    if (draft.isNew('rotate-pdf') && !gives('rotate-pdf', 'amount')) told.push(CLOCKWISE);
    if (touched.includes('watermark-pdf') && stands('watermark-pdf')) told.push(STAMP_SETTINGS);
    // Without pages, these steps would take any.
    for (const id of NEEDS_PAGES) {
      if (!touched.includes(id) || draft.valuesAt(draft.indexOf(id))['pageIndices']) continue;
      // "They are Word documents, and each has to be a PDF by itself"
      if (draft.isNew(id) && (id === 'delete-pages' || touched.every((each) => each === id)))
        changes.question ??= WHICH_PAGES;
      changes.drop(id);
    }
    this.#placeBesideMerge();
    return left;
  }

  /** Page 2 of each file is gone only if that is done before they are merged. */
  #placeBesideMerge(): void {
    const { changes, draft, message } = this;
    const behind = draft.newBehindMerge;
    if (behind.length === 0 || OF_MERGED.test(message.text)) return;
    const isOfEach = OF_EACH.test(message.text) || draft.hasPagesBeforeMerge || draft.lengthBefore === 0;
    if (!isOfEach) changes.question ??= PAGES_OF_WHAT;
    else for (const at of behind) draft.move(at, draft.indexOf('merge-pdfs'));
    if (OF_EACH.test(message.text) && draft.newBehindMerge.length > 0) {
      changes.told.push(SPLIT_IS_LAST);
      changes.drop('split-pdf');
    }
  }

  #add(id: string, clause: Clause): void {
    const { changes, draft } = this;
    const row = rowOf(id);
    if (!row) return;
    if (!draft.blockOf(id)) {
      changes.told.push(`This version has no step that ${row.does}.`);
      return;
    }
    // "New password from the court": theirs, or the one of the results?
    const isEither = changes.stands(OTHER_LOCK[id] ?? '') && !/\b(?:un)?(?:lock|protect)/i.test(clause.text);
    if (isEither && clause.terms.some(isSecret)) {
      if (isClear(clause)) changes.question ??= PASSWORD_FOR_WHAT;
      return;
    }
    const values = changes.valuesFor(row, clause.terms, clause);
    const at = draft.indexOf(id);
    const end = endIn(clause.text);
    if (at === -1) changes.insert(id, { ...row.usual, ...values });
    else if (Object.keys(values).length > 0) changes.grow(at, values, clause);
    else if (end) draft.move(at, end === 'first' ? 0 : draft.length);
    else if (STRONGER.test(clause.text) && id === 'optimize-pdf') draft.update(at, row.usual ?? {});
    else if (clause.stance.next === 'dont' && clause.stance.chance < SURE && changes.touched.length === 0) {
      // "Nah scrap the logo"
      changes.drop(id);
      changes.isUnsure = true;
    }
    changes.touched.push(id);
  }

  /** Whether somebody wants to keep a page, rather than "the rest". */
  #isKept(term: Term): boolean {
    const { text } = this.message;
    return KEEPS.test(saidWith(term, text)) || KEEPS_THEM.test(text);
  }

  /** "It's in German": the step that has such a setting is meant. Answers whether nothing is left to understand. */
  #place(term: Term, clause: Clause): boolean {
    const { changes, draft } = this;
    const { kind } = term;
    // "We have 3 and 4 year olds here", "translate it into Swedish"
    const isElse = isClear(clause) && !isStep(clause.what.label);
    if (isElse && (kind === 'pages' || clause.what.label !== 'none')) return true;
    const takes = (id: string): boolean =>
      rowOf(id)?.takes?.[kind] !== undefined && changes.stands(id) && !FINDERS.includes(id);
    const standing = [...new Set(draft.ids.filter(takes))];
    const row = rowOf(changes.touched.findLast(takes) ?? (standing.length === 1 ? standing[0] : undefined) ?? '');
    // "Page 3 must stay", "1 and 2 are needed, keep them"
    if (kind === 'pages' && row?.id === 'delete-pages' && this.#isKept(term)) return false;
    if (row && (!ASIDE.has(kind) || changes.touched.includes(row.id))) {
      changes.grow(draft.indexOf(row.id), changes.valuesFor(row, [term], clause), clause);
      return true;
    }
    if (isSecret(term)) changes.question ??= PASSWORD_FOR_WHAT;
    // "The author should be the secretary, Alfred Grubb"
    if (kind === 'name' && clause.what.label === 'set-pdf-properties') return false;
    return !isSecret(term) && kind !== 'pages' && !(kind === 'data' && changes.touched.includes('redact-pdf'));
  }
}
