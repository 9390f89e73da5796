import { DOUBTFUL, LIKELY, POSSIBLE } from './certainty';
import type { Draft } from './draft';
import { Editing } from './editing/editing';
import { hide } from './editing/hiding';
import { placeBesideMerge, putInOrder } from './editing/step-order';
import { settingsFor } from './editing/step-settings';
import { chanceOf, chanceToStay, stepsTo } from './message';
import type { Message } from './message';
import * as notes from './notes';
import * as questions from './questions';
import { languagesIn } from './reading/languages';
import { faintIn, isAboutSome, letsOthersGo, namesGroups, namesSize, wantsSharp } from './reading/manner';
import { STEP_ROWS, rowOf } from './steps';
import { textOn } from './topics';

const MAKE_PDFS = ['office-to-pdf', 'image-to-pdf', 'misc-to-pdf'];
/** How people call the files that two of them take. */
const KINDS: readonly (readonly [id: string, files: RegExp])[] = [
  ['office-to-pdf', /\b(?:word|excel|power ?points?|docx?|xlsx?|pptx?)\b/i],
  ['image-to-pdf', /\b(?:photos?|pictures?|pics|images?|jpe?gs?|pngs?|snapshots?|tiffs?)\b/i],
];
const NEEDS_PAGES = ['delete-pages', 'split-pdf'];

/** Changes the steps as a message says. */
export function edit(draft: Draft, message: Message): Editing {
  const editing = new Editing(draft, message);
  for (const id of stepsTo('remove', message)) editing.drop(id);
  for (const id of wantedSteps(editing)) {
    if (id === 'redact-pdf') hide(editing);
    else give(editing, id);
  }
  check(editing);
  putInOrder(editing);
  placeBesideMerge(editing);
  return editing;
}

/** The steps that shall be there, in the order in which they are named. */
function wantedSteps(editing: Editing): string[] {
  const { message, stands } = editing;
  // What covers the text is complained about rather than changed.
  const isTooStrong = faintIn(message.text) !== null && chanceOf(message, 'Where does the picture go?') > LIKELY;
  const wanted = [...stepsTo('add', message), ...stepsTo('change', message)].concat(
    isTooStrong && stands('watermark-pdf') ? 'watermark-pdf' : [],
  );
  // "The photos and the Word letter in one PDF"
  const isMixed =
    Math.max(chanceToStay(message, 'merge-pdfs'), chanceOf(message, 'What can become a PDF?')) > DOUBTFUL &&
    KINDS.some(([id]) => wanted.includes(id)) &&
    KINDS.every(([, files]) => files.test(message.text));
  // "One file per person": nothing joins those of each, but a larger file can be cut.
  if (wanted.length + editing.draft.length === 0 && namesGroups(message.text)) {
    if (message.settled.length === 0) editing.told.push(textOn('Can it sort files into groups?'));
    wanted.push('split-pdf');
  }
  const all = isMixed ? [...wanted, ...KINDS.map(([id]) => id)] : wanted;
  const ids = STEP_ROWS.flatMap(({ id }) => (all.includes(id) ? id : []));
  if (ids.length < 2) return ids;
  const placeOf = (id: string): number => editing.order.placeOf(id) ?? 0;
  // Only one of these can stand: the likelier.
  return ids.sort((a, b) =>
    [['pdf-to-office', 'pdf-to-image'], MAKE_PDFS].some((rivals) => rivals.includes(a) && rivals.includes(b))
      ? chanceToStay(message, b) - chanceToStay(message, a)
      : placeOf(a) - placeOf(b),
  );
}

/** "The letters are in Polish": OCR reads other languages. */
const isUnread = (message: Message): boolean =>
  chanceOf(message, 'Which languages does OCR read?') > LIKELY &&
  languagesIn(message.text).some(({ value }) => value === '');

/** Adds a step, or changes the one that stands, with the values that are for it. */
function give(editing: Editing, id: string): void {
  const { draft, message, stands, told } = editing;
  const row = rowOf(id);
  if (!row) return;
  if (!draft.blockOf(id)) {
    told.push(`This version has no step that ${row.does}.`);
    return;
  }
  const values = settingsFor(editing, row);
  // Read as English, such papers would only seem searchable.
  if (editing.leftOut.has(id)) return;
  if (!stands(id) && (values['language'] === '' || (id === 'ocr-pdf' && !values['language'] && isUnread(message))))
    return;
  const blocker = stands(id) ? undefined : draft.blockerOf(id);
  if (blocker) {
    refuse(editing, id, blocker);
    return;
  }
  editing.touched.add(id);
  if (row.mind && (!stands(id) || Object.keys(values).length > 0)) told.push(row.mind);
  if (id === 'pdf-to-image' && wantsSharp(message.text)) told.push(textOn('Which images come out?'));
  if (id === 'optimize-pdf' && namesSize(message.text)) told.push(notes.NO_LIMIT);
  // The others would be upside down then.
  if (id === 'rotate-pdf' && !values['page_index'] && isAboutSome(message.text)) {
    told.push(textOn('How are pages turned?'));
    editing.mustShow = true;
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

/** Leaves out a step that can't stand beside another one. */
function refuse(editing: Editing, id: string, blocker: string): void {
  const [name, other] = [id, blocker].map((each) => editing.draft.nameOf(each));
  editing.mustShow = true;
  editing.told.push(
    `“${name}” and “${other}” can’t stand in one workflow, so I left the first one out.`,
    MAKE_PDFS.includes(id)
      ? textOn('What can become a PDF?')
      : textOn(id === 'protect-pdf' ? 'What is an archive file?' : 'Can there be two versions?'),
    ...(id === 'protect-pdf' ? [notes.LOCKED_ALREADY] : []),
  );
}

/** What is missing, and what doesn't go together. */
function check(editing: Editing): void {
  const { draft, message, touched, paged, stands } = editing;
  const pagesOf = (id: string): string | undefined => draft.valuesAt(draft.indexOf(id))['pageIndices'];
  if (!MAKE_PDFS.some(stands) && chanceOf(message, 'vague-pdf') > POSSIBLE) editing.ask(questions.FROM_WHAT);
  // Without pages, these steps would take any.
  for (const id of NEEDS_PAGES) {
    if (!touched.has(id) || paged.has(id) || pagesOf(id)) continue;
    const isKnown = id !== 'split-pdf' || message.settled.includes(questions.PART_SIZE.question);
    editing.ask(isKnown ? questions.WHICH_PAGES : questions.PART_SIZE);
    editing.drop(id);
  }
  // One customer shall not get the papers of all others.
  if (touched.has('merge-pdfs') && namesGroups(message.text)) {
    editing.told.push(textOn('Can it sort files into groups?'));
    editing.mustShow = true;
  }
  if (touched.has('image-to-pdf') && !stands('merge-pdfs') && /\ba pdf\b/i.test(message.text))
    editing.told.push(notes.EACH_ITS_OWN);
  const [deleted, split] = NEEDS_PAGES.map((id) => touched.has(id) && pagesOf(id));
  if (deleted && (deleted === split || letsOthersGo(message.text))) editing.ask(questions.STAY_OR_GO);
}
