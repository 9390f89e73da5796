import type { Draft } from './draft';
import { Changes } from './editing/changes';
import { convert, formatsOf, readImplied } from './editing/conversions';
import { findWhatIsRedacted, isAmbiguous, isKeeping, spare } from './editing/redaction';
import { ONLY_OWNERS } from './notes';
import type { Edit, Part } from './parts';
import { PASSWORD_FOR_WHAT, WHICH_PAGES } from './questions';
import type { Clause, Word } from './reading/clauses';
import { says } from './reading/doubts';
import { isSecret } from './reading/terms';
import { FINDERS, rowOf } from './steps';
import type { StepRow } from './steps';
import { EVERY_DOCUMENT } from './topics';

/** Turns what was read into changes of the steps. */
export class Editor {
  readonly changes: Changes;

  constructor(
    readonly draft: Draft,
    used: Set<Word>,
    /** The documents have a password already. */
    readonly isLocked: boolean,
  ) {
    this.changes = new Changes(draft, used);
  }

  carryOut(parts: readonly Part[]): void {
    const formats = formatsOf(parts, this.changes);
    convert(formats, parts, this.changes);
    // "Before merging, rotate them": what stands beside another step comes after it.
    const isAhead = ({ clause }: Part): boolean => clause.opens && /^(?:before|after)$/.test(clause.joint);
    for (const part of [...parts.filter((each) => !isAhead(each)), ...parts.filter(isAhead)])
      this.#goThrough(part, parts);
    const isPlain = parts.every(
      ({ isClosed, isRefused, questions }) => !isClosed && !isRefused && questions.length === 0,
    );
    if (this.draft.length + this.draft.lengthBefore === 0 && isPlain)
      this.#guessFrom(parts.map(({ clause }) => clause));
    readImplied(formats, parts, this.changes);
    this.#placeRest(parts);
    this.#settle(parts);
  }

  /** Adds, drops and moves the steps that a clause names. */
  #goThrough(part: Part, parts: readonly Part[]): void {
    const { clause, steps, edits } = part;
    if (clause.joint === 'except' || this.#editByPlace(part, parts)) return;
    const drop = edits.find(({ edit }) => edit === 'drop')?.at;
    for (const [order, { row, at }] of steps.entries()) {
      // "Remove the merging", "the merging isn't needed"; "merge them, not …" wants it.
      const isDropped =
        drop !== undefined &&
        ((drop[0] ?? 0) < (at[0] ?? 0) ||
          (steps.length === 1 && (drop.length > 1 || drop[0] === clause.words.length - 1)));
      // "Lock the list, but don't lock the minutes"
      if (isDropped && this.draft.lengthBefore === 0 && this.changes.touched.includes(row.id))
        this.changes.told.push(EVERY_DOCUMENT);
      else if (isDropped || (clause.joint === 'instead' && order === 0)) this.#drop(row, clause);
      else if (/^(?:before|after)$/.test(clause.joint) && order === 0) this.#placeBeside(row, part);
      else this.changes.add(row, part);
    }
    if (steps.length === 0 && edits.some(({ edit }) => edit === 'apart')) this.changes.drop('merge-pdfs');
  }

  /** Gives the steps what the other clauses say, and spares what shall stay. */
  #placeRest(parts: readonly Part[]): void {
    const { changes } = this;
    const redacts = changes.touched.includes('redact-pdf');
    const kept = parts.filter(isKeeping);
    const others = parts.filter((part) => !isKeeping(part)).map(({ clause }) => clause);
    changes.isUnsure ||= redacts && parts.some((part, index) => isAmbiguous(part, parts[index - 1]));
    if (redacts) findWhatIsRedacted(others, changes);
    for (const clause of others) this.#placeLeftTerms(clause, kept.length > 0);
    for (const { clause } of kept) {
      spare(clause, changes);
      this.#placeLeftTerms(clause, true);
    }
  }

  /** Makes the steps fit together, and doubts what can't be meant like that. */
  #settle(parts: readonly Part[]): void {
    const { changes, draft } = this;
    const clauses = parts.map(({ clause }) => clause);
    // Without pages, these steps would take any.
    for (const id of ['delete-pages', 'split-pdf']) {
      if (!changes.touched.includes(id) || draft.valuesAt(draft.indexOf(id))['pageIndices']) continue;
      if (changes.stands(id)) changes.question ??= WHICH_PAGES;
      changes.drop(id);
    }
    this.#recogniseScans(clauses);
    const terms = clauses.flatMap(({ words }) => words).filter(({ term }) => term);
    const protect = draft.indexOf('protect-pdf');
    if (
      terms.some(({ term }) => term?.kind === 'rights') &&
      protect !== -1 &&
      !draft.valuesAt(protect)['ownerPassword']
    )
      changes.told.push(ONLY_OWNERS);
    // "They come with a password, Elm-4, I want them without one": every password needs its role.
    const secrets = terms.filter(({ term }) => isSecret(term));
    const locks = changes.touched.includes('protect-pdf');
    const hasBoth = locks && changes.touched.includes('unprotect-pdf');
    changes.isUnsure ||=
      secrets.some((word) => !changes.used.has(word)) ||
      (hasBoth ? secrets.length === 1 : locks && this.isLocked && draft.lengthBefore === 0);
  }

  /** "Full quality, please", "1-10, 11-25": a value alone may tell which step is meant. */
  #guessFrom(clauses: readonly Clause[]): void {
    const words = clauses.flatMap((clause) => clause.words);
    const isAsked =
      words.filter(({ term }) => term?.kind === 'pages').length > 1 ||
      words.some(({ meaning }) => ['want', 'only', 'keep', 'add'].includes(meaning));
    const ids = { quality: 'optimize-pdf', language: 'ocr-pdf', order: 'merge-pdfs', pages: 'split-pdf' };
    for (const { term } of words) {
      const row = rowOf(term && term.kind in ids ? ids[term.kind as keyof typeof ids] : '');
      if (!row || (term?.kind === 'pages' && !isAsked && !term.value.includes('|'))) continue;
      this.changes.isUnsure = true;
      this.changes.insert(row.id, {});
      for (const clause of clauses) this.#placeLeftTerms(clause);
      return;
    }
  }

  /** "… before merging": the step that was spoken of last stands there, whether the merging is new or not. */
  #placeBeside(row: StepRow, part: Part): void {
    const { changes, draft } = this;
    const id = changes.touched.findLast((each) => each !== row.id) ?? '';
    if (!changes.stands(row.id)) changes.add(row, part);
    const [from, to] = [draft.indexOf(id), draft.indexOf(row.id)];
    const isRight = part.clause.joint === 'before' ? from < to : from > to;
    if (from !== -1 && to !== -1 && !isRight) changes.move(from, to);
  }

  #drop(row: StepRow, clause: Clause): void {
    if (clause.words.some(({ term }) => term && ['pages', 'data', 'words'].includes(term.kind)))
      spare(clause, this.changes);
    else this.changes.drop(row.id === 'unprotect-pdf' && !this.changes.stands(row.id) ? 'protect-pdf' : row.id);
  }

  /** "Take step 2 out", "swap merging and compressing", "replace the merging by splitting". */
  #editByPlace(part: Part, parts: readonly Part[]): boolean {
    const { changes, draft } = this;
    const { clause, edits, steps } = part;
    const has = (edit: Edit): boolean => edits.some((each) => each.edit === edit);
    const numbered = clause.words.filter(({ term }) => term?.kind === 'step');
    const places = numbered
      .flatMap(({ term }) => term?.value.split(',').map(Number) ?? [])
      .map((number) => (number === -1 ? draft.length - 1 : number));
    const next = parts[parts.indexOf(part) + 1];
    const named = [...steps, ...(next?.clause.joint === 'and' ? next.steps : [])].map(({ row }) =>
      draft.indexOf(row.id),
    );
    const all = [...places, ...named];
    const [one = -1, other = -1] = all.length === 0 && draft.length === 2 ? [0, 1] : all;
    // "The other way round, z first" is about the documents, "first merge, the other way round" says it already.
    const isSorted = parts.some(
      (each) =>
        each.clause.words.some(({ term }) => term?.kind === 'order') || each.edits.some(({ edit }) => edit === 'first'),
    );
    if (has('swap') && one !== -1 && other !== -1 && !isSorted) draft.swap(one, other);
    else if (has('replace') && one !== -1 && steps[1]) {
      draft.remove(one);
      changes.insert(steps[1].row.id, { ...steps[1].row.usual }, one);
    } else if (places.length > 0 && has('drop')) draft.remove(...places);
    else if (places.length > 0 && (has('first') || has('last'))) changes.move(one, has('first') ? 0 : draft.length);
    else return false;
    for (const word of numbered) changes.used.add(word);
    return true;
  }

  /** "It's in German", "page 3 too": the latest step that has such a setting is meant, and wasn't given one yet. */
  #placeLeftTerms(clause: Clause, keeps = false): void {
    const { changes, draft } = this;
    for (const word of clause.words) {
      const { term } = word;
      if (!term || changes.used.has(word)) continue;
      const takes = (id: string): boolean => changes.takes(id, word);
      const row = rowOf(changes.touched.findLast(takes) ?? draft.ids.findLast(takes) ?? '');
      if (isSecret(term) && !changes.touched.some(takes) && new Set(draft.ids.filter(takes)).size > 1)
        changes.question = PASSWORD_FOR_WHAT;
      else if (row) {
        // "Mr. Berg called": blacked out is only what somebody wants black.
        changes.isUnsure ||=
          FINDERS.includes(row.id) && clause.words.some((other) => says(other) && !changes.used.has(other));
        const values = changes.valuesFor(row, clause);
        if (Object.keys(values).length > 0) changes.grow(draft.indexOf(row.id), values, clause);
      } else if (isSecret(term) && term.value) this.#askWhose(clause);
      // "Berg is still there"
      else if (term.kind === 'name' && changes.stands('redact-pdf') && !keeps) {
        findWhatIsRedacted([clause], changes);
        changes.isUnsure = true;
      }
    }
  }

  /** A password without a wish locks the documents of a new workflow; later it may as well be the one that they have. */
  #askWhose(clause: Clause): void {
    const protect = rowOf(this.isLocked ? 'unprotect-pdf' : 'protect-pdf');
    if ((this.draft.lengthBefore > 0 && !this.isLocked) || !protect) this.changes.question = PASSWORD_FOR_WHAT;
    else this.changes.insert(protect.id, { ...protect.usual, ...this.changes.valuesFor(protect, clause) });
  }

  /** Nothing is found in a scan before its text is recognised. */
  #recogniseScans(clauses: readonly Clause[]): void {
    const isScanned = clauses.some(({ text }) => /(?<!\b(?:not|no) )\bscan/.test(text));
    const reads = this.draft.ids.some((id) => rowOf(id)?.readsText);
    if (!isScanned || !reads || this.changes.stands('ocr-pdf')) return;
    this.changes.insert('ocr-pdf', {}, 0);
    for (const clause of clauses) this.#placeLeftTerms(clause);
  }
}
