import { CERTAIN, DOUBTFUL, LIKELY, POSSIBLE, SURE } from './certainty';
import type { Draft } from './draft';
import { mend } from './editing/mended-values';
import { settingsFrom, withPhrases } from './editing/settings';
import { placesIn } from './editing/step-places';
import { isEveryday } from './meaning/everyday';
import type { Found } from './meaning/places';
import { valuesFor } from './meaning/reader';
import { chanceOf, chanceToStay, choiceOf, stepsTo } from './message';
import type { Message } from './message';
import * as notes from './notes';
import * as questions from './questions';
import type { QuestionRow } from './questions';
import { cutsIn, isAlone } from './reading/page-numbers';
import { PERSONAL, dataIn } from './reading/personal-data';
import { kindInWords } from './settings-in-words';
import { FINDERS, STEP_ROWS, rowOf } from './steps';
import { textOn } from './topics';
import type { StepRow, Values } from './steps';

/** "Mrs. Field" may stand without it elsewhere. */
const HONORIFIC = /^(?:Mrs?|Ms|Miss|Dr|Prof|Herr|Frau)\b\.? /;
const REDACT = 'redact-pdf';
const isName = (word: string): boolean => /^\p{Lu}/u.test(word);
const [DATA, WORDS] = FINDERS;
const MAKE_PDFS = ['office-to-pdf', 'image-to-pdf', 'misc-to-pdf'];
const RETURNS = ['office-to-pdf', 'pdf-to-office'];
const BACK = [RETURNS, ['image-to-pdf', 'pdf-to-image']];
const NEEDS_PAGES = ['delete-pages', 'split-pdf'];
/** What others may do with a document, and how people speak of it. */
const RIGHTS: readonly (readonly [right: string, says: RegExp])[] = [
  ['print', /print/i],
  ['copy', /\bcop(?:y|ies|ied)/i],
  ['modify', /chang|edit|alter|modif/i],
  ['annotate', /comment|remark|annotat/i],
  ['form', /\bfill|\bfields?\b/i],
  ['assemble', /assembl/i],
];

/** "Page 2 of every file", "the first page from all letters" */
const OF_EACH = new RegExp(
  String.raw`\b(?:each|every)\b(?! (?:\w+ )?pages?\b)|\b(?:of|from|in|on|off) (?:(?:all|both|the|my|our|these|those|of) )*(?:them|(?:letter|invoice|receipt|payslip|contract|lease|offer|bill|statement|report|certificate|application)s|files|documents|pdfs)\b`,
  'i',
);
const OF_MERGED =
  /\b(?:merged|joined|combined|whole|final|finished|big|resulting) (?:\w+ )?(?:one|file|pdf|document|result)\b/i;
/** "Only the phone numbers", "hide just Sabine Kowalski" */
const ONLY = /(?<!\bnot )\b(?:only|just)\b([^,.;:!?]*)/i;
const WATERMARK = 'watermark-pdf';
/** How people want a picture that one can read through. */
const FAINT =
  /\b(?:faint|pale|discreet|light(?:er|ly)?|transparent|see[- ]through|see through it|behind|(?:too|so|less) (?:much )?strong)\b/i;
const FAINT_ENOUGH = '0.3';
/** "Page 5 as a second file" */
const APART = /\b(?:files?|documents?|pdfs?|separate\w*|second|2nd|another|own|extra|two|2)\b/i;
const SOME = /\b(?:half|some|a few|most|several|only the)\b/i;
/** "There are Italian letters as well", beside a step that takes one language. */
export const MORE = /\b(?:too|also|as well|forgot\w*|still|not (?:just|only))\b/i;

/** Changes the steps as a message says. */
export class Editor {
  readonly told: string[] = [];
  question: QuestionRow | undefined;
  /** How likely it is that all values were read as they were meant. */
  chance = 1;
  /** Whether the person has to see what it comes to before anything is changed. */
  mustShow = false;
  /** "Take step 2 out" names it exactly. */
  #isByPlace = false;
  /** What the steps have taken of the text. */
  readonly used: Found[] = [];
  /** Steps that this message gives something to. */
  readonly #touched = new Set<string>();
  /** Steps whose pages were named, even if every new one has these. */
  readonly #paged = new Set<string>();

  constructor(
    private readonly draft: Draft,
    private readonly message: Message,
  ) {}

  carryOut(): void {
    this.#isByPlace = placesIn(this.message.text, this.draft);
    if (!this.#isByPlace) for (const id of stepsTo('remove', this.message)) this.#drop(id);
    for (const id of this.#wanted()) {
      if (id === REDACT) this.#hide();
      else this.#give(id);
    }
    this.#check();
  }

  /** The steps that shall be there, in the order in which they do their work. */
  #wanted(): string[] {
    const { message } = this;
    // What covers the text is complained about rather than changed, and "take steps 2 and 3 out" names no pages.
    const isTooStrong = FAINT.test(message.text) && chanceOf(message, 'Where does the picture go?') > LIKELY;
    const wanted = [...stepsTo('add', message), ...stepsTo('change', message)]
      .filter((id) => !this.#isByPlace || chanceToStay(message, id) > SURE)
      .concat(isTooStrong && this.#stands(WATERMARK) ? WATERMARK : []);
    // Few make PDFs of Word files to make Word files of them.
    const isBack = (id: string): boolean =>
      (RETURNS.includes(id) || chanceToStay(message, id) < SURE) &&
      BACK.some(
        (pair) =>
          pair.includes(id) &&
          pair.every((each) => wanted.includes(each) && chanceToStay(message, each) >= chanceToStay(message, id)),
      );
    return STEP_ROWS.flatMap(({ id }) => (wanted.includes(id) && !isBack(id) ? id : []));
  }

  #stands = (id: string): boolean => this.draft.indexOf(id) !== -1;

  #drop(id: string): void {
    const at = this.draft.indexOf(id);
    if (at !== -1) this.draft.remove(at);
  }

  /** Adds a step, or changes the one that stands, with the values that are for it. */
  #give(id: string): void {
    const { draft } = this;
    const row = rowOf(id);
    if (!row) return;
    if (!draft.blockOf(id)) {
      this.told.push(`This version has no step that ${row.does}.`);
      return;
    }
    const values = this.#valuesFor(row);
    // Read as English, such papers would only seem searchable.
    if (values['language'] === '' && !this.#stands(id)) return;
    const blocker = this.#stands(id) ? undefined : draft.blockerOf(id);
    if (blocker) {
      this.mustShow = true;
      const [name, other] = [id, blocker].map((each) => draft.nameOf(each));
      this.told.push(
        `“${name}” and “${other}” can’t stand in one workflow, so I left the first one out.`,
        MAKE_PDFS.includes(id)
          ? notes.ONE_KIND_ONLY
          : textOn(id === 'protect-pdf' ? 'What is an archive file?' : 'Can there be two versions?'),
      );
      return;
    }
    this.#touched.add(id);
    if (row.mind && (!this.#stands(id) || Object.keys(values).length > 0)) this.told.push(row.mind);
    // "Half of them are upside down": the others would be so then.
    if (id === 'rotate-pdf' && !values['page_index'] && SOME.test(this.message.text)) {
      this.told.push(textOn('How are pages turned?'));
      this.mustShow = true;
    }
    // Each page takes a step of its own.
    const { page_index: pages = '', ...others } = values;
    for (const [index, page] of pages.split(',').entries()) {
      const own = page ? { ...others, page_index: page } : others;
      const at = draft.indexOf(id);
      if (at === -1) draft.add(id, { ...row.usual, ...own });
      else if (index === 0) draft.update(at, own);
      else draft.add(id, { ...draft.valuesAt(at), ...own }, at + 1);
    }
  }

  /** What the message gives to a step's settings. */
  #valuesFor(row: StepRow): Values {
    const { draft, message, told } = this;
    const { text } = message;
    const target = FINDERS.includes(row.id) ? REDACT : row.id;
    const { found: read, chance } = valuesFor(row.id, text, message.standing);
    const faint = row.id === WATERMARK && FAINT.exec(text);
    if (faint) {
      const slot = { name: `${WATERMARK} opacity`, kind: 'phrase', isList: false, isGone: false } as const;
      this.used.push({ slot, values: [FAINT_ENOUGH], start: faint.index, end: faint.index + faint[0].length });
      // "The logo is too strong, a third of that" names no page.
      if (chanceToStay(message, row.id) < LIKELY) return { opacity: FAINT_ENOUGH };
    }
    const named = withPhrases(read, text);
    const isLast = ({ slot, values }: Found): boolean => slot.kind === 'pages' && values.includes('-1');
    if (named.some((each) => isLast(each) && !each.slot.isGone)) this.question ??= questions.WHICH_PAGES;
    // What is hidden stays so, unless that was surely said.
    const isKept = target === REDACT && chance < CERTAIN;
    const found = named.filter((each) => !isLast(each) && !(isKept && each.slot.isGone));
    const standing = draft.valuesAt(draft.indexOf(row.id));
    const mended = row.id === 'set-pdf-properties' ? mend(standing, text) : {};
    if ((chance < SURE || found.length === 0) && Object.keys(mended).length > 0) return mended;
    this.chance *= chance;
    this.used.push(...found);
    const manner = {
      isInstead:
        (!isKept && chanceOf(message, `${target} instead`) > LIKELY) ||
        (row.id === 'pdf-to-image' && found.some(({ slot, start }) => !slot.isGone && isAlone(text.slice(0, start)))),
      isTogether:
        chanceOf(message, `${row.id} together`) > LIKELY ||
        (row.id === 'split-pdf' && !APART.test(text) && /^[^|]+$/.test(standing['pageIndices'] ?? '')),
    };
    const parts = row.id === 'split-pdf' ? cutsIn(text) : undefined;
    // "Every scan has 3 pages, the invoice is on page 1" says where to cut.
    const cuts = parts?.length === 0 && new Set(found.flatMap((each) => each.values)).size > 1 ? undefined : parts;
    if (cuts?.length === 0) this.question ??= questions.HOW_MANY_PAGES;
    const values: Record<string, string> = cuts
      ? { pageIndices: cuts.join('|') }
      : { ...settingsFrom(row, found, standing, manner) };
    if (values['pageIndices']) this.#paged.add(row.id);
    const pages = named.filter(({ slot }) => slot.kind === 'pages');
    const given = pages.filter(({ slot }) => !slot.isGone);
    // "Our logo, but not on page 1": the others have to be named.
    if (pages.length > 0 && given.length === 0 && Object.values(standing).join('') === '')
      this.question ??= questions.WHICH_PAGES;
    for (const [setting, value] of Object.entries(values)) {
      const kind = row.takes?.[setting];
      const isSecond = (kind === 'language' || kind === 'level') && standing[setting] && MORE.test(text);
      if (isSecond) this.mustShow = true;
      if (isSecond && kind === 'language') told.push(notes.ONE_LANGUAGE);
      if (kind === 'language' && value === '') told.push(notes.OTHER_LANGUAGE);
      if (isSecond || (value === '' && this.#stands(row.id))) Reflect.deleteProperty(values, setting);
    }
    if (faint) values['opacity'] = FAINT_ENOUGH;
    const choice = row.chooses ? choiceOf(message, `${row.id} ${row.chooses}`) : { value: '', chance: 1 };
    if (row.id === 'rotate-pdf' && choice.chance < SURE && !this.#stands(row.id)) this.question ??= questions.WHICH_WAY;
    return {
      ...values,
      ...(row.chooses && choice.value && choice.chance > LIKELY && { [row.chooses]: choice.value }),
      ...(row.id === 'protect-pdf' && this.#rights()),
    };
  }

  /** What others may still do with the documents. */
  #rights(): Values {
    const { draft, message, told } = this;
    if (chanceOf(message, 'protect-pdf permissions') < LIKELY) return {};
    const old = draft.settingAt(draft.indexOf('protect-pdf'), 'permissions').split(',').filter(Boolean);
    const allowed = RIGHTS.flatMap(([right, says]) => {
      const stands = old.includes(right);
      // Whoever speaks of a right that stands or is missing mostly wants that changed; the others stay.
      const isKept = old.length > 0 && !says.test(message.text);
      const least = old.length === 0 ? LIKELY : stands ? CERTAIN : DOUBTFUL;
      return (isKept ? stands : chanceOf(message, `protect-pdf ${right}`) > least) ? right : [];
    });
    const isSharp = allowed.includes('print') && (!old.includes('print') || old.includes('print-hq'));
    if (this.#stands('protect-pdf') && old.length === 0) {
      told.push(notes.STILL_LOCKED);
      this.mustShow = true;
    }
    return { permissions: [...allowed, ...(isSharp ? ['print-hq'] : [])].join(',') || 'none' };
  }

  /** Redact takes what the steps in front of it have found: kinds of personal information, or certain words. */
  #hide(): void {
    const { draft, told } = this;
    const { value: finder, chance } = choiceOf(this.message, `${REDACT} finder`);
    // "Redact them"
    const isVague = chance < LIKELY || (chance < SURE && dataIn(this.message.text).length === 0 && finder === DATA);
    if (isVague && !FINDERS.some(this.#stands)) {
      this.question ??= questions.REDACT_WHAT;
      return;
    }
    this.chance *= chance;
    for (const id of FINDERS.filter((each) => finder.includes(each))) {
      const row = rowOf(id);
      const [list = ''] = row?.lists ?? [];
      if (!row) continue;
      const at = draft.indexOf(id);
      const standing = draft.valuesAt(at)[list];
      const { [list]: found } = this.#valuesFor(row);
      const read = found?.split(',').map((value) => value.replace(HONORIFIC, '')) ?? [];
      // "Joan and Mark Pettifer are alive and must go"
      const values =
        id === WORDS && read.some(isName) ? read.filter((word) => isName(word) || !isEveryday(word)) : read;
      const wanted = id === DATA ? this.#kinds(values, at === -1 ? undefined : (standing ?? '')) : values;
      // Where no kinds are chosen, it finds them all.
      if (at !== -1 && (wanted.length === 0 || (id === DATA && !standing && !ONLY.test(this.message.text)))) continue;
      if (!this.#stands(REDACT)) draft.add(REDACT, {});
      if (at === -1) draft.add(id, { [list]: wanted.join(',') }, draft.indexOf(REDACT));
      else draft.update(at, { [list]: wanted.join(',') });
      if (row.mind) told.push(row.mind);
      this.#touched.add(id);
    }
    if (!FINDERS.some(this.#stands)) this.question ??= questions.REDACT_WHAT;
    if (ONLY.test(this.message.text) && this.#touched.has(WORDS ?? '')) this.#spareOtherNames();
    // Nobody shall think that something is hidden because they have named it.
    const hidden = draft.valuesAt(draft.indexOf(DATA ?? ''))['piiTypes']?.split(',') ?? [];
    const left = dataIn(this.message.text).flatMap(({ value }) => {
      const kinds = value.split(',');
      // "The witness's name is Petra Lang"
      const isName = value === 'NAME' && this.#touched.has(WORDS ?? '');
      return isName || kinds.some((kind) => hidden.includes(kind)) ? [] : kinds.map(kindInWords);
    });
    const findsAll = hidden.length === 0 && this.#stands(DATA ?? '');
    if (left.length > 0 && !findsAll) told.push(notes.staysReadable([...new Set(left)]));
    if (!this.#stands(REDACT)) draft.add(REDACT, {});
    this.#touched.add(REDACT);
  }

  /** Where certain names shall go and no others, the search for all names has to end. */
  #spareOtherNames(): void {
    const at = this.draft.indexOf(DATA ?? '');
    if (at === -1 || this.#touched.has(DATA ?? '')) return;
    const { piiTypes = '' } = this.draft.valuesAt(at);
    const others = piiTypes.split(',').filter((kind) => kind && kind !== 'NAME');
    if (others.length === 0) this.draft.remove(at);
    else this.draft.update(at, { piiTypes: others.join(',') });
  }

  /** The kinds of information that were named, also in other words, or all that tells who somebody is. */
  #kinds(read: readonly string[], standing: string | undefined): readonly string[] {
    const named = dataIn(this.message.text).map(({ value }) => value.split(','));
    const isMeant = (least: number) => (kind: string) => chanceOf(this.message, `${REDACT} ${kind}`) > least;
    const gone = this.used.flatMap(({ slot, values }) => (slot.kind === 'data' && slot.isGone ? values : []));
    // Too little hidden does more harm than too much.
    const meant = named.filter((kinds) => kinds.some(isMeant(DOUBTFUL))).flat();
    if (standing !== undefined) {
      const [, clause = ''] = ONLY.exec(this.message.text) ?? [];
      const only = dataIn(clause).flatMap(({ value }) => value.split(','));
      const isRead = read.length < standing.split(',').length && only.every((kind) => read.includes(kind));
      if (only.length > 0 && !isRead) return only;
      const old = standing.split(',').filter(Boolean);
      const isKnown = (kind: string): boolean => [...old, ...gone].map(kindInWords).includes(kindInWords(kind));
      const isClear = meant.length + read.length > 0;
      const more = (isClear ? meant : named.flat()).filter((kind) => !isKnown(kind));
      return more.length > 0 ? [...new Set([...(read.length > 0 ? read : old), ...more])] : read;
    }
    const others = PERSONAL.split(',').filter((kind) => !named.flat().includes(kind) && isMeant(LIKELY)(kind));
    const all = [...new Set([...read, ...meant, ...others])];
    return all.length > 0 ? all : named.length > 0 ? named.flat() : PERSONAL.split(',');
  }

  /** What is missing, and what doesn't go together. */
  #check(): void {
    const { draft, message } = this;
    if (!MAKE_PDFS.some(this.#stands) && chanceOf(message, 'vague-pdf') > POSSIBLE)
      this.question ??= questions.FROM_WHAT;
    // Without pages, these steps would take any.
    for (const id of NEEDS_PAGES) {
      if (!this.#touched.has(id) || this.#paged.has(id) || draft.valuesAt(draft.indexOf(id))['pageIndices']) continue;
      this.question ??= questions.WHICH_PAGES;
      this.#drop(id);
    }
    this.#placeBesideMerge();
  }

  /** Page 2 of each file is gone only if that is done before they are merged. */
  #placeBesideMerge(): void {
    const { draft, message } = this;
    const behind = draft.newBehindMerge;
    const [ofEach, ofMerged] = [OF_EACH.test(message.text), OF_MERGED.test(message.text)];
    if (behind.length === 0 || (ofMerged && !ofEach)) return;
    const isOfEach = !ofMerged && (ofEach || draft.hasPagesBeforeMerge || draft.lengthBefore === 0);
    if (!isOfEach) this.question ??= questions.PAGES_OF_WHAT;
    else for (const at of behind) draft.move(at, draft.indexOf('merge-pdfs'));
    if (isOfEach && ofEach && draft.newBehindMerge.length > 0) {
      this.told.push(notes.SPLIT_IS_LAST);
      this.#drop('split-pdf');
    }
  }
}
