import type { Draft } from './draft';
import {
  FOR_RIGHTS,
  REMOVING,
  RIGHTS,
  TWO_DOCUMENTS,
  isAboutData,
  isContrast,
  isKeeping,
  isNegated,
  isTurning,
  wordAt,
} from './intent';
import {
  ANYBODY,
  NO_EXCEPTIONS,
  NO_LIMIT,
  ONLY_OWNERS,
  PAGES_BY_NUMBER,
  SPARED,
  SPLIT_LAST,
  WHICH_PAGES,
  inFullOnly,
} from './notes';
import type { Edit, Part } from './parts';
import { FROM_WHAT, PASSWORD_FOR_WHAT, REDACT_WHAT } from './questions';
import type { QuestionRow } from './questions';
import type { Clause, Word } from './reading/clauses';
import { PERSONAL } from './reading/personal-data';
import { says } from './reading/doubts';
import { formatsIn } from './reading/formats';
import type { Format } from './reading/formats';
import { INSTEAD, NONE, grownBy, jointOf, settingOf } from './settings';
import { FINDERS, rowOf } from './steps';
import type { StepRow, Values } from './steps';
import { EVERY_DOCUMENT, NO_PASSWORD } from './topics';

/** What makes PDFs of a kind of file, and what makes such files of PDFs. */
const CONVERTING: Readonly<Record<Format['kind'], readonly [from: string, into: string]>> = {
  pdf: ['', ''],
  office: ['office-to-pdf', 'pdf-to-office'],
  picture: ['image-to-pdf', 'pdf-to-image'],
  misc: ['misc-to-pdf', ''],
};

/** “Anna Berg”, who may also stand there as “Ms Berg”. */
const FULL_NAME = /^\p{Lu}\p{L}+ \p{Lu}\p{L}+$/u;
/** Steps that take nothing but PDFs, and that nobody asks for on the way to another format. */
const NEEDS_PDF = ['pdf-to-pdfa', 'protect-pdf', 'set-pdf-properties', 'merge-pdfs'];

const STRONGER = /\b(?:more|still|further|even)\b/;

/** Turns what was read into changes of the steps. Every word that a change rests on counts as understood. */
export class Editor {
  readonly told: string[] = [];
  /** What was asked for and is there already. */
  readonly unchanged: string[] = [];
  question: QuestionRow | undefined;
  /** The changes rest on a guess. */
  isUnsure = false;
  /** Steps that this message speaks of, the latest last. */
  readonly #touched: string[] = [];
  /** Settings that this message gives: "ocr-pdf language". */
  readonly #given = new Set<string>();
  #limitsRights = false;
  #hasSecret = false;
  /** What can't stand beside a step that may still go. */
  readonly #late: { id: string; values: Values }[] = [];
  /** "The other way round, z first" is about the documents. */
  #sorts = false;
  /** Clauses that ask for other steps, or for what no step does: nothing in them is to be blacked out. */
  readonly #busy = new Set<Clause>();
  /** Somebody wants the documents open, and a password only for what others may do. */
  #opensFreely = false;

  constructor(
    readonly draft: Draft,
    readonly used: Set<Word>,
    /** The documents have a password already. */
    readonly isLocked: boolean,
  ) {}

  carryOut(parts: readonly Part[]): void {
    const clauses = parts.map(({ clause }) => clause);
    this.#limitsRights = clauses.some(({ words }) => words.some(({ term }) => term?.kind === 'rights'));
    this.#opensFreely = FOR_RIGHTS.test(clauses.map(({ text }) => text).join(' '));
    this.#hasSecret = clauses.some(({ words }) => words.some(({ term }) => term?.kind === 'secret'));
    this.#sorts = clauses.some(({ words }) => words.some(({ term }) => term?.kind === 'order'));
    const formats = formatsIn(
      parts
        .filter((part) => !part.isImpossible && !part.edits.some(({ edit }) => edit === 'keep'))
        .map(({ clause }) => clause),
    ).filter(({ kind, word }) => {
      // "Pictures to PDF" is a step's name, and says what they are all the same.
      const isNamed = parts.some(({ steps }) => steps.some(({ row }) => row.id === CONVERTING[kind][0]));
      return kind === 'pdf' || isNamed || !this.used.has(word);
    });
    this.#convert(
      formats,
      parts.some(({ steps }) => steps.some(({ row }) => NEEDS_PDF.includes(row.id))),
    );
    this.#goThrough(parts);
    this.#readImplied(formats, parts);
    this.#placeRest(parts);
    this.#settle(parts);
  }

  /** Adds, drops and moves the steps that are named, clause by clause. */
  #goThrough(parts: readonly Part[]): void {
    const isLost = parts.some(({ told }) => told.includes(NO_PASSWORD));
    let isDropping = false;
    let ahead: { row: StepRow; part: Part; side: 'before' | 'after' } | undefined;
    for (const [index, part] of parts.entries()) {
      const { clause, steps, edits } = part;
      if (part.isRefused || steps.some(({ row }) => row.id !== 'redact-pdf')) this.#busy.add(clause);
      if (clause.joint === 'except' || this.#editByPlace(part, parts[index + 1])) continue;
      const drop = edits.find(({ edit }) => edit === 'drop')?.at;
      // "Don't merge or split", "remove the merging and the splitting".
      const goesOn =
        clause.joint === 'or' || (clause.joint === 'and' && /(?:ing|ion)$/.test(wordAt(clause, steps[0]?.at[0])));
      isDropping = drop !== undefined || (isDropping && goesOn);
      const side = clause.joint === 'before' || clause.joint === 'after' ? clause.joint : undefined;
      for (const [order, { row, at }] of steps.entries()) {
        const [position = 0] = at;
        // "Remove the merging", "the merging isn't needed"; "merge them, not …" wants it.
        const isDropped =
          (steps.length === 1 &&
            this.draft.lengthBefore > 0 &&
            position === 0 &&
            /^\w+ (?:off|out)$/.test(clause.text)) ||
          (isDropping &&
            !isTurning(clause, drop?.[0], position) &&
            (!drop ||
              (drop[0] ?? 0) < position ||
              (steps.length === 1 && (drop.length > 1 || drop[0] === clause.words.length - 1))));
        // "Nobody knows the password"
        if (row.id === 'unprotect-pdf' && isLost) continue;
        // "Lock the list, but don't lock the minutes"
        if (isDropped && this.draft.lengthBefore === 0 && this.#touched.includes(row.id)) this.#tellEveryDocument();
        else if (isDropped || (clause.joint === 'instead' && order === 0)) this.#drop(row, clause);
        else if (side && clause.opens && order === 0) ahead = { row, part, side };
        else if (side && order === 0) this.#placeBeside(row, part, side);
        else {
          this.#add(row, part);
          if (ahead) this.#placeBeside(ahead.row, ahead.part, ahead.side);
          ahead = undefined;
        }
      }
      if (steps.length > 0) continue;
      // "Also rotate them, before that."
      if (side && /^(?:that|this|it)$/.test(clause.text)) this.#moveUp(this.#touched.at(-1));
      if (edits.some(({ edit }) => edit === 'apart')) this.#dropStep('merge-pdfs');
      // "No password, please."
      if (drop && clause.words.some(({ meaning }) => meaning === 'password')) this.#dropStep('protect-pdf');
    }
  }

  /** What the documents are may be all that somebody says of their conversion. */
  #readImplied(formats: readonly Format[], parts: readonly Part[]): void {
    // "The invitation is Word. All in one file."
    const isImplied =
      this.draft.lengthBefore === 0 && this.#touched.length > 0 && !this.#touched.includes('watermark-pdf');
    if (isImplied)
      this.#readFrom(
        formats.filter(
          ({ clause, role, word }) =>
            (role === 'source' ||
              (role === 'unclear' && (clause.words.length === 1 || this.#touched.includes('merge-pdfs')))) &&
            !this.used.has(word),
        ),
      );
    // "The floor plan is a JPEG"
    if (this.draft.lengthBefore > 0 && parts.every(({ steps }) => steps.length === 0))
      this.#readFrom(
        formats.filter(
          ({ clause, kind, role, word }) =>
            role === 'source' &&
            !this.#turnsInto(kind) &&
            (clause.words.at(-1) === word || /\b(?:also|too|in there|inside|missing)\b/.test(clause.text)),
        ),
      );
  }

  /** Gives the steps what the other clauses say, and spares what shall stay. */
  #placeRest(parts: readonly Part[]): void {
    const clauses = parts.map(({ clause }) => clause);
    // "E-mails but no phones" may want them readable or gone.
    this.isUnsure ||= parts.some((part, index) => {
      const before = parts[index - 1];
      return /^no /.test(part.clause.text) && before !== undefined && isContrast(before, part);
    });
    if (TWO_DOCUMENTS.test(clauses.map(({ text }) => text).join(' '))) this.#tellEveryDocument();
    const kept = parts.filter(isKeeping);
    const others = parts.filter((part) => !isKeeping(part) && !isAboutData(part)).map(({ clause }) => clause);
    this.isUnsure ||=
      this.#touched.includes('redact-pdf') && parts.some((part) => !isKeeping(part) && isAboutData(part));
    if (this.#touched.includes('redact-pdf'))
      this.#findWhatIsRedacted(others.filter((clause) => !this.#busy.has(clause)));
    others.forEach((clause) => this.#placeLeftTerms(clause));
    for (const { clause } of kept) {
      // "Lang instead of Kurz", where nothing was made of Lang
      this.isUnsure ||= clause.joint === 'instead' && this.#touched.length === 0;
      this.#spare(clause);
      this.#placeLeftTerms(clause);
    }
  }

  /** Makes the steps fit together, and doubts what can't be meant like that. */
  #settle(parts: readonly Part[]): void {
    const clauses = parts.map(({ clause }) => clause);
    // "Take the lock off and make it Word"
    for (const { id, values } of this.#late.splice(0)) this.#insert(id, values, undefined, true);
    this.#askForPages();
    this.#recogniseScans(parts);
    this.#keepOnly(clauses);
    const protect = this.draft.indexOf('protect-pdf');
    if (this.#limitsRights && protect !== -1 && !this.draft.valuesAt(protect)['ownerPassword'])
      this.told.push(ONLY_OWNERS);
    // "They come with a password, Elm-4, I want them without one."
    const hasBoth = ['protect-pdf', 'unprotect-pdf'].every((id) => this.#touched.includes(id));
    const secrets = clauses.flatMap(({ words }) => words.filter(({ term }) => term?.kind === 'secret'));
    if (hasBoth && secrets.length === 1) this.isUnsure = true;
    // Every password needs its role, and every right its place.
    const isOpen = secrets.some((word) => !this.used.has(word)) || (secrets.length > 1 && !hasBoth);
    const leavesRights = secrets.length > 0 && !this.#limitsRights && clauses.some(({ text }) => RIGHTS.test(text));
    const locksAgain =
      this.isLocked && this.#touched.includes('protect-pdf') && !hasBoth && this.draft.lengthBefore === 0;
    this.isUnsure ||= isOpen || leavesRights || locksAgain;
  }

  #tellEveryDocument(): void {
    this.told.push(EVERY_DOCUMENT);
    this.isUnsure = true;
  }

  /** The converting steps follow from what the documents are and what they are to become. */
  #convert(all: readonly Format[], needsPdf: boolean): void {
    const isSource = ({ kind, role, isWeak }: Format): boolean =>
      role === 'target' &&
      isWeak === true &&
      kind !== 'pdf' &&
      this.draft.lengthBefore === 0 &&
      (needsPdf || all.some((other) => other.kind === 'pdf' && other.role === 'target'));
    const formats = all.map((format) => (isSource(format) ? { ...format, role: 'source' as const } : format));
    const target =
      formats.findLast(({ role }) => role === 'target') ??
      formats.find(({ role, kind }) => role === 'unclear' && this.#turnsInto(kind)) ??
      // "I have Word files. PDF please"
      formats.find(
        ({ role, kind }) =>
          role === 'unclear' &&
          kind === 'pdf' &&
          formats.some((other) => other.role === 'source' && other.kind !== 'pdf'),
      );
    // "I don't need Word, PDF is enough"
    for (const { kind, role, word } of formats) {
      const isUnwanted = role === 'rejected' && this.draft.lengthBefore > 0 && (target?.kind ?? 'pdf') === 'pdf';
      if (isUnwanted && this.draft.indexOf(CONVERTING[kind][1]) !== -1) {
        this.#dropStep(CONVERTING[kind][1]);
        this.used.add(word);
      }
    }
    if (!target) {
      if (needsPdf) this.#readFrom(formats.filter(({ role }) => role === 'source'));
      return;
    }
    const [, into] = CONVERTING[target.kind];
    const standing = this.draft.indexOf(into);
    if (standing !== -1) this.#update(standing, target.value ? { to: target.value } : {});
    // "As PDF, not Word" tells that they are in Word; "the slides are PDFs, I need PowerPoint" has no slides.
    const sources = formats.filter(({ kind, role, value }) => {
      const isOther = kind !== target.kind || value !== target.value;
      return isOther && (role === 'source' || role === 'unclear' || (role === 'rejected' && target.kind === 'pdf'));
    });
    if (standing === -1) {
      this.#readFrom(sources);
      if (into) this.#insert(into, target.value ? { to: target.value } : {});
    }
    for (const { word } of formats) this.used.add(word);
    const isOpen =
      target.kind === 'pdf' && sources.length === 0 && target.clause.words.some(({ meaning }) => meaning === 'convert');
    if (isOpen) this.question = FROM_WHAT;
  }

  /** "It's Excel" changes a step that makes Word files. */
  #turnsInto = (kind: Format['kind']): boolean => this.draft.indexOf(CONVERTING[kind][1]) !== -1;

  /** Other steps only take PDFs. */
  #readFrom(sources: readonly Format[]): void {
    for (const { kind, word } of sources) {
      const [id] = CONVERTING[kind];
      if (id && this.draft.indexOf(id) === -1) this.#insert(id, {});
      this.used.add(word);
    }
  }

  #add(row: StepRow, { clause, edits }: Part): void {
    const { draft } = this;
    const has = (edit: Edit): boolean => edits.some((each) => each.edit === edit);
    const hasSecret = clause.words.some(({ term }) => term?.kind === 'secret');
    // What the workflow itself locks needs no unlocking.
    if (
      row.id === 'unprotect-pdf' &&
      draft.indexOf('protect-pdf') !== -1 &&
      draft.indexOf(row.id) === -1 &&
      !hasSecret
    ) {
      // "It asks for the password twice" wants it explained.
      if (REMOVING.test(clause.text)) this.#dropStep('protect-pdf');
      return;
    }
    // "There is no password on them"
    if (row.id === 'unprotect-pdf' && draft.indexOf(row.id) !== -1 && /\bno password\b/.test(clause.text)) {
      this.#dropStep(row.id);
      return;
    }
    // "Bundled, and without any password" is about the result.
    const isUnneeded =
      row.id === 'unprotect-pdf' &&
      draft.lengthBefore === 0 &&
      !this.#hasSecret &&
      /\b(?:without|no)\b/.test(clause.text);
    if (isUnneeded) return;
    if (!draft.offers(row.id)) {
      this.told.push(`This version has no step that ${row.does}.`);
      return;
    }
    // "As PNG, page 2 only": that page belongs to what was asked for before.
    const takesPages = (id: string): boolean => id !== row.id && rowOf(id)?.takes?.pages !== undefined;
    const isOfOther =
      [...this.#touched, ...draft.ids].some(takesPages) ||
      /\b(?:on|for|in) (?:the )?(?:only |just )?(?:first |last )?page\b/.test(clause.text);
    if (row.id === 'split-pdf' && INSTEAD.test(clause.text) && isOfOther) return;
    this.#touched.push(row.id);
    const standing = has('another') ? -1 : draft.indexOf(row.id);
    const values = this.#valuesFor(row, clause);
    // "Take pages 1 to 3 out and make a new file" may want them or not.
    this.isUnsure ||= row.id === 'split-pdf' && this.#given.has('delete-pages pageIndices');
    // "Page 1 of each" is another one after the merging.
    const merging =
      row.takes?.pages !== undefined && (clause.joint !== 'next' || clause.opens) ? this.#newMerging() : undefined;
    const place = has('first') ? 0 : has('last') ? draft.length : merging;
    if (standing === -1) this.#insert(row.id, { ...row.usual, ...values }, place);
    else if (Object.keys(values).length > 0) this.#grow(standing, values, clause);
    else if (place !== undefined) this.#move(standing, place);
    else if (STRONGER.test(clause.text) && row.id === 'optimize-pdf') this.#update(standing, row.usual ?? {});
    else this.unchanged.push(`“${draft.nameOf(row.id)}” is one of the steps already: open its settings to change it.`);
  }

  /** Where the merging stands that this message has added. */
  #newMerging(): number | undefined {
    return this.#touched.includes('merge-pdfs') && this.draft.lengthBefore === 0
      ? this.draft.indexOf('merge-pdfs')
      : undefined;
  }

  #insert(id: string, values: Values, place?: number, isLate = false): void {
    // "Only page 1 of each, then all in one"
    if (id === 'merge-pdfs' && this.#touched.includes('split-pdf') && this.draft.lengthBefore === 0) {
      this.told.push(SPLIT_LAST);
      this.isUnsure = true;
      return;
    }
    const blocker = this.draft.blockerOf(id);
    if (blocker && !isLate) {
      this.#late.push({ id, values });
      return;
    }
    if (blocker) {
      const [name, other] = [id, blocker].map((each) => this.draft.nameOf(each));
      this.told.push(`“${name}” and “${other}” can’t stand in one workflow, so I left the first one out.`);
      return;
    }
    const { page_index: pages = '', ...others } = values;
    // Each page takes a step of its own.
    for (const page of pages.split(',')) this.draft.add(id, { ...others, ...(page && { page_index: page }) }, place);
    if (!this.#touched.includes(id)) this.#touched.push(id);
  }

  #grow(index: number, values: Values, clause: Clause): void {
    const row = rowOf(this.draft.ids[index] ?? '');
    this.#update(index, row ? grownBy(row, this.draft.valuesAt(index), values, clause) : values);
  }

  #update(index: number, values: Values): void {
    this.draft.update(index, values);
    this.#touched.push(this.draft.ids[index] ?? '');
  }

  /** "… before merging": the step that was spoken of last stands there, whether the merging is new or not. */
  #placeBeside(row: StepRow, part: Part, side: 'before' | 'after'): void {
    const id = this.#touched.findLast((each) => each !== row.id);
    if (this.draft.indexOf(row.id) === -1) this.#add(row, part);
    const [from, to] = [this.draft.indexOf(id ?? ''), this.draft.indexOf(row.id)];
    const isRight = side === 'before' ? from < to : from > to;
    if (from !== -1 && to !== -1 && !isRight) this.#move(from, to);
  }

  #move(from: number, to: number): void {
    const before = this.draft.ids;
    this.draft.move(from, to);
    if (before.join() === this.draft.ids.join()) {
      const id = before[from] ?? '';
      const reason = id === 'protect-pdf' ? 'no step can change a locked document' : 'other steps need what it makes';
      this.told.push(`“${this.draft.nameOf(id)}” has to stand where it is: ${reason}.`);
    }
  }

  #moveUp(id = ''): void {
    const index = this.draft.indexOf(id);
    if (index > 0) this.#move(index, index - 1);
  }

  #drop(row: StepRow, clause: Clause): void {
    if (clause.words.some(({ term }) => term && ['pages', 'data', 'words'].includes(term.kind))) this.#spare(clause);
    else this.#dropStep(row.id === 'unprotect-pdf' && this.draft.indexOf(row.id) === -1 ? 'protect-pdf' : row.id);
  }

  #dropStep(id: string): void {
    const index = this.draft.indexOf(id);
    if (index !== -1) this.draft.remove(index);
  }

  /** "Take step 2 out", "swap merging and compressing", "replace the merging by splitting". */
  #editByPlace({ clause, edits, steps }: Part, next: Part | undefined): boolean {
    const numbered = clause.words.filter(({ term }) => term?.kind === 'step');
    const numbers = numbered.flatMap(({ term }) => term?.value.split(',').map(Number) ?? []);
    const places = numbers.map((number) => (number === -1 ? this.draft.length - 1 : number));
    const has = (edit: Edit): boolean => edits.some((each) => each.edit === edit);
    const named = [...steps, ...(next?.clause.joint === 'and' ? next.steps : [])].map(({ row }) =>
      this.draft.indexOf(row.id),
    );
    const isBoth = places.length + named.length === 0 && this.draft.length === 2;
    const [one = -1, other = -1] = isBoth ? [0, 1] : places.length > 0 ? places : named;
    if (has('swap') && one !== -1 && other !== -1 && !this.#sorts) this.draft.swap(one, other);
    else if (has('replace') && one !== -1 && steps[1]) {
      this.draft.remove(one);
      this.#insert(steps[1].row.id, { ...steps[1].row.usual }, one);
    } else if (places.length > 0 && has('drop')) this.draft.remove(...places);
    else if (places.length > 0 && (has('first') || has('last'))) this.#move(one, has('first') ? 0 : this.draft.length);
    else return false;
    for (const word of numbered) this.used.add(word);
    return true;
  }

  /** The settings that a clause gives to a step. */
  #valuesFor(row: StepRow, clause: Clause): Values {
    const values: Record<string, string> = {};
    for (const [position, word] of clause.words.entries()) {
      const { term } = word;
      const taken = term && row.takes?.[term.kind];
      if (!term || taken === undefined || this.used.has(word)) continue;
      // Rights take a password of their own.
      const name =
        taken === 'userPassword' && (this.#opensFreely || (this.#limitsRights && !/\bopen/.test(clause.text)))
          ? 'ownerPassword'
          : taken;
      if (name === 'ownerPassword' && !this.#opensFreely) {
        this.told.push(ANYBODY);
        this.isUnsure = true;
      }
      const isList = row.lists?.includes(name) === true;
      const isRejected = isNegated(clause, position) && !isList;
      if (this.#given.has(`${row.id} ${name}`) && !isList && !isRejected) continue;
      this.used.add(word);
      if (term.kind === 'limit') this.told.push(NO_LIMIT);
      this.isUnsure ||= term.isGuess === true;
      if (row.id === 'watermark-pdf' && (term.kind === 'text' || term.kind === 'name')) {
        this.told.push(`A watermark is an image here: choose one that shows “${term.value}”.`);
      }
      if (row.id === 'extract-text-bounding-boxes' && !isRejected && FULL_NAME.test(term.value)) {
        this.told.push(inFullOnly(term.value));
      }
      // "German, not Dutch"; but "not on page 1" names no page.
      if (isRejected && term.kind === 'pages') {
        this.told.push(NO_EXCEPTIONS);
        this.isUnsure = true;
      }
      if (isRejected || !name) continue;
      const value = settingOf(row, term, clause, this.draft.valuesAt(this.draft.indexOf(row.id))[name]);
      if (value === '') {
        if (term.kind === 'pages') this.told.push(PAGES_BY_NUMBER);
        this.isUnsure = true;
        continue;
      }
      this.#given.add(`${row.id} ${name}`);
      values[name] = values[name] && isList ? `${values[name]}${jointOf(row)}${value}` : value;
    }
    return Object.fromEntries(Object.entries(values).map(([name, value]) => [name, value === NONE ? '' : value]));
  }

  /** Redact blacks out what the steps in front of it have found. */
  #findWhatIsRedacted(clauses: readonly Clause[]): void {
    const hasNames = clauses.some(({ words }) =>
      words.some(({ term }) => term?.kind === 'words' || term?.kind === 'name'),
    );
    for (const id of FINDERS) {
      const row = rowOf(id);
      const [list = ''] = row?.lists ?? [];
      const listed = row ? clauses.map((clause) => this.#valuesFor(row, clause)[list] ?? '') : [];
      // "No personal data: names, addresses" tells which.
      const kinds = listed.filter((value) => value !== PERSONAL.value);
      const found = kinds.join(',').split(',').filter(Boolean).length > 1 ? kinds : listed;
      // "The names of these kids: Mia and Jonas" are two, not all.
      const all = found
        .join(',')
        .split(',')
        .filter((value) => value && !(value === 'NAME' && hasNames));
      if (all.length === 0) continue;
      const standing = this.draft.indexOf(id);
      const values = { [list]: [...new Set(all)].join(',') };
      if (standing === -1) this.draft.add(id, values, this.draft.indexOf('redact-pdf'));
      else if (row && clauses[0])
        this.draft.update(standing, grownBy(row, this.draft.valuesAt(standing), values, clauses[0]));
    }
    if (!FINDERS.some((id) => this.draft.indexOf(id) !== -1)) this.question = REDACT_WHAT;
  }

  /** "It's in German", "page 3 too": the latest step that has such a setting is meant, and wasn't given one yet. */
  #placeLeftTerms(clause: Clause): void {
    for (const word of clause.words) {
      const { term } = word;
      if (!term || this.used.has(word)) continue;
      const takes = (id: string): boolean => {
        const row = rowOf(id);
        const name = row?.takes?.[term.kind];
        return (
          name !== undefined &&
          this.draft.indexOf(id) !== -1 &&
          (row?.lists?.includes(name) === true || !this.#given.has(`${id} ${name}`))
        );
      };
      const row = rowOf(this.#touched.findLast(takes) ?? this.draft.ids.findLast(takes) ?? '');
      const isOpen =
        term.kind === 'secret' && !this.#touched.some(takes) && new Set(this.draft.ids.filter(takes)).size > 1;
      if (isOpen) this.question = PASSWORD_FOR_WHAT;
      else if (row) {
        // "Lock it with my birthday", "Mr. Berg called": blacked out is only what somebody wants black.
        const isFound = FINDERS.includes(row.id);
        if (isFound && this.#busy.has(clause)) continue;
        this.isUnsure ||= isFound && clause.words.some((other) => says(other) && !this.used.has(other));
        const index = this.draft.indexOf(row.id);
        const values = this.#valuesFor(row, clause);
        if (Object.keys(values).length > 0) this.#grow(index, values, clause);
      } else if (term.kind === 'secret' && term.value) this.#askWhose(clause);
    }
  }

  /** A password without a wish locks the documents of a new workflow; later it may as well be the one that they have. */
  #askWhose(clause: Clause): void {
    const protect = rowOf(this.isLocked ? 'unprotect-pdf' : 'protect-pdf');
    if (this.draft.lengthBefore > 0 || !protect) this.question = PASSWORD_FOR_WHAT;
    else this.#insert(protect.id, { ...protect.usual, ...this.#valuesFor(protect, clause) });
  }

  /** "The dates can stay", "don't delete page 3": takes out of the lists what was spoken of. */
  #spare(clause: Clause): void {
    const isSome = clause.words.some(({ weight, term }) => weight === 'some' || term?.kind === 'name');
    for (const [index, id] of [...this.draft.ids.entries()].reverse()) {
      const row = rowOf(id);
      const [list] = row?.lists ?? [];
      if (!row || !list) continue;
      // "Page 2, not page 1."
      const not = clause.words.findIndex(({ text }, place) => /^not$/i.test(text) && clause.words[place - 1]?.term);
      const terms = clause.words.filter(
        ({ term }, place) =>
          (place > not || not === clause.words.length - 1) && term && row.takes?.[term.kind] === list,
      );
      const spared = terms.flatMap(({ term }) => (term ? settingOf(row, term, clause, undefined).split(',') : []));
      const old = this.draft.valuesAt(index)[list]?.split(',') ?? [];
      const rest = old.filter(
        (value) => !spared.includes(value) && !(list === 'texts' && clause.text.includes(value.toLowerCase())),
      );
      // The search can't tell some names from others.
      const isGuess =
        list === 'piiTypes' &&
        old.includes('NAME') &&
        ((isSome && (this.draft.lengthBefore > 0 || clause.words.some(({ term }) => term))) ||
          /\bnot all\b/.test(clause.text));
      if (isGuess) this.told.push(SPARED);
      this.isUnsure ||= isGuess;
      for (const word of row.readsText && !isGuess ? clause.words : terms) this.used.add(word);
      if (rest.length === old.length) continue;
      if (rest.length > 0) this.draft.update(index, { [list]: rest.join(',') });
      else this.draft.remove(index);
    }
    if (!FINDERS.some((id) => this.draft.indexOf(id) !== -1)) this.#dropStep('redact-pdf');
  }

  /** Without pages, these steps would take any. */
  #askForPages(): void {
    for (const id of ['delete-pages', 'split-pdf']) {
      const index = this.draft.indexOf(id);
      if (index === -1 || this.draft.valuesAt(index)['pageIndices'] || !this.#touched.includes(id)) continue;
      this.draft.remove(index);
      this.told.push(WHICH_PAGES);
    }
  }

  /** "We only need the merging": the other steps can go. */
  #keepOnly(clauses: readonly Clause[]): void {
    const { ids, lengthBefore, calls } = this.draft;
    const isOnly =
      lengthBefore > 1 &&
      calls.length === 0 &&
      clauses.some(({ text, words }) => /\bonly\b/.test(text) && !words.some(({ term }) => term));
    if (!isOnly || this.#touched.length === 0 || this.#touched.includes('redact-pdf')) return;
    this.isUnsure = true;
    this.draft.remove(...ids.flatMap((id, index) => (this.#touched.includes(id) ? [] : index)));
  }

  /** Nothing is found in a scan before its text is recognised. */
  #recogniseScans(parts: readonly Part[]): void {
    const isScanned = parts.some(({ clause }) => /\bscan/.test(clause.text));
    const reads = this.draft.ids.some((id) => rowOf(id)?.readsText);
    if (!isScanned || !reads || this.draft.indexOf('ocr-pdf') !== -1) return;
    this.#insert('ocr-pdf', {}, 0);
    for (const { clause } of parts) this.#placeLeftTerms(clause);
  }
}
