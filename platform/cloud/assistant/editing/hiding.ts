import { LIKELY } from '../certainty';
import { valuesFor } from '../meaning/reader';
import { choiceOf } from '../message';
import { staysReadable } from '../notes';
import { REDACT_WHAT } from '../questions';
import { onlyIn } from '../reading/manner';
import { exceptionsIn, sparedKindsIn, withoutExceptions } from '../reading/exceptions';
import { PERSONAL, dataIn, namesOtherNumbers } from '../reading/personal-data';
import { kindInWords } from '../settings-in-words';
import { FINDERS, rowOf } from '../steps';
import { textOn } from '../topics';
import type { Editing } from './editing';
import { settingsFor } from './step-settings';

const REDACT = 'redact-pdf';
const [DATA = '', WORDS = ''] = FINDERS;

/** "Mrs. Field" and "customer number 4471-B" may stand without it elsewhere. */
const TITLE =
  /^(?:(?:Mrs?|Ms|Miss|Dr|Prof|Herr|Frau)\b\.?(?: |$)|(?:[\p{L}-]+ )*?[\p{L}-]*(?:number|no|nr|id)\b[.:]? (?=(?:.*\d){4}))/iu;

/** Redact takes what the steps in front of it have found: kinds of personal information, or certain words. */
export function hide(editing: Editing): void {
  const { draft, message, touched, stands } = editing;
  const text = withoutExceptions(message.text);
  const choice = choiceOf(message, `${REDACT} finder`);
  // "Black out Falcon and all names"
  const named = FINDERS.filter((id) => valuesFor(id, text, message.standing).found.some(({ slot }) => !slot.isGone));
  const finder = [choice.value, ...named].join();
  const chance = named.length > 1 ? 1 : choice.chance;
  // "Redact them"
  if (chance < LIKELY && !FINDERS.some(stands)) {
    editing.ask(REDACT_WHAT);
    return;
  }
  editing.chance *= chance;
  for (const id of FINDERS) if (finder.includes(id)) find(editing, id);
  if (!FINDERS.some(stands)) {
    if (text === message.text) editing.ask(REDACT_WHAT);
    return;
  }
  if (onlyIn(message.text) !== undefined && touched.has(WORDS)) spareOtherNames(editing);
  tellOfExceptions(editing);
  tellWhatStays(editing);
  if (!stands(REDACT)) draft.add(REDACT, {});
  touched.add(REDACT);
}

/** Adds or changes the search for what shall be blacked out. */
function find(editing: Editing, id: string): void {
  const { draft, message } = editing;
  const row = rowOf(id);
  const [list = ''] = row?.lists ?? [];
  if (!row) return;
  const at = draft.indexOf(id);
  const standing = draft.valuesAt(at)[list];
  const { [list]: found } = settingsFor(editing, row);
  const read = found?.split(',').flatMap((value) => value.replace(TITLE, '') || []) ?? [];
  const spared = sparedKindsIn(message.text);
  const kinds = id === DATA ? kindsIn(editing, read, at === -1 ? undefined : (standing ?? '')) : [];
  const left = kinds.length > 0 || spared.length === 0 ? kinds : (standing ?? '').split(',');
  const wanted = id === DATA ? left.filter((kind) => !spared.includes(kind)) : read;
  // Where no kinds are chosen, it finds them all.
  const findsAll = id === DATA && !standing && onlyIn(message.text) === undefined;
  const isSame = withoutExceptions(message.text) !== message.text && wanted.join(',') === (standing ?? '');
  const hasNone = isSame || (wanted.length === 0 && at !== -1);
  if (hasNone || (at !== -1 && findsAll)) return;
  if (!editing.stands(REDACT)) draft.add(REDACT, {});
  if (at === -1) draft.add(id, { [list]: wanted.join(',') }, draft.indexOf(REDACT));
  else draft.update(at, { [list]: wanted.join(',') });
  if (row.mind) editing.told.push(row.mind);
  editing.touched.add(id);
}

/** The kinds of information that were named, also in other words, or all that tells who somebody is. */
function kindsIn({ message, used }: Editing, read: readonly string[], standing: string | undefined): readonly string[] {
  const kindsOf = (text = ''): string[] => dataIn(text).flatMap(({ value }) => value.split(','));
  const named = kindsOf(withoutExceptions(message.text));
  const only = kindsOf(onlyIn(message.text));
  const isRead = read.length < (standing ?? PERSONAL).split(',').length && only.every((kind) => read.includes(kind));
  if (only.length > 0 && !isRead) return only;
  const old = (standing ?? '').split(',').filter(Boolean);
  const gone = used.flatMap(({ slot, values }) => (slot.kind === 'data' && slot.isGone ? values : []));
  const known = [...old, ...gone].map(kindInWords);
  const more = named.filter((kind) => !known.includes(kindInWords(kind)));
  if (more.length > 0) return [...new Set([...(read.length > 0 ? read : old), ...more])];
  return standing === undefined ? PERSONAL.split(',') : read;
}

/** Where certain names shall go and no others, the search for all names has to end. */
function spareOtherNames({ draft, touched }: Editing): void {
  const at = draft.indexOf(DATA);
  if (at === -1 || touched.has(DATA)) return;
  const { piiTypes = '' } = draft.valuesAt(at);
  const others = piiTypes.split(',').filter((kind) => kind && kind !== 'NAME');
  if (others.length === 0) draft.remove(at);
  else draft.update(at, { piiTypes: others.join(',') });
}

/** A search leaves out whole kinds, but can't spare one shop or one number. */
function tellOfExceptions(editing: Editing): void {
  const { draft, message, told, stands, used } = editing;
  const { text } = message;
  const exceptions = exceptionsIn(text);
  const slot = { name: `${REDACT} exception`, kind: 'phrase', isList: false, isGone: false } as const;
  used.push(...exceptions.map((each) => ({ ...each, slot, values: [] })));
  const hidden = draft.valuesAt(draft.indexOf(DATA))['piiTypes'] ?? '';
  const spared = sparedKindsIn(text);
  const isMet = hidden !== '' && spared.length > 0 && !spared.some((kind) => hidden.split(',').includes(kind));
  if (!stands(DATA) || isMet || exceptions.length === 0) return;
  told.push(textOn('Can it tell whose name it is?'));
  editing.mustShow = true;
}

/** Nobody shall think that something is hidden because they have named it. */
function tellWhatStays(editing: Editing): void {
  const { draft, message, told, touched, stands } = editing;
  const hidden = draft.valuesAt(draft.indexOf(DATA))['piiTypes']?.split(',') ?? [];
  const findsAll = hidden.length === 0 && stands(DATA);
  if (findsAll || !FINDERS.some(stands)) return;
  const text = withoutExceptions(message.text);
  if (namesOtherNumbers(text)) {
    told.push(textOn('Can it find amounts to black out?'));
    editing.mustShow = true;
  }
  const left = dataIn(text).flatMap(({ value }) => {
    const kinds = value.split(',');
    // "The witness's name is Petra Lang"
    const isListed = value === 'NAME' && touched.has(WORDS);
    return isListed || kinds.some((kind) => hidden.includes(kind)) ? [] : kinds.map(kindInWords);
  });
  if (left.length > 0) told.push(staysReadable([...new Set(left)]));
}
