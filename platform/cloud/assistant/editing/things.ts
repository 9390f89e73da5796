import { CERTAIN, DOUBTFUL, LIKELY } from '../certainty';
import { read } from '../meaning/reader';
import { chanceToStay } from '../message';
import type { Message } from '../message';
import { MAY_MISS, SPARED } from '../notes';
import { REDACT_WHAT } from '../questions';
import { PERSONAL } from '../reading/personal-data';
import { isSpared, saidWith } from '../reading/spared';
import type { Term, TermKind } from '../reading/terms';
import { FINDERS, rowOf } from '../steps';
import type { Changes } from './changes';
import { grownBy, settingOf } from './settings';

const HIDDEN: readonly TermKind[] = ['data', 'name', 'text', 'words'];
const REDACT = 'redact-pdf';
const [DATA, WORDS] = ['extract-pii', 'extract-text-bounding-boxes'];
const ALL_KINDS = PERSONAL.value.split(',');
/** From here on, names beside other things are words to hide as well. */
const POSSIBLE = 0.15;

/** How likely it is that a kind of data or a finder is meant. */
const chanceOf = ({ readings }: Message, what: string): number => readings.get(`${REDACT} ${what}`) ?? 0;

/** Blacks out what a message names, or no longer does so. Redact takes what the steps in front of it have found. */
export function hide(message: Message, changes: Changes): void {
  const { draft } = changes;
  const hasFinder = FINDERS.some(changes.stands);
  const all = thingsIn(message, draft.ids);
  const hasData = all.some(({ kind }) => kind === 'data');
  // "For Mrs Berg, without the phone numbers" names whom it is for.
  const things = all.filter(({ kind }) => kind !== 'name' || !hasData || chanceOf(message, WORDS) > POSSIBLE);
  changes.isUnsure ||= things.length < all.length;
  const kept = things.filter((term) => isSpared(term, message.text));
  if (hasFinder) spare(kept, message.text, changes);
  // "No need to hide the names"
  else if (kept.length > 0 && kept.length === things.length && chanceToStay(message, REDACT) < LIKELY) return;
  // "Neither names nor phone numbers may stay", where nothing is hidden yet
  const gone = hasFinder || kept.length < things.length ? things.filter((term) => !kept.includes(term)) : things;
  const valuesOf = (id: string): string[] => {
    const row = rowOf(id);
    const [value = ''] = row ? Object.values(changes.valuesFor(row, gone, message)) : [];
    return value.split(',').filter(Boolean);
  };
  const [named, words] = [valuesOf(DATA), valuesOf(WORDS)];
  const spared = kept.flatMap(({ value }) => value.split(','));
  const kinds = hasFinder
    ? named
    : kindsIn(message, named, words.length > 0).filter(
        (kind) => !spared.includes(kind) || kept.length === things.length,
      );
  if (kinds.length + words.length === 0) {
    if (hasFinder) return;
    // Which words, is typed in its settings.
    if (chanceOf(message, WORDS) > CERTAIN) draft.add(WORDS, {});
    else changes.question ??= REDACT_WHAT;
  }
  if (!changes.stands(REDACT)) changes.insert(REDACT);
  changes.touched.push(REDACT);
  for (const [id, values] of [
    [DATA, kinds],
    [WORDS, words],
  ] as const) {
    const row = rowOf(id);
    const [list] = row?.lists ?? [];
    const at = draft.indexOf(id);
    // Where no kinds are chosen, it finds them all.
    if (!row || !list || values.length === 0 || (id === DATA && at !== -1 && !draft.valuesAt(at)[list])) continue;
    const added = { [list]: [...new Set(values)].join(',') };
    if (at !== -1) draft.update(at, grownBy(row, draft.valuesAt(at), added, message));
    else draft.add(id, added, draft.indexOf(REDACT));
    if (id === DATA) changes.told.push(kept.length > 0 ? SPARED : MAY_MISS);
    changes.touched.push(id);
  }
}

/** What somebody names in the text; of several, only what stands beside the wish to hide. */
function thingsIn({ terms, text }: Message, standing: readonly string[]): Term[] {
  const named = terms.filter(({ kind }) => HIDDEN.includes(kind));
  const meant = named.filter((term) => {
    const said = saidWith(term, text);
    return said === text || chanceToStay({ readings: read(said, standing) }, REDACT) > DOUBTFUL;
  });
  return meant.length > 0 ? meant : named;
}

/** "Names and birthdays", or all that tells who somebody is. */
function kindsIn(message: Message, named: readonly string[], hasWords: boolean): readonly string[] {
  const learned = ALL_KINDS.filter((kind) => chanceOf(message, kind) > LIKELY);
  const exact = named.join() === PERSONAL.value ? [] : named;
  // "The names of these kids: Mia and Jonas" are two words.
  const kinds = [...new Set([...exact, ...learned])].filter((kind) => kind !== 'NAME' || !hasWords);
  if (hasWords || learned.length > 0 || kinds.join().replace('NAME', '') !== '') return kinds;
  return named.length > 0 || chanceOf(message, DATA) > LIKELY ? ALL_KINDS : [];
}

/** "The dates can stay", "not page 3": takes out of the lists what shall stay. */
export function spare(kept: readonly Term[], text: string, changes: Changes): void {
  const { draft } = changes;
  for (const [at, id] of [...draft.ids.entries()].reverse()) {
    const row = rowOf(id);
    const [list] = row?.lists ?? [];
    const old = (list && draft.valuesAt(at)[list]?.split(',')) || [];
    if (!row || !list || id === 'split-pdf') continue;
    const named = kept.filter(({ kind }) => row.takes?.[kind] === list);
    const spared = named.flatMap((term) => settingOf(row, term, { text }, undefined).split(','));
    const rest = old.filter((value) => !spared.includes(value));
    if (rest.length === old.length) continue;
    // "The teachers' names can stay": nobody wants all names back, and no search tells them apart.
    if (rest.length === 0 && FINDERS.includes(id)) {
      changes.told.push(SPARED);
      continue;
    }
    for (const term of named) changes.used.add(term);
    changes.touched.push(id);
    // "They are on page 4 now, 2 can stay": the step keeps its place for the pages that may follow.
    if (rest.length > 0 || id === 'delete-pages') draft.update(at, { [list]: rest.join(',') });
    else draft.remove(at);
  }
  if (!FINDERS.some(changes.stands)) changes.drop(REDACT);
}
