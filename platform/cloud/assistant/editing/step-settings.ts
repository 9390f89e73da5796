import { CERTAIN, LIKELY, SURE } from '../certainty';
import type { Found } from '../meaning/places';
import { valuesFor } from '../meaning/reader';
import { chanceOf, chanceToStay, choiceOf } from '../message';
import type { Standing } from '../meaning/standing';
import type { Message } from '../message';
import { ONE_WAY } from '../notes';
import { WHICH_WAY } from '../questions';
import { isExcepted, withoutExceptions } from '../reading/exceptions';
import { dataIn } from '../reading/personal-data';
import { orderIn } from '../reading/file-order';
import { corrects, faintIn, namesFiles, onlyIn, turnsManyWays, wantsMore } from '../reading/manner';
import { languagesIn } from '../reading/languages';
import { isAlone } from '../reading/page-numbers';
import { FINDERS } from '../steps';
import type { StepRow, Values } from '../steps';
import { textOn } from '../topics';
import { cutsFor, isPage, withNumbers } from './counted-pages';
import type { Editing } from './editing';
import { rightsFor } from './rights';
import { settingsFrom, withPhrases } from './settings';
import type { Manner } from './settings';

const [DATA, WORDS] = FINDERS;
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

type Read = ReturnType<typeof valuesFor>;

/** What a text wants searched for, never what it wants left readable: what it says of that may only confuse. */
function hiddenBy(id: string, text: string, standing: Standing): Read {
  const [all, asked] = [text, withoutExceptions(text)].map((each) => valuesFor(id, each, standing)) as [Read, Read];
  const isClear = all.found.every((each) => each.slot.isGone || !isExcepted(text, each));
  return isClear && all.chance >= asked.chance ? all : asked;
}

/** Whether a kind of information shall be hidden is read in the whole text, more surely than where it stands there. */
function chanceOfKinds(message: Message, otherwise: number): number {
  const kinds = dataIn(message.text).map(({ value }) =>
    Math.max(...value.split(',').map((kind) => chanceOf(message, `redact-pdf ${kind}`))),
  );
  // "The names can stay" speaks of them as well.
  const isPlain = kinds.length > 0 && withoutExceptions(message.text) === message.text;
  return isPlain ? Math.max(otherwise, Math.min(...kinds)) : otherwise;
}

/** "12 pages", as somebody has answered, names none of them. */
const withoutLength = (text: string): string => text.replace(/\. \d+ pages(?=\.|$)/g, (all) => ' '.repeat(all.length));

/** The values that were typed for a step, and how they change those that stand. */
function typedFor(editing: Editing, row: StepRow, standing: Values): { found: readonly Found[]; manner: Manner } {
  const { message, used } = editing;
  const { text } = message;
  const isFinder = FINDERS.includes(row.id);
  const { found: read, chance } = isFinder
    ? hiddenBy(row.id, text, message.standing)
    : valuesFor(row.id, withoutLength(text), message.standing);
  const named = withNumbers(editing, row, withPhrases(read, text), standing);
  // What is hidden stays so, unless that was surely said.
  const isKept = isFinder && (chance < CERTAIN || (wantsMore(text) && onlyIn(text) === undefined));
  const wanted = named.filter((each) => !(isKept && each.slot.isGone && !isExcepted(text, each)));
  const only = wanted.filter((each) => isPage(each) && isAlone(text.slice(0, each.start)));
  const found = only.length > 0 ? wanted.filter((each) => !isPage(each) || only.includes(each)) : wanted;
  editing.chance *= row.id === DATA ? chanceOfKinds(message, chance) : chance;
  used.push(...found);
  const alone = onlyIn(text) ?? '';
  const isInstead =
    (!isKept && chanceOf(message, `${isFinder ? 'redact-pdf' : row.id} instead`) > LIKELY) ||
    (row.id === 'pdf-to-image' && only.length > 0) ||
    // "Only Aslak Turi, not all who are called Turi"
    (row.id === WORDS && found.length > 0 && found.every(({ start, end }) => alone.includes(text.slice(start, end)))) ||
    // "I said the names, too" leaves nothing readable that was hidden.
    (!isFinder && corrects(text));
  const isTogether =
    chanceOf(message, `${row.id} together`) > LIKELY ||
    (row.id === 'split-pdf' && !namesFiles(text) && /^[^|]+$/.test(standing['pageIndices'] ?? ''));
  return { found, manner: { isInstead, isTogether } };
}

/** Where nobody speaks of rights, a password is there to open the files. */
function openByPassword(values: Record<string, string>, standing: Values, message: Message): void {
  const { ownerPassword, userPassword = ownerPassword } = values;
  if (!ownerPassword || standing['ownerPassword'] || chanceOf(message, 'protect-pdf permissions') >= LIKELY) return;
  Reflect.deleteProperty(values, 'ownerPassword');
  values['userPassword'] = userPassword ?? '';
}

/** A step reads one language, and makes one level of PDF/A: a second one doesn't replace the first without a word. */
function leaveOutSecond(editing: Editing, row: StepRow, values: Record<string, string>): void {
  const { text } = editing.message;
  const stands = editing.stands(row.id);
  // "It's French, not German" names the old one as well.
  const old = editing.draft.settingAt(editing.draft.indexOf(row.id), 'language');
  const named = new Set(languagesIn(text).flatMap((language) => (language.value === old ? [] : language.value)));
  for (const [setting, value] of Object.entries(values)) {
    const kind = row.takes?.[setting];
    const isSecond = (kind === 'language' || kind === 'level') && stands && wantsMore(text);
    const isOneOfTwo = kind === 'language' && named.size > 1;
    if (isSecond || isOneOfTwo) editing.mustShow = true;
    if (kind === 'language' && (isSecond || isOneOfTwo || value === ''))
      editing.told.push(textOn('Which languages does OCR read?'));
    if (isSecond || (value === '' && stands)) Reflect.deleteProperty(values, setting);
  }
}

/** The setting that is chosen among few values, such as the way pages are turned. */
function chosenFor(editing: Editing, { id, chooses }: StepRow, found: readonly Found[]): Values {
  if (!chooses) return {};
  const { message } = editing;
  const { text } = message;
  const order = chooses === 'mergeOrder' && orderIn(text);
  const { value, chance } = order ? { value: order, chance: 1 } : choiceOf(message, `${id} ${chooses}`);
  // "Also as Excel files" is another kind of file beside the first.
  if (chooses === 'to' && value && editing.stands(id) && wantsMore(text)) {
    editing.mustShow = true;
    editing.told.push(textOn('Can there be two versions?'));
  }
  if (id === 'rotate-pdf') {
    if (found.length > 0 && turnsManyWays(text)) editing.unclear = ONE_WAY;
    if (chance < SURE && !editing.stands(id)) editing.ask(WHICH_WAY);
  }
  return value && chance > LIKELY ? { [chooses]: value } : {};
}
