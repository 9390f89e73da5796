import { LIKELY } from './certainty';
import type { Draft } from './draft';
import { Changes } from './editing/changes';
import { hide, spare } from './editing/things';
import { read } from './meaning/reader';
import { chanceToStay, choiceIn, stepsTo } from './message';
import type { Message } from './message';
import {
  ARCHIVE_OPEN,
  CLOCKWISE,
  ONE_KIND_ONLY,
  ONLY_OWNERS,
  OTHER_LANGUAGE,
  SPLIT_IS_LAST,
  STAMP_SETTINGS,
} from './notes';
import { FROM_WHAT, PAGES_OF_WHAT, PASSWORD_FOR_WHAT, WHICH_PAGES, WHO_NEEDS_PASSWORD } from './questions';
import { DOCUMENT_KINDS } from './reading/document-kinds';
import { isSpared, saidWith } from './reading/spared';
import { isSecret } from './reading/terms';
import type { Term } from './reading/terms';
import { LOCKS, STEP_ROWS, rowOf } from './steps';

const MAKE_PDFS = ['office-to-pdf', 'image-to-pdf', 'misc-to-pdf'];
const RETURNS = ['office-to-pdf', 'pdf-to-office'];
const NEEDS_PAGES = ['delete-pages', 'split-pdf'];

/** "Page 2 of every file", "the first page from all letters" */
const OF_EACH = new RegExp(
  String.raw`\b(?:each|every)\b(?! (?:\w+ )?pages?\b)|\b(?:of|from|in|on|off) (?:(?:all|both|the|my|our|these|those|of) )*(?:them|${DOCUMENT_KINDS}s|files|documents|pdfs)\b`,
  'i',
);
const OF_MERGED =
  /\b(?:merged|joined|combined|whole|final|finished|big|resulting) (?:\w+ )?(?:one|file|pdf|document|result)\b/i;
const REMOVES = /\b(?:no need|kick|take|throw|remove|delete|drop|skip|without|out|away|off|gone?)\b/i;
const [TO_FRONT, TO_END] = [/\b(?:first|start|beginning|front|top)\b/i, /\b(?:last|end)\b/i];

const WRITER = /\b(?:authors?|names?|who|wrote|written|made|by|creator)\b/i;

/** Changes the steps as a message says. */
export class Editor {
  readonly changes: Changes;
  /** The steps that it wants to be there, in the order in which they do their work. */
  readonly #wanted: readonly string[];

  constructor(
    private readonly draft: Draft,
    private readonly message: Message,
  ) {
    this.changes = new Changes(draft);
    const wanted = [...stepsTo('add', message), ...stepsTo('change', message)];
    // Nobody makes PDFs of Word files to make Word files of them.
    // "They lock it with Elm#4, remove that": one password opens or locks, but not both.
    const pairs = message.terms.filter(isSecret).length === 1 ? [RETURNS, LOCKS] : [RETURNS];
    const isBack = (id: string): boolean =>
      pairs.some(
        (pair) =>
          pair.includes(id) &&
          pair.every((each) => wanted.includes(each) && chanceToStay(message, each) >= chanceToStay(message, id)),
      );
    this.changes.isUnsure = LOCKS.some(isBack);
    this.#wanted = STEP_ROWS.flatMap(({ id }) => (wanted.includes(id) && !isBack(id) ? id : []));
  }

  /** Answers the values that no step has taken. */
  carryOut(): readonly Term[] {
    const { changes, message } = this;
    if (!this.#editByPlace()) for (const id of stepsTo('remove', message)) changes.drop(id);
    for (const id of this.#wanted) if (id !== 'redact-pdf') this.#give(id);
    if (this.#wanted.includes('redact-pdf')) hide(message, changes);
    this.#askForFiles();
    this.#check();
    return message.terms.filter((term) => !changes.used.has(term));
  }

  /** "Take step 2 out", "step 3 should be first" */
  #editByPlace(): boolean {
    const { changes, draft, message } = this;
    const terms = message.terms.filter(({ kind }) => kind === 'step');
    const places = terms
      .flatMap(({ value }) => value.split(',').map(Number))
      .map((place) => (place === -1 ? draft.length - 1 : place));
    const [one] = places;
    if (one === undefined) return false;
    for (const term of terms) changes.used.add(term);
    if (REMOVES.test(message.text)) draft.remove(...places);
    else if (TO_FRONT.test(message.text)) draft.move(one, 0);
    else if (TO_END.test(message.text)) draft.move(one, draft.length);
    return true;
  }

  /** Adds a step, or changes the one that stands, with the values that are for it. */
  #give(id: string): void {
    const { changes, draft, message } = this;
    const row = rowOf(id);
    if (!row) return;
    if (!draft.blockOf(id)) {
      changes.told.push(`This version has no step that ${row.does}.`);
      return;
    }
    const own = message.terms.filter((term) => row.takes?.[term.kind] !== undefined && this.#isFor(id, term));
    // "They are on page 4 now, 2 can stay"
    const spared = id === 'delete-pages' ? own.filter((term) => isSpared(term, message.text)) : [];
    if (id === 'set-pdf-properties' && own.length === 0) this.#takeOnlyName(own);
    const at = draft.indexOf(id);
    const kept = at === -1 && spared.length === own.length ? [] : spared;
    const terms = own.filter((term) => !kept.includes(term));
    const choice = row.chooses && choiceIn(message, id, row.chooses);
    const values = {
      ...changes.valuesFor(row, terms, message),
      ...(row.chooses && choice && { [row.chooses]: choice }),
    };
    if (at === -1) changes.insert(id, { ...row.usual, ...values });
    else changes.grow(at, values, message);
    spare(kept, message.text, changes);
    if (at === -1 && id === 'rotate-pdf' && !choice) changes.told.push(CLOCKWISE);
  }

  /** "We are called Maison Orlane now": the only name or quoted text must be what the properties shall say. */
  #takeOnlyName(own: Term[]): void {
    const { changes, message } = this;
    const [only, ...others] = message.terms.filter(({ kind }) => kind === 'name' || kind === 'text');
    if (!only || others.length > 0) return;
    own.push({ ...only, kind: WRITER.test(message.text) ? 'author' : 'title', isGuess: true });
    changes.used.add(only);
  }

  /** Of several steps that could take a value, the one that the words around it speak of. */
  #isFor(id: string, term: Term): boolean {
    const rivals = this.#wanted.filter((other) => rowOf(other)?.takes?.[term.kind] !== undefined);
    if (rivals.length < 2) return true;
    const near = { readings: read(saidWith(term, this.message.text), this.draft.ids) };
    return rivals.every((other) => other === id || chanceToStay(near, other) <= chanceToStay(near, id));
  }

  /** A workflow makes PDFs of one kind of file. */
  #askForFiles(): void {
    const { changes, message } = this;
    const all = MAKE_PDFS.filter(changes.stands);
    if (all.length > 1 && all.some((id) => changes.touched.includes(id))) {
      for (const id of all.slice(1)) changes.drop(id);
      changes.told.push(ONE_KIND_ONLY);
      changes.isUnsure = true;
    }
    if (all.length === 0 && (message.readings.get('vague-pdf') ?? 0) > LIKELY) changes.question ??= FROM_WHAT;
  }

  /** What is missing, and what doesn't go together. */
  #check(): void {
    const { changes, draft, message } = this;
    const { touched, gives, stands, told } = changes;
    if (touched.includes('ocr-pdf') && message.terms.some(({ kind, value }) => kind === 'language' && value === '')) {
      if (draft.isNew('ocr-pdf')) changes.drop('ocr-pdf');
      told.push(OTHER_LANGUAGE);
    }
    const isOpen = !draft.valuesAt(draft.indexOf('protect-pdf'))['ownerPassword'];
    if (gives('protect-pdf', 'permissions') && gives('protect-pdf', 'userPassword') && isOpen)
      changes.question ??= WHO_NEEDS_PASSWORD;
    const isArchive = ['protect-pdf', 'pdf-to-pdfa'].every(stands);
    if (isArchive && (touched.includes('protect-pdf') || touched.includes('pdf-to-pdfa'))) {
      told.push(ARCHIVE_OPEN);
      changes.isUnsure = true;
    }
    // Without that password, the documents allow everything.
    if (gives('protect-pdf', 'permissions') && isOpen && !changes.question) told.push(ONLY_OWNERS);
    if (touched.includes('watermark-pdf') && stands('watermark-pdf')) told.push(STAMP_SETTINGS);
    if (message.terms.some((term) => isSecret(term) && !term.isGuess && !changes.used.has(term)))
      changes.question ??= PASSWORD_FOR_WHAT;
    // Without pages, these steps would take any.
    for (const id of NEEDS_PAGES) {
      if (!touched.includes(id) || draft.valuesAt(draft.indexOf(id))['pageIndices']) continue;
      if (draft.isNew(id)) changes.question ??= WHICH_PAGES;
      changes.drop(id);
    }
    this.#placeBesideMerge();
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
}
