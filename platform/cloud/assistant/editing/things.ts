import { HEARD, SURE, isClear, isRefusal } from '../certainty';
import type { Message } from '../message';
import { MAY_MISS, SPARED } from '../notes';
import { REDACT_WHAT } from '../questions';
import { PERSONAL } from '../reading/personal-data';
import { SPARES, isSpared } from '../reading/spared';
import type { Term, TermKind } from '../reading/terms';
import { FINDERS, rowOf } from '../steps';
import type { Changes } from './changes';
import { grownBy, settingOf } from './settings';

const HIDDEN: readonly TermKind[] = ['data', 'name', 'text', 'words'];
/** From here on, “Imogen too” may add to what is hidden already. */
const POSSIBLE = 0.05;

/** Blacks out what a message names, or no longer does so. Redact takes what the steps in front of it have found. */
export function hide(message: Message, changes: Changes): void {
  const { draft } = changes;
  const hasFinder = FINDERS.some(changes.stands);
  // "Newest on top, the names begin with the date" is about something else.
  const least = message.clauses.some(
    (clause) => clause.what.label !== 'redact-pdf' && rowOf(clause.what.label) && isClear(clause),
  )
    ? SURE
    : HEARD;
  const own = message.clauses.filter(
    ({ what, stance, readings }) =>
      stance.label !== 'ask' &&
      (what.label === 'redact-pdf'
        ? what.chance >= least
        : hasFinder && what.chance < SURE && readings.some((r) => r.label === 'redact-pdf' && r.chance > POSSIBLE)),
  );
  // "Name and birth date must go"
  if (own.length > 0) own.push(...message.clauses.filter(({ what }) => what.label === 'name'));
  const { text } = message;
  const all = own.flatMap(({ terms }) => terms.filter(({ kind }) => HIDDEN.includes(kind)));
  // "His date of birth, 14.03.1961"
  const things = all.filter(
    ({ kind, end }, index) =>
      kind !== 'data' ||
      !/\d/.test(all[index + 1]?.value ?? '') ||
      !/^\W*$/.test(text.slice(end, all[index + 1]?.start)),
  );
  for (const term of all) if (!things.includes(term)) changes.used.add(term);
  const isWish = own.some(({ stance }) => stance.label !== 'dont');
  if (things.length === 0) {
    if (isWish && !changes.stands('redact-pdf')) changes.question ??= REDACT_WHAT;
    return;
  }
  // "Keep the names of the buyers": they can't be told from others.
  if (
    hasFinder &&
    things.some(
      ({ kind, end }) => kind === 'data' && SPARES.test(message.text) && /^ of /i.test(message.text.slice(end)),
    )
  ) {
    changes.told.push(SPARED);
    return;
  }
  const isRefused = (term: Term): boolean =>
    hasFinder && own.some((clause) => isRefusal(clause) && clause.terms.includes(term));
  const kept = things.filter((term) => isSpared(term, message.text) || isRefused(term));
  // "No need to hide the names, just compress it"
  const isElse = !isWish && message.clauses.some(({ what }) => rowOf(what.label) && what.label !== 'redact-pdf');
  if (!hasFinder && isElse && kept.length === things.length) return;
  // "Neither names nor phone numbers may stay", where nothing is hidden yet
  const gone = hasFinder || kept.length < things.length ? things.filter((term) => !kept.includes(term)) : things;
  if (hasFinder) spare(kept, message.text, changes);
  if (gone.length === 0) return;
  if (!changes.stands('redact-pdf')) changes.insert('redact-pdf');
  changes.touched.push('redact-pdf');
  const valuesOf = (id: string): string[] => {
    const row = rowOf(id);
    const [value = ''] = row ? Object.values(changes.valuesFor(row, gone, message)) : [];
    return value.split(',').filter(Boolean);
  };
  const [data = [], words = []] = FINDERS.map(valuesOf);
  // "No personal data: names, addresses" tells which kinds, "the names of these kids: Mia and Jonas" are two words.
  const named = data.join().replace(PERSONAL.value, '').split(',').filter(Boolean);
  const kinds =
    named.length > 0 || words.length > 0 ? named.filter((kind) => kind !== 'NAME' || words.length === 0) : data;
  for (const [index, found] of [kinds, words].entries()) {
    const row = rowOf(FINDERS[index] ?? '');
    if (!row || found.length === 0) continue;
    const at = draft.indexOf(row.id);
    const values = { [row.lists?.[0] ?? '']: [...new Set(found)].join(',') };
    if (at !== -1) draft.update(at, grownBy(row, draft.valuesAt(at), values, message));
    else draft.add(row.id, values, draft.indexOf('redact-pdf'));
    if (row.id === 'extract-pii') changes.told.push(kept.length > 0 ? SPARED : MAY_MISS);
    changes.touched.push(row.id);
  }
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
    for (const term of named) changes.used.add(term);
    changes.touched.push(id);
    // "They are on page 4 now, 2 can stay": the step keeps its place for the pages that may follow.
    if (rest.length > 0 || id === 'delete-pages') draft.update(at, { [list]: rest.join(',') });
    else draft.remove(at);
  }
  if (!FINDERS.some(changes.stands)) changes.drop('redact-pdf');
}
