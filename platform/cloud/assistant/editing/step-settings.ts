import { LIKELY, SURE } from '../certainty';
import type { Found } from '../meaning/values';
import { valuesFor } from '../meaning/reader';
import { chanceOf, chanceToStay, choiceOf } from '../message';
import type { Message } from '../message';
import { ONE_WAY } from '../notes';
import { WHICH_WAY } from '../questions';
import { isCorrection } from '../reading/corrections';
import { faintIn, onlyIn, turnsManyWays, wantsMore } from '../reading/manner';
import { FINDERS } from '../steps';
import type { StepRow, Values } from '../steps';
import { textOn } from '../topics';
import { cutsFor, tellOfOthers, withNumbers } from './counted-pages';
import type { Editing } from './editing';
import { rightsFor, speaksOfRights } from './rights';
import { settingsFrom, withPhrases } from './settings';
import type { Manner } from './settings';

const FAINT_ENOUGH = '0.3';

/** What a message gives to a step's settings. */
export function settingsFor(editing: Editing, row: StepRow): Values {
  const { draft, message } = editing;
  const isFaint = row.id === 'watermark-pdf' && makeFaint(editing);
  // "The logo is too strong, a third of that" names no page.
  if (isFaint && chanceToStay(message, row.id) < LIKELY) return { opacity: FAINT_ENOUGH };
  const standing = draft.valuesAt(draft.indexOf(row.id));
  const { found, manner } = typedFor(editing, row, standing);
  const cuts = row.id === 'split-pdf' ? cutsFor(editing, row, found) : undefined;
  const values: Record<string, string> =
    cuts === undefined ? { ...settingsFrom(row, found, standing, manner) } : { pageIndices: cuts };
  if (values['pageIndices']) editing.paged.add(row.id);
  if (row.id === 'split-pdf' && cuts === undefined && values['pageIndices'])
    tellOfOthers(editing, values['pageIndices']);
  if (row.id === 'protect-pdf') openByPassword(values, standing, message);
  leaveOutSecond(editing, row, values);
  return {
    ...values,
    ...(isFaint && { opacity: FAINT_ENOUGH }),
    ...chosenFor(editing, row, found),
    ...(row.id === 'protect-pdf' && rightsFor(editing)),
  };
}

function makeFaint({ message, used }: Editing): boolean {
  const { 0: words = '', index: start } = faintIn(message.text) ?? { index: 0 };
  if (!words) return false;
  const slot = { name: 'watermark-pdf opacity', kind: 'phrase', isList: false, isGone: false } as const;
  used.push({ slot, values: [FAINT_ENOUGH], start, end: start + words.length });
  return true;
}

/** "12 pages", as somebody has answered, names none of them. */
const withoutLength = (text: string): string => text.replace(/\. \d+ pages(?=\.|$)/g, (all) => ' '.repeat(all.length));

/** The values that were typed for a step, and how they change those that stand. */
function typedFor(editing: Editing, row: StepRow, standing: Values): { found: readonly Found[]; manner: Manner } {
  const { message, used } = editing;
  const { text } = message;
  const isFinder = FINDERS.includes(row.id);
  const read = valuesFor(row.id, withoutLength(text), message.standing);
  const found = withNumbers(editing, row, withPhrases(read.found, text), standing);
  editing.chance *= read.chance;
  used.push(...found);
  const isInstead =
    chanceOf(message, `${isFinder ? 'redact-pdf' : row.id} instead`) > LIKELY ||
    (!isFinder && !wantsMore(text) && (isCorrection(text) || /\d|\b(?:pages?|cover)\b/i.test(onlyIn(text) ?? '')));
  const isTogether =
    chanceOf(message, `${row.id} together`) > LIKELY ||
    (row.id === 'split-pdf' && /^[^|]+$/.test(standing['pageIndices'] ?? ''));
  return { found, manner: { isInstead, isTogether } };
}

/** Where nobody speaks of rights, a password is there to open the files. */
function openByPassword(values: Record<string, string>, standing: Values, message: Message): void {
  const { ownerPassword, userPassword } = values;
  if (!ownerPassword || standing['ownerPassword'] || speaksOfRights(message)) return;
  if (!userPassword) Reflect.deleteProperty(values, 'ownerPassword');
  // "Tulip22 to open them, Rose77 for editing"
  Object.assign(values, userPassword ? { permissions: 'print,copy,print-hq' } : { userPassword: ownerPassword });
}

/** A step reads one language, and makes one level of PDF/A: a second one doesn't replace the first without a word. */
function leaveOutSecond(editing: Editing, row: StepRow, values: Record<string, string>): void {
  const { text } = editing.message;
  const stands = editing.stands(row.id);
  for (const [setting, value] of Object.entries(values)) {
    const kind = row.takes?.[setting];
    const isSecond = (kind === 'language' || kind === 'level') && stands && wantsMore(text);
    if (isSecond) editing.mustShow = true;
    if (kind === 'language' && (isSecond || value === '')) editing.told.push(textOn('Which languages does OCR read?'));
    if (isSecond || (value === '' && stands)) Reflect.deleteProperty(values, setting);
  }
}

/** The setting that is chosen among few values, such as the way pages are turned. */
function chosenFor(editing: Editing, { id, chooses }: StepRow, found: readonly Found[]): Values {
  if (!chooses) return {};
  const { message } = editing;
  const { text } = message;
  const { value, chance } = choiceOf(message, `${id} ${chooses}`);
  if (id === 'rotate-pdf') {
    if (found.length > 0 && turnsManyWays(text)) {
      editing.leftOut.add(id);
      editing.told.push(ONE_WAY);
    }
    if (chance < SURE && !editing.stands(id)) editing.ask(WHICH_WAY);
  }
  // "Also as Excel files" is another kind of file beside the first.
  if (chooses === 'to' && editing.stands(id) && wantsMore(text)) editing.mustShow = true;
  return value && chance > LIKELY ? { [chooses]: value } : {};
}
