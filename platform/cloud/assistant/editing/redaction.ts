import { MAY_MISS, NO_EXCEPTIONS, SPARED } from '../notes';
import type { Part } from '../parts';
import { REDACT_WHAT } from '../questions';
import type { Clause, Word } from '../reading/clauses';
import { says } from '../reading/doubts';
import { PERSONAL } from '../reading/personal-data';
import { FINDERS, rowOf } from '../steps';
import type { Changes } from './changes';
import { grownBy, settingOf } from './settings';

const namesData = ({ clause }: Part): boolean => clause.words.some(({ term }) => term?.kind === 'data');

/** "E-mails but no phones", "only phones, no names", "the names are public": that may want them readable or gone. */
export const isAmbiguous = (part: Part, before?: Part): boolean =>
  namesData(part) &&
  !isKeeping(part) &&
  (part.edits.some(({ edit }) => edit === 'keep') ||
    (part.steps.length + part.edits.length === 0
      ? /\b(?:is|are|was|were|can|may|will|has|have)\b/.test(part.clause.text) &&
        !/\b(?:too|also|as well)\b/.test(part.clause.text)
      : /^no /.test(part.clause.text) &&
        before !== undefined &&
        namesData(before) &&
        (part.clause.joint === 'but' || /\bonly\b/.test(before.clause.text))));

/** "The names we still need" */
const NEEDED = /\b(?:i|we|they) (?:(?:still|do|really) )*(?:need|want)\b/;

export const isKeeping = ({ clause, edits, steps }: Part): boolean =>
  clause.joint === 'except' ||
  (clause.joint === 'instead' && steps.length === 0) ||
  (steps.length + edits.length === 0 &&
    clause.words.some(({ term }) => term?.kind === 'data') &&
    (NEEDED.test(clause.text) || (clause.joint === 'but' && !/\b(?:also|too)\b/.test(clause.text)))) ||
  // "Make sure no name remains" wants them gone.
  (steps.length === 0 && edits.some(({ edit }) => edit === 'keep') !== edits.some(({ edit }) => edit === 'drop'));

/** Redact blacks out what the steps in front of it have found. */
export function findWhatIsRedacted(clauses: readonly Clause[], changes: Changes): void {
  const { draft } = changes;
  const hasNames = clauses.some(({ words }) =>
    words.some(({ term }) => term?.kind === 'words' || term?.kind === 'name'),
  );
  for (const id of FINDERS) {
    const row = rowOf(id);
    const [list = ''] = row?.lists ?? [];
    const listed = row ? clauses.map((clause) => changes.valuesFor(row, clause)[list] ?? '') : [];
    // "No personal data: names, addresses" tells which.
    const kinds = listed.filter((value) => value && value !== PERSONAL.value);
    const found = (kinds.length > 0 ? kinds : listed).join(',').split(',');
    // "The names of these kids: Mia and Jonas" are two, not all.
    const all = found.filter((value) => value && !(value === 'NAME' && hasNames));
    if (!row || !clauses[0] || all.length === 0) continue;
    const standing = draft.indexOf(id);
    const values = { [list]: [...new Set(all)].join(',') };
    if (standing !== -1) draft.update(standing, grownBy(row, draft.valuesAt(standing), values, clauses[0]));
    else draft.add(id, values, draft.indexOf('redact-pdf'));
    if (standing === -1 && id === 'extract-pii') changes.told.push(MAY_MISS);
  }
  if (FINDERS.some(changes.stands)) return;
  changes.question = REDACT_WHAT;
  draft.add('extract-text-bounding-boxes', {}, draft.indexOf('redact-pdf'));
}

/** "The dates can stay", "don't delete page 3": takes out of the lists what was spoken of. */
export function spare(clause: Clause, changes: Changes): void {
  const { draft, used } = changes;
  // "The judges' names", "my number": the search can't tell some of a kind from others.
  const isSome =
    /\bnot all\b/.test(clause.text) ||
    clause.words.some(
      (word) => !used.has(word) && (word.weight === 'some' || says(word) || word.term?.kind === 'name'),
    );
  const excepts =
    ['but', 'except', 'instead'].includes(clause.joint) ||
    clause.words.some(({ meaning }) => meaning === 'keep' || meaning === 'read');
  for (const [index, id] of [...draft.ids.entries()].reverse()) {
    const row = rowOf(id);
    const [list] = row?.lists ?? [];
    if (!row || !list) continue;
    const terms = spokenOf(clause).filter(({ term }) => term && row.takes?.[term.kind] === list);
    const spared = terms.flatMap(({ term }) => (term ? settingOf(row, term, clause, undefined).split(',') : []));
    const old = draft.valuesAt(index)[list]?.split(',').filter(Boolean) ?? [];
    const rest = old.filter(
      (value) => !spared.includes(value) && !(list === 'texts' && clause.text.includes(value.toLowerCase())),
    );
    const isMeant = terms.length > 0 ? spared.some((value) => old.includes(value)) : excepts;
    // "The bank details can stay, but the IBAN must go"
    const isAll = rest.length === 0 && old.length > 0 && draft.lengthBefore === 0;
    const isPart = list === 'piiTypes' && isMeant && isSome;
    if (isPart || isAll) changes.told.push(SPARED);
    else if (old.length === 0 && terms.length > 0) changes.told.push(NO_EXCEPTIONS);
    changes.isUnsure ||= changes.told.includes(SPARED);
    // Where certain words go, all others stay anyway.
    for (const word of list === 'texts' || changes.isUnsure ? clause.words : terms) used.add(word);
    if (rest.length === old.length || isAll || (isPart && draft.lengthBefore > 0)) continue;
    if (rest.length > 0) draft.update(index, { [list]: rest.join(',') });
    else draft.remove(index);
    // What was blacked out could be read again.
    changes.isUnsure ||= rest.length === 0 && FINDERS.includes(id);
  }
  if (!FINDERS.some(changes.stands)) changes.drop('redact-pdf');
}

/** "Page 2, not page 1" speaks of the latter. */
function spokenOf({ words }: Clause): readonly Word[] {
  const not = words.findIndex(({ text }, place) => /^not$/i.test(text) && words[place - 1]?.term);
  return not === words.length - 1 ? words : words.slice(not + 1);
}
