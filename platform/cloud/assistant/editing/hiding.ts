import { DOUBTFUL, LIKELY, SURE } from '../certainty';
import { howCommon, isEveryday } from '../meaning/everyday';
import { chanceOf, choiceOf } from '../message';
import { WHICH_WORDS, staysReadable } from '../notes';
import { REDACT_WHAT } from '../questions';
import { onlyIn } from '../reading/manner';
import { PERSONAL, dataIn } from '../reading/personal-data';
import { kindInWords } from '../settings-in-words';
import { FINDERS, rowOf } from '../steps';
import type { Editing } from './editing';
import { settingsFor } from './step-settings';

const REDACT = 'redact-pdf';
const [DATA = '', WORDS = ''] = FINDERS;

/** "Mrs. Field" may stand without it elsewhere. */
const HONORIFIC = /^(?:Mrs?|Ms|Miss|Dr|Prof|Herr|Frau)\b\.? /;
const isName = (word: string): boolean => /^\p{Lu}/u.test(word);

/** Redact takes what the steps in front of it have found: kinds of personal information, or certain words. */
export function hide(editing: Editing): void {
  const { draft, message, touched, stands } = editing;
  const { value: finder, chance } = choiceOf(message, `${REDACT} finder`);
  // "Redact them"
  const isVague = chance < LIKELY || (chance < SURE && dataIn(message.text).length === 0 && finder === DATA);
  if (isVague && !FINDERS.some(stands)) {
    editing.ask(REDACT_WHAT);
    return;
  }
  editing.chance *= chance;
  for (const id of FINDERS.filter((each) => finder.includes(each))) find(editing, id);
  if (!FINDERS.some(stands)) editing.ask(REDACT_WHAT);
  if (onlyIn(message.text) !== undefined && touched.has(WORDS)) spareOtherNames(editing);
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
  const read = found?.split(',').map((value) => value.replace(HONORIFIC, '')) ?? [];
  const wanted = id === DATA ? kindsIn(editing, read, at === -1 ? undefined : (standing ?? '')) : wordsOf(read);
  if (id === WORDS && hasOtherNames(message.text, [...wanted, standing])) editing.unclear = WHICH_WORDS;
  // Where no kinds are chosen, it finds them all.
  const findsAll = id === DATA && !standing && onlyIn(message.text) === undefined;
  if (at !== -1 && (wanted.length === 0 || findsAll)) return;
  if (!editing.stands(REDACT)) draft.add(REDACT, {});
  if (at === -1) draft.add(id, { [list]: wanted.join(',') }, draft.indexOf(REDACT));
  else draft.update(at, { [list]: wanted.join(',') });
  if (row.mind) editing.told.push(row.mind);
  editing.touched.add(id);
}

/** "Joan and Mark Pettifer are alive and must go" */
const wordsOf = (read: readonly string[]): readonly string[] =>
  read.some(isName) ? read.filter((word) => isName(word) || !isEveryday(word)) : read;

/** Where other names stand beside these, nobody knows whether the list is complete. */
function hasOtherNames(text: string, listed: readonly (string | undefined)[]): boolean {
  const known = listed.join(' ').toLowerCase();
  const names = text.match(/(?<!\p{L})\p{Lu}\p{Ll}[\p{L}-]+/gu) ?? [];
  return names.some((name) => howCommon(name) < 2 && !known.includes(name.toLowerCase()));
}

/** The kinds of information that were named, also in other words, or all that tells who somebody is. */
function kindsIn({ message, used }: Editing, read: readonly string[], standing: string | undefined): readonly string[] {
  const named = dataIn(message.text).map(({ value }) => value.split(','));
  const isMeant = (least: number) => (kind: string) => chanceOf(message, `${REDACT} ${kind}`) > least;
  // Too little hidden does more harm than too much.
  const meant = named.filter((kinds) => kinds.some(isMeant(DOUBTFUL))).flat();
  if (standing === undefined) {
    const others = PERSONAL.split(',').filter((kind) => !named.flat().includes(kind) && isMeant(LIKELY)(kind));
    const all = [...new Set([...read, ...meant, ...others])];
    return all.length > 0 ? all : named.length > 0 ? named.flat() : PERSONAL.split(',');
  }
  const only = dataIn(onlyIn(message.text) ?? '').flatMap(({ value }) => value.split(','));
  const isRead = read.length < standing.split(',').length && only.every((kind) => read.includes(kind));
  if (only.length > 0 && !isRead) return only;
  const old = standing.split(',').filter(Boolean);
  const gone = used.flatMap(({ slot, values }) => (slot.kind === 'data' && slot.isGone ? values : []));
  const known = [...old, ...gone].map(kindInWords);
  const isClear = meant.length + read.length > 0;
  const more = (isClear ? meant : named.flat()).filter((kind) => !known.includes(kindInWords(kind)));
  return more.length > 0 ? [...new Set([...(read.length > 0 ? read : old), ...more])] : read;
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

/** Nobody shall think that something is hidden because they have named it. */
function tellWhatStays({ draft, message, told, touched, stands }: Editing): void {
  const hidden = draft.valuesAt(draft.indexOf(DATA))['piiTypes']?.split(',') ?? [];
  const findsAll = hidden.length === 0 && stands(DATA);
  if (findsAll || !FINDERS.some(stands)) return;
  const left = dataIn(message.text).flatMap(({ value }) => {
    const kinds = value.split(',');
    // "The witness's name is Petra Lang"
    const isListed = value === 'NAME' && touched.has(WORDS);
    return isListed || kinds.some((kind) => hidden.includes(kind)) ? [] : kinds.map(kindInWords);
  });
  if (left.length > 0) told.push(staysReadable([...new Set(left)]));
}
